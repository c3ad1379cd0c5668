import type { AddressInfo } from 'node:net'
import { build, preview } from 'vite'
import type { TestProject } from 'vitest/node'

declare module 'vitest' {
  interface ProvidedContext {
    address: string
  }
}

/** Builds the app as it is shipped and serves it with the sandbox. */
export default async function setup(project: TestProject) {
  const outDir = 'dist/test'
  await build({ logLevel: 'error', build: { outDir, emptyOutDir: true } })
  const server = await preview({ logLevel: 'error', build: { outDir }, preview: { port: 0 } })
  project.provide('address', `http://localhost:${(server.httpServer.address() as AddressInfo).port}/wap`)
  return () => server.close()
}
