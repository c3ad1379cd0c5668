import { Resvg } from '@resvg/resvg-js'
import { existsSync, readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'

const icons = join(dirname(createRequire(import.meta.url).resolve('@tabler/icons/package.json')), 'icons/outline')
const drawn = new Map<string, Uint8Array<ArrayBuffer>>()
const sizes: Record<string, [number, number]> = { poster: [560, 800], banner: [710, 300], cover: [340, 450], tile: [330, 405], avatar: [120, 120], icon: [96, 96] }
/** Pictures whose names the screens fix, and the icon that stands for each. */
const named: Record<string, string> = {
  payment: 'wallet', deliver_goods: 'package', receive: 'truck-delivery', complete: 'circle-check', close: 'circle-x',
  newcomer: 'gift', store_default: 'building-store', invite_friends_share: 'corner-right-up',
}

/** Draws a picture of the image host: `upload/goods/headphones.png` shows headphones on a soft ground. */
export function drawPicture(path: string): Uint8Array<ArrayBuffer> {
  const known = drawn.get(path)
  if (known) return known
  const [, kind = '', name = ''] = /([^/]*)\/([^/]*)\.\w+$/.exec(path) ?? []
  const [width, height] = sizes[kind] ?? [340, 340]
  const hue = [...path].reduce((sum, letter) => (sum * 31 + letter.charCodeAt(0)) % 360, 7)
  const file = join(icons, `${named[name] ?? name.replace(/-\d+$/, '')}.svg`)
  const source = readFileSync(existsSync(file) ? file : join(icons, 'photo.svg'), 'utf8')
  // A ground lies below texts.
  const icon = name.endsWith('_bg') ? '' : source.replace(/<svg[^>]*>|<\/svg>|<!--[\s\S]*?-->/g, '')
  const scale = (Math.min(width, height) * 0.5) / 24
  // This one lies below white text.
  const colours = name === 'discount_price_bg' ? ['#ff2e2e', '#ff7a45'] : [`hsl(${hue},75%,92%)`, `hsl(${(hue + 40) % 360},70%,82%)`]
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">
    <defs><linearGradient id="g" x2="1" y2="1"><stop stop-color="${colours[0]}"/><stop offset="1" stop-color="${colours[1]}"/></linearGradient></defs>
    <rect width="100%" height="100%" fill="url(#g)"/>
    <g fill="white" opacity=".3"><circle cx="${width}" r="${height * 0.6}"/><circle cy="${height}" r="${height * 0.45}"/></g>
    <g transform="translate(${width / 2 - 12 * scale},${height / 2 - 12 * scale}) scale(${scale})" fill="none" stroke="hsl(${hue},45%,38%)" stroke-width="1.4" stroke-linecap="round" stroke-linejoin="round">${icon}</g></svg>`
  const png = new Uint8Array(new Resvg(svg).render().asPng())
  drawn.set(path, png)
  return png
}
