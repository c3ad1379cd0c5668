import { resolve } from 'node:path'
import type { Plugin } from 'vite'
import { pageTable } from '../../src/config/pages.ts'
import { goodsPage, shopGoodsPage } from './script-files.ts'

/**
 * Writes a list of the pages that members usually open next into index.html, each with the files
 * that only some pages need. `loadNextPages` preloads them.
 */
export const nextPages: Plugin = {
  name: 'next-pages',
  apply: 'build',
  transformIndexHtml: {
    order: 'post',
    handler(_, { bundle = {} }) {
      const filesOf = (chunk?: (typeof bundle)[string]): string[] =>
        chunk?.type !== 'chunk' ||
        chunk.isEntry ||
        ['shared', 'common', 'rolldown-runtime'].includes(chunk.name)
          ? []
          : [
              chunk.fileName,
              ...chunk.viteMetadata!.importedCss,
              ...chunk.imports.flatMap(name => filesOf(bundle[name])),
            ]
      const files = [
        goodsPage,
        ...pageTable.tabBar.list.slice(1).map(({ pagePath }) => pagePath),
        shopGoodsPage,
      ].map(page => {
        const chunk = Object.values(bundle).find(
          file => file.type === 'chunk' && file.moduleIds.includes(resolve(`src/${page}.vue`)),
        )
        return [page, [...new Set(filesOf(chunk))]]
      })
      return [
        {
          tag: 'script',
          attrs: { type: 'application/json', id: 'next-pages' },
          children: JSON.stringify(files),
          injectTo: 'body',
        },
      ]
    },
  },
}
