import { build } from 'vite'

/** Builds the app as it is shipped. */
export default async function buildApp() {
  const { NODE_ENV } = process.env
  // Vitest sets it to "test", which would add Vue's development code to the build.
  process.env.NODE_ENV = 'production'
  await build({ logLevel: 'error', build: { outDir: 'dist/test', emptyOutDir: true } })
  process.env.NODE_ENV = NODE_ENV
}
