// @vitest-environment node
import { execFile } from 'node:child_process'
import {
  cpSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { promisify } from 'node:util'
import sharp from 'sharp'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { packageManifest } from '../src/config/phone'

/** App IDs of the two deployments that are created one after the other in the same folder. */
const [firstAppId, latestAppId] = ['test.shop.first', 'test.shop.second']
const root = mkdtempSync(join(tmpdir(), 'phone-'))
const read = (file: string) => readFileSync(join(root, file), 'utf8')
/** Returns the first group of each match. */
const findAll = (text: string, pattern: RegExp) =>
  [...text.matchAll(pattern)].map(match => match[1])

async function createProject(platform: 'android' | 'ios', appId: string) {
  const env = {
    ...process.env,
    VITE_APP_ID: appId,
    VITE_AGREEMENT_URL: 'https://www.shop.test/about',
    VITE_WECHAT_APP_ID: 'wx1',
    VITE_WECHAT_UNIVERSAL_LINK: 'https://link.shop.test/app/',
  }
  await promisify(execFile)('node', [resolve('scripts/phone.mjs'), platform, '--no-build'], {
    cwd: root,
    env,
  })
}

beforeAll(async () => {
  for (const file of [
    'package.json',
    'capacitor.config.ts',
    'src/config/phone.ts',
    'src/config/consent.ts',
  ])
    cpSync(file, join(root, file))
  symlinkSync(resolve('node_modules'), join(root, 'node_modules'))
  mkdirSync(join(root, 'dist/phone'), { recursive: true })
  writeFileSync(join(root, 'dist/phone/index.html'), '<html><head></head></html>')
  // Simulate Android and iOS projects from an older version of Capacitor. `scripts/phone.mjs` must
  // replace them by new ones.
  mkdirSync(join(root, 'android'))
  writeFileSync(join(root, 'android/variables.gradle'), 'compileSdkVersion = 35')
  mkdirSync(join(root, 'ios/App'), { recursive: true })
  writeFileSync(join(root, 'ios/App/Podfile'), '')
  // Create two deployments in the same folders, so that the tests notice what is left of the first
  // one. Run them one after the other, because the first run also installs the shell's CLI.
  for (const appId of [firstAppId, latestAppId]) {
    await createProject('android', appId)
    await createProject('ios', appId)
  }
}, 180_000)

afterAll(() => rmSync(root, { recursive: true }))

/** Returns the permissions that the Android manifests in a folder request. */
const permissionsIn = (folder: string) =>
  readdirSync(join(root, folder), { recursive: true, encoding: 'utf8' })
    .filter(file => file.endsWith('AndroidManifest.xml'))
    .map(file => read(join(folder, file)))
    .flatMap(manifest => findAll(manifest, /<uses-permission[^>]*android\.permission\.(\w+)/g))

test('Android requests only the listed permissions, and no plug-in adds another one', () => {
  const appPermissions = permissionsIn('android/app/src/main')
  const settings = read('android/capacitor.settings.gradle')
  const pluginFolders = findAll(settings, /new File\('(.+?)'\)/g)
  const pluginPermissions = pluginFolders.flatMap(folder =>
    permissionsIn(join('android', folder, 'src')),
  )
  // A plug-in adds this permission. If it is missing, the code above has not found the manifests.
  expect(pluginPermissions).toContain('ACCESS_NETWORK_STATE')
  expect(new Set([...appPermissions, ...pluginPermissions])).toEqual(
    new Set(packageManifest.android.permissions),
  )
})

test.each([
  'android/app/src/main/res/mipmap-xhdpi/ic_launcher_foreground.png',
  'ios/App/App/Assets.xcassets/AppIcon.appiconset/AppIcon-512@2x.png',
])("%s is the app's own red icon, not the template's blue one", async file => {
  const [red, , blue] = (await sharp(join(root, file)).stats()).channels
  const clearlyRed = 100
  expect(red.mean - blue.mean).toBeGreaterThan(clearlyRed)
})

test('Android opens vexa://open links, but no other host', () => {
  const manifest = read('android/app/src/main/AndroidManifest.xml')
  const filters = findAll(manifest, /<intent-filter>(.+?)<\/intent-filter>/gs)
  const linkFilters = filters.filter(filter => filter.includes('android.intent.action.VIEW'))
  expect(linkFilters).toHaveLength(1)
  const [linkFilter] = linkFilters
  expect(findAll(linkFilter, /category\.(\w+)/g)).toEqual(['DEFAULT', 'BROWSABLE'])
  expect(findAll(linkFilter, /<data (.+?) \/>/g)).toEqual([
    'android:scheme="vexa" android:host="open"',
  ])
})

test('an Android project that is created again has the app ID and version of the latest deployment', () => {
  const settings = read('android/app/phone.gradle')
  expect(settings).toContain(`applicationId = '${latestAppId}'`)
  expect(settings).toContain(`versionCode = ${packageManifest.versionCode}`)
})

test('an Android project that is created again contains each addition only once', () => {
  const buildFile = read('android/app/build.gradle')
  expect(findAll(buildFile, /apply from: '(phone.gradle)'/g)).toHaveLength(1)
  const styles = read('android/app/src/main/res/values/styles.xml')
  expect(findAll(styles, /"android:windowBackground">(.+?)</g)).toEqual(['#F6F6F6'])
})

test('an iOS project that is created again contains only the latest deployment', () => {
  const project = read('ios/App/App.xcodeproj/project.pbxproj')
  const bundleIds = findAll(project, /PRODUCT_BUNDLE_IDENTIFIER = (.+?);/g)
  expect(new Set(bundleIds)).toEqual(new Set([latestAppId]))
  // A new project contains each of these twice. The latest deployment must not add them again.
  for (const setting of ['CODE_SIGN_ENTITLEMENTS', '-ObjC', 'PrivacyInfo.xcprivacy in Resources']) {
    const occurrences = project.split(setting).length - 1
    expect(occurrences, setting).toBe(2)
  }
})

test('iOS opens the links of the app and of WeChat', () => {
  const info = read('ios/App/App/Info.plist')
  const schemes = findAll(info, /<key>CFBundleURLSchemes<\/key><array><string>(\w+)/g)
  expect(schemes).toEqual(['vexa', 'wx1'])
})

test('iOS shows why the app needs the microphone', () => {
  expect(read('ios/App/App/Info.plist')).toContain(
    '<key>NSMicrophoneUsageDescription</key><string>用于在线客服语音通话或发送语音消息</string>',
  )
})

test('iOS opens web links to the domains of the agreements and of WeChat in the app', () => {
  const entitlements = read('ios/App/App/App.entitlements')
  const domains = findAll(entitlements, /applinks:([\w.]+)/g)
  expect(domains).toEqual(['www.shop.test', 'link.shop.test'])
})

test("the iPhone scene shows the app's own view controller", () => {
  expect(read('ios/App/App/Info.plist')).toContain(
    '<string>$(PRODUCT_MODULE_NAME).SceneDelegate</string>',
  )
  expect(read('ios/App/App/SceneDelegate.swift')).toContain(
    'rootViewController = AppViewController()',
  )
})

test('iOS has the same plug-ins as Android, except capacitor-native-settings', () => {
  const androidPlugins = findAll(
    read('android/capacitor.settings.gradle'),
    /node_modules\/(.+?)\/android'/g,
  )
  const iosPlugins = findAll(
    read('ios/App/CapApp-SPM/Package.swift'),
    /\.package\(name: .+node_modules\/(.+?)"/g,
  )
  expect(iosPlugins).toEqual(androidPlugins.filter(name => name !== 'capacitor-native-settings'))
})

test('WeChat finds the two activities that it calls', () => {
  const manifest = read('android/app/src/main/AndroidManifest.xml')
  expect(findAll(manifest, /<activity-alias\s+android:name="(.+?)"/g)).toEqual([
    '${applicationId}.wxapi.WXEntryActivity',
    '${applicationId}.wxapi.WXPayEntryActivity',
  ])
})

test("both of WeChat's activities forward to one that exists in the WeChat plug-in", () => {
  const manifest = read('android/app/src/main/AndroidManifest.xml')
  const targets = findAll(manifest, /targetActivity="(.+?)"/g)
  expect(targets).toHaveLength(2)
  // An update of the plug-in could rename the class. Only members who return from WeChat would
  // notice.
  const pluginCode = 'node_modules/@capgo/capacitor-wechat/android/src/main/java'
  for (const target of targets)
    expect(read(`${pluginCode}/${target.replaceAll('.', '/')}.java`)).toContain('extends Activity')
})

test("the app's Java code is in the package of the project, which keeps its first app ID", () => {
  for (const name of ['MainActivity', 'UnionPayPlugin'])
    expect(read(`android/app/src/main/java/test/shop/first/${name}.java`)).toMatch(
      /^package test\.shop\.first;/,
    )
})

test('an update is rejected instead of installed unchecked if there is no public key', () => {
  const { plugins } = JSON.parse(read('android/app/src/main/assets/capacitor.config.json'))
  // An empty key fails every check; without the field, the plug-in would skip the check.
  expect(plugins.LiveUpdate.publicKey).toBe('')
})
