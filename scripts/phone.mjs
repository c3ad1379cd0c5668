// Generates the native project: node scripts/phone.mjs android|ios [--no-build]
// With --no-build, uses the existing web build in dist/phone.
import { execSync } from 'node:child_process'
import { existsSync, readFileSync, renameSync } from 'node:fs'
import { resolve } from 'node:path'
import { loadEnv, runnerImport } from 'vite'
import { writeAndroid } from './phone/android.mjs'
import { runCli } from './phone/cli.mjs'
import { writeIcons } from './phone/icons.mjs'
import { writeIos } from './phone/ios.mjs'

const write = { android: writeAndroid, ios: writeIos }
const [platform, option] = process.argv.slice(2)
if (!write[platform]) throw new Error('Which phone: android or ios?')

const run = command => execSync(command, { stdio: 'inherit' })
const load = async file => (await runnerImport(resolve(file))).module

const env = loadEnv('phone', process.cwd())
if (!env.VITE_API_HOST) console.warn('VITE_API_HOST is empty: this package will find no server.')

if (option !== '--no-build') run('npx vite build --mode phone --outDir dist/phone')

// A project from the shell's previous version is incompatible. Rename it instead of deleting it, as
// the developer may have added files.
const isOlder = {
  android: () => /compileSdkVersion = 35/.test(readFileSync('android/variables.gradle', 'utf8')),
  ios: () => existsSync('ios/App/Podfile'),
}
if (existsSync(platform) && isOlder[platform]()) {
  const kept = `${platform}-${Date.now()}.local`
  renameSync(platform, kept)
  console.warn(
    `${platform}/ was made by an older shell and is made anew. Take your own files over from ${kept}/, then delete it.`,
  )
}

runCli(`${existsSync(platform) ? 'sync' : 'add'} ${platform}`)

const { packageManifest } = await load('src/config/phone.ts')
const { default: config } = await load('capacitor.config.ts')
write[platform](packageManifest, config.appId, env)
await writeIcons(platform, packageManifest)
