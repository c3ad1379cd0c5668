// @vitest-environment node
import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, it } from 'vitest'

/** The layers of the source, from the lowest to the highest. */
const layers = [
  /^platform\b/,
  /^locale\b/,
  /^request\b/,
  /^(api|components|hooks|stores|utils)\b/,
  /^(app|addon\/[^/]+)\/(?!pages\/)/,
  /^(app|addon\/[^/]+)\/pages\//,
]
/** Returns the number of a file's layer. Files that start the app are above all layers. */
function layerOf(file: string) {
  const index = layers.findIndex(folders => folders.test(file))
  return index === -1 ? layers.length : index
}
const areaOf = (file: string) => /^(app|addon\/[^/]+)\//.exec(file)?.[1]
/** Config tables may import from every layer, and every layer may import them. */
const isConfigTable = (file: string) => file.startsWith('config/')

function importsOf(file: string): string[] {
  const paths = [
    ...readFileSync(`src/${file}`, 'utf8').matchAll(/\b(?:from|import)[ (]+'(@\/|\.)([^']+)'/g),
  ]
  return paths.map(([, start, rest]) => (start === '@/' ? rest : join(dirname(file), start + rest)))
}

it('imports only from its own and lower layers, and never from another area, except for config tables', () => {
  const files = (readdirSync('src', { recursive: true }) as string[]).filter(
    file => /\.(ts|vue)$/.test(file) && !/\.(test|d)\.ts$/.test(file) && !isConfigTable(file),
  )
  const forbiddenImports: string[] = []
  for (const file of files)
    for (const imported of importsOf(file)) {
      const isHigherLayer = layerOf(imported) > layerOf(file)
      const isOtherArea = areaOf(file) && areaOf(imported) && areaOf(imported) !== areaOf(file)
      if (!isConfigTable(imported) && (isHigherLayer || isOtherArea))
        forbiddenImports.push(`${file} imports ${imported}`)
    }
  expect(forbiddenImports).toEqual([])
})
