import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import sharp from 'sharp'

const sign = readFileSync(
  new URL('../../node_modules/@tabler/icons/icons/outline/shopping-bag-heart.svg', import.meta.url),
  'utf8',
)
  .match(/<path[^>]*>/g)
  .join('')

/** Returns the app's logo. `share` is the symbol's part of the width; `corners` is in percent. */
const logo = (size, { share = 0.6, corners = 0, x = 0, y = 0 } = {}) => `
  <svg x="${x}" y="${y}" width="${size}" height="${size}" viewBox="0 0 100 100">
    <linearGradient id="warm" x2="0" y2="1"><stop stop-color="#FF9A3D"/><stop offset="1" stop-color="#FF3B30"/></linearGradient>
    <rect width="100" height="100" rx="${corners}" fill="url(#warm)"/>
    <g transform="translate(${50 - share * 50} ${50 - share * 50}) scale(${(share * 100) / 24})"
      fill="none" stroke="white" stroke-width="1.6" stroke-linecap="round" stroke-linejoin="round">${sign}</g>
  </svg>`

function splash(width, height, background) {
  // iOS crops a square splash image to the screen, so the logo must be smaller there.
  const size = Math.min(width, height) / (width === height ? 8 : 4)
  return `<rect width="100%" height="100%" fill="${background}"/>${logo(size, { corners: 22, x: (width - size) / 2, y: (height - size) / 2 })}`
}

/**
 * Drawings by the prefix of the file name. Android crops the foreground icon to a shape that the
 * phone defines, so the symbol is smaller there.
 */
const drawings = {
  ic_launcher_foreground: size => logo(size, { share: 0.4 }),
  ic_launcher_round: size => logo(size, { corners: 50 }),
  ic_launcher: size => logo(size, { corners: 22 }),
  AppIcon: size => logo(size),
  splash,
}
const folders = { android: 'android/app/src/main/res', ios: 'ios/App/App/Assets.xcassets' }

/** Replaces the shell's default icons and splash images with the app's, in the same sizes. */
export async function writeIcons(platform, { background }) {
  for (const name of readdirSync(folders[platform], { recursive: true })) {
    const kind =
      name.endsWith('.png') && Object.keys(drawings).find(start => basename(name).startsWith(start))
    if (!kind) continue
    const file = join(folders[platform], name)
    const { width, height } = await sharp(readFileSync(file)).metadata()
    const body = drawings[kind](width, height, background)
    const picture = sharp(
      Buffer.from(
        `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">${body}</svg>`,
      ),
    )
    // The App Store rejects icons with an alpha channel.
    writeFileSync(
      file,
      await (kind === 'AppIcon' ? picture.removeAlpha() : picture).png().toBuffer(),
    )
  }
}
