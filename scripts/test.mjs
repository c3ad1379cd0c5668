import { spawnSync } from 'node:child_process'
import { chromium } from './chromium.mjs'

/** Format, types, lint, then units, flows and the browser's flows. Words given to it choose test files. */
const only = process.argv.slice(2)
const steps = only.length ? [] : [['oxfmt', '--check'], ['vue-tsc', '--noEmit'], ['oxlint']]
// The sandbox keeps China's time, as the phones of members do. It answers also where .env.local names another server.
const env = { ...process.env, CHROMIUM: chromium(), TZ: 'Asia/Shanghai', VITE_API_HOST: '' }
for (const step of [...steps, ['vitest', 'run', ...only]]) {
  // Windows finds npx only through its shell, which elsewhere would take the quotes away.
  const { status } = spawnSync('npx', ['--no-install', ...step], {
    stdio: 'inherit',
    env,
    shell: process.platform === 'win32',
  })
  // One that was killed has none.
  if (status !== 0) process.exit(status ?? 1)
}
