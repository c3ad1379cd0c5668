import { copyFileSync, readFileSync, writeFileSync } from 'node:fs'

const orientations = {
  'portrait-primary': 'UIInterfaceOrientationPortrait',
  'portrait-secondary': 'UIInterfaceOrientationPortraitUpsideDown',
  'landscape-primary': 'UIInterfaceOrientationLandscapeRight',
  'landscape-secondary': 'UIInterfaceOrientationLandscapeLeft',
}

/** The scene's view is made in SceneDelegate.swift, not by a storyboard. */
const scenes = {
  UIApplicationSupportsMultipleScenes: false,
  UISceneConfigurations: {
    UIWindowSceneSessionRoleApplication: [
      { UISceneConfigurationName: 'Default Configuration', UISceneDelegateClassName: '$(PRODUCT_MODULE_NAME).SceneDelegate' },
    ],
  },
}

const info = (table, appId, wechatId) => ({
  CAPACITOR_DEBUG: '$(CAPACITOR_DEBUG)',
  CFBundleDevelopmentRegion: table.language,
  CFBundleDisplayName: table.name,
  CFBundleExecutable: '$(EXECUTABLE_NAME)',
  CFBundleIdentifier: '$(PRODUCT_BUNDLE_IDENTIFIER)',
  CFBundleInfoDictionaryVersion: '6.0',
  CFBundleName: '$(PRODUCT_NAME)',
  CFBundlePackageType: 'APPL',
  CFBundleShortVersionString: '$(MARKETING_VERSION)',
  CFBundleVersion: '$(CURRENT_PROJECT_VERSION)',
  CFBundleURLTypes: [
    { CFBundleURLName: appId, CFBundleURLSchemes: [table.deepLink.scheme] },
    // WeChat comes back to the app by this scheme
    ...(wechatId ? [{ CFBundleURLName: 'weixin', CFBundleURLSchemes: [wechatId] }] : []),
  ],
  LSApplicationQueriesSchemes: table.otherApps.flatMap(app => app.ios),
  LSRequiresIPhoneOS: true,
  UIApplicationSceneManifest: scenes,
  UILaunchStoryboardName: 'LaunchScreen',
  UISupportedInterfaceOrientations: table.orientations.map(name => orientations[name]),
  UIViewControllerBasedStatusBarAppearance: true,
  ...table.ios.permissionTexts,
})

/** A value as a property list writes it. */
function xml(value) {
  if (typeof value === 'boolean') return `<${value}/>`
  if (Array.isArray(value)) return `<array>${value.map(xml).join('\n')}</array>`
  if (typeof value === 'object') {
    return `<dict>\n${Object.entries(value)
      .map(([key, item]) => `<key>${key}</key>${xml(item)}`)
      .join('\n')}\n</dict>`
  }
  return `<string>${value.replaceAll('&', '&amp;').replaceAll('<', '&lt;')}</string>`
}

const plist = value => `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">
<plist version="1.0">
${xml(value)}
</plist>
`

const entitlements = 'CODE_SIGN_ENTITLEMENTS = App/App.entitlements;'

const edit = (file, change) => writeFileSync(file, change(readFileSync(file, 'utf8')))

export function writeIos(table, appId, env) {
  const sites = [env.VITE_AGREEMENT_URL || env.VITE_API_HOST || 'https://example.com', env.VITE_WECHAT_UNIVERSAL_LINK].filter(Boolean)
  const domains = new Set(sites.map(site => `applinks:${new URL(site).hostname}`))
  writeFileSync('ios/App/App/Info.plist', plist(info(table, appId, env.VITE_WECHAT_APP_ID)))
  writeFileSync('ios/App/App/App.entitlements', plist({ 'com.apple.developer.associated-domains': [...domains] }))

  const settings = {
    PRODUCT_BUNDLE_IDENTIFIER: appId,
    MARKETING_VERSION: table.versionName,
    CURRENT_PROJECT_VERSION: table.versionCode,
    IPHONEOS_DEPLOYMENT_TARGET: table.oldest.ios,
    TARGETED_DEVICE_FAMILY: `"${table.ios.deviceFamily}"`,
  }
  edit('ios/App/App.xcodeproj/project.pbxproj', text =>
    Object.entries(settings)
      .reduce((all, [key, value]) => all.replace(new RegExp(`${key} = [^;]+`, 'g'), `${key} = ${value}`), text)
      .replace(/(CODE_SIGN_ENTITLEMENTS = \S+\s+)?CODE_SIGN_STYLE/g, `${entitlements} CODE_SIGN_STYLE`),
  )

  copyFileSync(new URL('SceneDelegate.swift', import.meta.url), 'ios/App/App/SceneDelegate.swift')
}
