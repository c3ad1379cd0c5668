import { execSync } from 'node:child_process'
import { existsSync, statSync } from 'node:fs'
import { join } from 'node:path'

const folder = import.meta.dirname
const packages = join(folder, 'node_modules')
const run = command => execSync(command, { stdio: 'inherit' })

// The CLI requires Node 22. Its lock file contains Node 22 as well, in case the installed one is
// older.
const isNodeTooOld = parseInt(process.versions.node) < 22
const node = isNodeTooOld ? join(packages, '.bin/node') : process.execPath

function isInstalled() {
  // npm writes this file at the end of an installation.
  const installed = statSync(join(packages, '.package-lock.json'), { throwIfNoEntry: false })
  const locked = statSync(join(folder, 'package-lock.json'))
  return !!installed && installed.mtimeMs > locked.mtimeMs && existsSync(node)
}
function install() {
  const omitted = isNodeTooOld ? '' : '--omit=optional'
  run(
    `npm ci --prefix "${folder}" ${omitted} --ignore-scripts --no-audit --no-fund --loglevel=error`,
  )
}

/** Runs a command of the CLI that generates the native projects. Installs the CLI if necessary. */
export function runCli(command) {
  if (!isInstalled()) install()
  run(`"${node}" "${join(packages, '@capacitor/cli/bin/capacitor')}" ${command}`)
}
