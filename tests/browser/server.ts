import { build } from 'vite'

/** Builds the app as it is shipped. */
export default async function buildApp() {
  await build({ logLevel: 'error', build: { outDir: 'dist/test', emptyOutDir: true } })
}
