import { existsSync, mkdirSync, readdirSync, writeFileSync } from 'node:fs'
import type { Plugin } from 'vite'

/**
 * Writes the icon font to a separate file. The font is larger than all styles together, so it would
 * delay the first page if it were part of the stylesheet.
 */
function asFile(base64: string) {
  const file = `node_modules/.cache/icons-${base64.length}.woff2`
  mkdirSync('node_modules/.cache', { recursive: true })
  if (!existsSync(file)) writeFileSync(file, base64, 'base64')
  return `/${file}`
}

/**
 * Puts Vant's styles into a CSS layer below the utilities, so that a utility class always wins.
 * Vant's sizes are designed for a screen of 375 px: converts them to the app's unit (except 1px
 * lines), and applies the app's themes.
 */
export const vantLayer: Plugin = {
  name: 'vant-layer',
  enforce: 'pre',
  transform(code, id) {
    if (!/\/vant\/.*\.css$/.test(id)) return
    const scaled = code
      .replace(/@media[^{]*|(?<![\w+/])-?[\d.]+px\b/g, found =>
        Math.abs(parseFloat(found)) > 1 ? `calc(var(--rpx) * ${parseFloat(found) * 2})` : found,
      )
      .replaceAll(':root,:host', ':root,#app>div,.night')
      // An empty alternative text hides icon characters from screen readers. Older iPhones do not
      // support this syntax, so keep the plain `content` as a fallback.
      .replace(/content:("\\\w+")/g, '$&;content:$1/""')
      .replace(
        /url\(data:font\/woff2;[^,]*,([^)]*)\)[^}]*/,
        (_, font) => `url(${asFile(font)}) format("woff2")`,
      )
    return `@layer vant {${scaled}}`
  },
}

/** Modules with the styles of each Vant component. */
export const vantStyleModules = readdirSync('node_modules/vant/es')
  .filter(name => existsSync(`node_modules/vant/es/${name}/style/index.mjs`))
  .map(name => `vant/es/${name}/style/index`)
