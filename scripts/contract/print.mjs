// Prints the contract of the API servers as an OpenAPI document: npm run --silent api > openapi.json
import { runnerImport } from 'vite'

const { module } = await runnerImport('./scripts/contract/contract.ts')
console.log(JSON.stringify(module.createContract(), null, 2))
