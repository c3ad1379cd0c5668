import { spawnSync } from 'node:child_process'
import { chromium } from './chromium.mjs'

/**
 * Runs the format check, type check, linter and all tests, or only the test files given as
 * arguments. Vitest also receives options, such as `--retry=0`.
 */
const testArguments = process.argv.slice(2)
const isCompleteRun = testArguments.every(argument => argument.startsWith('-'))
const steps = isCompleteRun ? [['oxfmt', '--check'], ['vue-tsc'], ['oxlint']] : []
// The empty VITE_API_HOST selects the sandbox, even if .env.local sets a server.
const env = { ...process.env, CHROMIUM: chromium(), VITE_API_HOST: '' }
for (const step of [...steps, ['vitest', 'run', ...testArguments]]) {
  // Windows finds npx only through a shell. On other systems, a shell would remove the quotes.
  const { status } = spawnSync('npx', ['--no-install', ...step], {
    stdio: 'inherit',
    env,
    shell: process.platform === 'win32',
  })
  // The status is null if the process was killed.
  if (status !== 0) process.exit(status ?? 1)
}
