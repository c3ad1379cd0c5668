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

const root = mkdtempSync(join(tmpdir(), 'phone-'))
const read = (file: string) => readFileSync(join(root, file), 'utf8')
const all = (text: string, pattern: RegExp) => [...text.matchAll(pattern)].map(match => match[1])

async function make(platform: string, VITE_APP_ID: string) {
  const env = {
    ...process.env,
    VITE_APP_ID,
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
  // Files left by the previous version of the shell, which must not get in the way.
  mkdirSync(join(root, 'android'))
  writeFileSync(join(root, 'android/variables.gradle'), 'compileSdkVersion = 35')
  mkdirSync(join(root, 'ios/App'), { recursive: true })
  writeFileSync(join(root, 'ios/App/Podfile'), '')
  // Create two deployments in the same folders: nothing of the first may remain. The first run also
  // installs the shell's CLI, so no other may start before it has ended.
  for (const id of ['test.shop.first', 'test.shop.second']) {
    await make('android', id)
    await make('ios', id)
  }
}, 180_000)

afterAll(() => rmSync(root, { recursive: true }))

test('Android requests only the listed permissions, and no plug-in adds another one', () => {
  const permissions = /<uses-permission[^>]*android\.permission\.(\w+)/g
  const own = all(read('android/app/src/main/AndroidManifest.xml'), permissions)
  const plugins = all(read('android/capacitor.settings.gradle'), /new File\('(.+?)'\)/g).flatMap(
    folder =>
      readdirSync(join(root, 'android', folder, 'src'), { recursive: true, encoding: 'utf8' })
        .filter(file => file.endsWith('AndroidManifest.xml'))
        .flatMap(file => all(read(join('android', folder, 'src', file)), permissions)),
  )
  expect(plugins).toContain('ACCESS_NETWORK_STATE')
  expect(new Set([...own, ...plugins])).toEqual(new Set(packageManifest.android.permissions))
})

test.each([
  'android/app/src/main/res/mipmap-xhdpi/ic_launcher_foreground.png',
  'ios/App/App/Assets.xcassets/AppIcon.appiconset/AppIcon-512@2x.png',
])("%s is the app's own icon in a warm colour", async file => {
  const [red, , blue] = (await sharp(join(root, file)).stats()).channels
  expect(red.mean - blue.mean).toBeGreaterThan(100)
})

test('Android opens vexa://open links, but no other host', () => {
  const filters = all(
    read('android/app/src/main/AndroidManifest.xml'),
    /<intent-filter>(.+?)<\/intent-filter>/gs,
  )
  const links = filters.filter(filter => filter.includes('android.intent.action.VIEW'))
  expect(links).toHaveLength(1)
  expect(all(links[0], /category\.(\w+)/g)).toEqual(['DEFAULT', 'BROWSABLE'])
  expect(all(links[0], /<data (.+?) \/>/g)).toEqual(['android:scheme="vexa" android:host="open"'])
})

test('a project that is created again contains only the latest deployment', () => {
  const gradle = read('android/app/phone.gradle')
  expect(gradle).toContain("applicationId = 'test.shop.second'")
  expect(gradle).toContain('versionCode = 113')
  expect(all(read('android/app/build.gradle'), /apply from: '(phone.gradle)'/g)).toHaveLength(1)

  const project = read('ios/App/App.xcodeproj/project.pbxproj')
  expect(new Set(all(project, /PRODUCT_BUNDLE_IDENTIFIER = (.+?);/g))).toEqual(
    new Set(['test.shop.second']),
  )
  for (const twice of ['CODE_SIGN_ENTITLEMENTS', '-ObjC', 'PrivacyInfo.xcprivacy in Resources'])
    expect(project.split(twice), twice).toHaveLength(3)
  expect(
    all(read('android/app/src/main/res/values/styles.xml'), /"android:windowBackground">(.+?)</g),
  ).toEqual(['#F6F6F6'])
})

test('iOS gets the link schemes, the permission texts and the link domains', () => {
  const info = read('ios/App/App/Info.plist')
  expect(all(info, /<key>CFBundleURLSchemes<\/key><array><string>(\w+)/g)).toEqual(['vexa', 'wx1'])
  expect(info).toContain(
    '<key>NSMicrophoneUsageDescription</key><string>用于在线客服语音通话或发送语音消息</string>',
  )
  expect(all(read('ios/App/App/App.entitlements'), /applinks:([\w.]+)/g)).toEqual([
    'www.shop.test',
    'link.shop.test',
  ])
})

test("the iPhone scene shows the app's own view controller, and the iOS project contains all Android plug-ins except capacitor-native-settings", () => {
  expect(read('ios/App/App/Info.plist')).toContain(
    '<string>$(PRODUCT_MODULE_NAME).SceneDelegate</string>',
  )
  expect(read('ios/App/App/SceneDelegate.swift')).toContain(
    'rootViewController = AppViewController()',
  )
  const plugins = all(read('android/capacitor.settings.gradle'), /node_modules\/(.+?)\/android'/g)
  expect(
    all(read('ios/App/CapApp-SPM/Package.swift'), /\.package\(name: .+node_modules\/(.+?)"/g),
  ).toEqual(plugins.filter(name => name !== 'capacitor-native-settings'))
})

test("WeChat finds both of its activities, and the app's Java code is in the project's package", () => {
  const manifest = read('android/app/src/main/AndroidManifest.xml')
  const answers = 'ee.forgr.plugin.capacitor_wechat.WechatResponseActivity'
  expect(all(manifest, /<activity-alias\s+android:name="(.+?)"/g)).toEqual(
    ['WXEntryActivity', 'WXPayEntryActivity'].map(name => `\${applicationId}.wxapi.${name}`),
  )
  expect(
    read(
      `node_modules/@capgo/capacitor-wechat/android/src/main/java/${answers.replaceAll('.', '/')}.java`,
    ),
  ).toContain('extends Activity')
  expect(new Set(all(manifest, /targetActivity="(.+?)"/g))).toEqual(new Set([answers]))
  for (const name of ['MainActivity', 'UnionPayPlugin'])
    expect(read(`android/app/src/main/java/test/shop/first/${name}.java`)).toMatch(
      /^package test\.shop\.first;/,
    )
})

test('an update without a public key is rejected instead of installed unchecked', () => {
  expect(
    JSON.parse(read('android/app/src/main/assets/capacitor.config.json')).plugins.LiveUpdate
      .publicKey,
  ).toBe('')
})
