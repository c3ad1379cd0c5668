import { readdirSync, readFileSync } from 'node:fs'
import type { Plugin } from 'vite'

/**
 * Development packages whose content ends up in the build: styles, and icons in the generated
 * pictures.
 */
const helpers = ['tailwindcss', '@tabler/icons', '@lobehub/fluent-emoji-3d']
const shells = ['@capacitor/android', '@capacitor/ios']

const standard = (name: 'MIT' | 'Apache-2.0' | 'LGPL-2.0') =>
  readFileSync(`scripts/build/licences/${name}.txt`, 'utf8')
/**
 * Licences of packages that do not include a licence file, and of libraries that other packages
 * contain without including their licence.
 */
const others = {
  '@capacitor-community/media': () => `Copyright (c) Nisala Kalupahana\n\n${standard('MIT')}`,
  '@lobehub/fluent-emoji-3d': () =>
    `Copyright (c) Microsoft Corporation, LobeHub\n\n${standard('MIT')}`,
  'LAME (in wasm-media-encoders, https://lame.sourceforge.io)': () => standard('LGPL-2.0'),
  'ZXing-C++ (in zxing-wasm, https://github.com/zxing-cpp/zxing-cpp)': () => standard('Apache-2.0'),
}

/**
 * Returns the line with a package's source URL. `repository` may be just a GitHub project's name.
 */
function sourceLine(repository: string | { url: string } = ''): string {
  const given = typeof repository === 'string' ? repository : repository.url
  const address = given.includes(':')
    ? given.replace(/^git(\+https)?:/, 'https:').replace(/\.git$/, '')
    : `https://github.com/${given}`
  return given && `Source code: ${address}\n`
}

function licencesOf(packages: string[]) {
  const texts: Record<string, string> = {}
  for (const name of packages) {
    const folder = `node_modules/${name}`
    const { dependencies = {}, repository } = JSON.parse(
      readFileSync(`${folder}/package.json`, 'utf8'),
    )
    packages.push(...Object.keys(dependencies).filter(one => !packages.includes(one)))
    const files = readdirSync(folder).filter(file => /licen[cs]e|copying|notice/i.test(file))
    if (!files.length && !(name in others))
      throw new Error(`${name} brings no licence: name it in scripts/build/licences.ts`)
    texts[name] = [
      sourceLine(repository),
      ...files.map(file => readFileSync(`${folder}/${file}`, 'utf8')),
    ].join('\n')
  }
  for (const [name, text] of Object.entries(others)) texts[name] = `${texts[name] ?? ''}\n${text()}`
  return Object.entries(texts)
    .map(([name, text]) => `${name}\n\n${text.trim()}\n`)
    .join(`\n${'-'.repeat(80)}\n\n`)
}

/** Adds `licences.txt` to a build, with the licences of everything the build contains. */
export const licences = (isPhone: boolean): Plugin => ({
  name: 'licences',
  apply: 'build',
  generateBundle() {
    const { dependencies } = JSON.parse(readFileSync('package.json', 'utf8'))
    const source = licencesOf([
      ...Object.keys(dependencies),
      ...helpers,
      ...(isPhone ? shells : []),
    ])
    this.emitFile({ type: 'asset', fileName: 'licences.txt', source })
  },
})
