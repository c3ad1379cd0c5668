// Thread of the dev server that compares replies of the API server with the contract. Deriving the
// contract takes some seconds, which would block the server.
import { parentPort } from 'node:worker_threads'
import { brotliDecompressSync, gunzipSync, inflateSync } from 'node:zlib'
import { runnerImport } from 'vite'

const { module: contract } = await runnerImport('./scripts/contract/contract.ts')
const { module: check } = await runnerImport('./scripts/contract/check.ts')
const findDifferences = check.createReplyCheck(contract.createContract())

const decompress = { gzip: gunzipSync, deflate: inflateSync, br: brotliDecompressSync }
function parseReply(body, encoding) {
  try {
    return JSON.parse(encoding ? decompress[encoding](body) : body)
  } catch {
    return undefined
  }
}

const printed = new Set()
parentPort.on('message', ({ method, url, httpStatus, encoding, body }) => {
  const reply = parseReply(Buffer.from(body), encoding)
  for (const difference of findDifferences(method, url, reply, httpStatus)) {
    if (!printed.has(difference)) console.warn(difference)
    printed.add(difference)
  }
})
