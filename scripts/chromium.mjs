import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'

const commands = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable']
const findCommand = () =>
  commands.map(name => spawnSync('which', [name]).stdout?.toString().trim()).find(Boolean)

const { PROGRAMFILES, LOCALAPPDATA } = process.env
/** Files of Chrome on a Mac and on Windows, where it is not a command. */
const chromeFiles = [
  '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
  `${PROGRAMFILES}/Google/Chrome/Application/chrome.exe`,
  `${PROGRAMFILES} (x86)/Google/Chrome/Application/chrome.exe`,
  `${LOCALAPPDATA}/Google/Chrome/Application/chrome.exe`,
]
const find = () => process.env.CHROMIUM || findCommand() || chromeFiles.find(existsSync)

/** Returns the path of Chromium. If it is missing, installs Debian's package where possible. */
export function chromium() {
  if (!find() && process.getuid?.() === 0 && spawnSync('which', ['apt-get']).status === 0) {
    console.log('Installing chromium ...')
    for (const command of [
      'apt-get update -qq',
      'apt-get install -y -qq chromium fonts-noto-cjk',
    ]) {
      spawnSync(command, {
        shell: true,
        stdio: ['ignore', 'ignore', 'inherit'],
        env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
      })
    }
  }
  const found = find()
  if (found) return found
  console.error(
    'The browser tests need Chromium: install it, or name its file in the environment variable CHROMIUM.',
  )
  process.exit(1)
}
