import { defineAsyncComponent, type Component } from 'vue'

/** A kind of decorated block is its file: "GraphicNav" is app/components/diy/graphic-nav; an area keeps its own kinds. */
const files = import.meta.glob<{ default: Component }>([
  '/src/app/components/diy/*/index.vue',
  '/src/addon/*/components/diy/*/index.vue',
  '!/src/app/components/diy/{pop-window,form-record}/index.vue',
])
const blocks = new Map(
  Object.entries(files).map(([path, load]) => [path.split('/').at(-2), defineAsyncComponent(async () => (await load()).default)]),
)

/** Nothing for a kind that the app does not know. */
export const diyBlock = (kind: string) => blocks.get(kind.replace(/\B([A-Z])/g, '-$1').toLowerCase())
