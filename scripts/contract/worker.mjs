// Thread of the dev server that compares replies of the API server with the contract. Deriving the
// contract takes some seconds, which would block the server.
import { parentPort } from 'node:worker_threads'
import { runnerImport } from 'vite'

const { module: contract } = await runnerImport('./scripts/contract/contract.ts')
const { module: check } = await runnerImport('./scripts/contract/check.ts')
const findDifferences = check.createReplyCheck(contract.createContract())

function parseReply(body) {
  try {
    return JSON.parse(body)
  } catch {
    return undefined
  }
}

const printed = new Set()
parentPort.on('message', ({ method, url, httpStatus, body }) => {
  const reply = parseReply(Buffer.from(body))
  for (const difference of findDifferences(method, url, reply, httpStatus)) {
    if (!printed.has(difference)) console.warn(difference)
    printed.add(difference)
  }
})
