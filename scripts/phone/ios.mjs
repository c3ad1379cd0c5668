import { copyFileSync, readFileSync, writeFileSync } from 'node:fs'

const orientations = {
  'portrait-primary': 'UIInterfaceOrientationPortrait',
  'portrait-secondary': 'UIInterfaceOrientationPortraitUpsideDown',
  'landscape-primary': 'UIInterfaceOrientationLandscapeRight',
  'landscape-secondary': 'UIInterfaceOrientationLandscapeLeft',
}

/** SceneDelegate.swift creates the scene's view, so the scene has no storyboard. */
const scenes = {
  UIApplicationSupportsMultipleScenes: false,
  UISceneConfigurations: {
    UIWindowSceneSessionRoleApplication: [
      {
        UISceneConfigurationName: 'Default Configuration',
        UISceneDelegateClassName: '$(PRODUCT_MODULE_NAME).SceneDelegate',
      },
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
    // WeChat returns to the app through this URL scheme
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

/** Converts a value to the XML of a property list. */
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

/**
 * Privacy manifest. The App Store requires a reason for these two functions of plug-ins: they store
 * the app's own settings in the user defaults, and can read the dates of the app's own files.
 */
const privacy = {
  NSPrivacyAccessedAPITypes: [
    {
      NSPrivacyAccessedAPIType: 'NSPrivacyAccessedAPICategoryUserDefaults',
      NSPrivacyAccessedAPITypeReasons: ['CA92.1'],
    },
    {
      NSPrivacyAccessedAPIType: 'NSPrivacyAccessedAPICategoryFileTimestamp',
      NSPrivacyAccessedAPITypeReasons: ['C617.1'],
    },
  ],
}

/**
 * Build settings missing in the shell's project. Without the linker flags, a part of WeChat's
 * library is left out, and the first call to it crashes the app.
 */
const targetSettings = {
  CODE_SIGN_ENTITLEMENTS: 'App/App.entitlements',
  OTHER_LDFLAGS: '"$(inherited) -ObjC -lc++"',
}
const completeTarget = settings =>
  Object.entries(targetSettings)
    .filter(([key]) => !settings.includes(`${key} = `))
    .reduce(
      (all, [key, value]) => all.replace('{', () => `{\n\t\t\t\t${key} = ${value};`),
      settings,
    )

/**
 * Adds PrivacyInfo.xcprivacy to the Xcode project wherever config.xml is listed: as a file, in its
 * folder and in the resources.
 */
const addPrivacy = project =>
  project.includes('PrivacyInfo.xcprivacy')
    ? project
    : project.replace(
        /.*config\.xml.*\n/g,
        line =>
          line +
          line
            .replaceAll('config.xml', 'PrivacyInfo.xcprivacy')
            .replace(/\b[\dA-F]{24}\b/g, id => `A${id.slice(1)}`),
      )

const edit = (file, change) => writeFileSync(file, change(readFileSync(file, 'utf8')))

export function writeIos(table, appId, env) {
  const sites = [
    env.VITE_AGREEMENT_URL || env.VITE_API_HOST || 'https://example.com',
    env.VITE_WECHAT_UNIVERSAL_LINK,
  ].filter(Boolean)
  const domains = new Set(sites.map(site => `applinks:${new URL(site).hostname}`))
  writeFileSync('ios/App/App/Info.plist', plist(info(table, appId, env.VITE_WECHAT_APP_ID)))
  writeFileSync('ios/App/App/PrivacyInfo.xcprivacy', plist(privacy))
  writeFileSync(
    'ios/App/App/App.entitlements',
    plist({ 'com.apple.developer.associated-domains': [...domains] }),
  )

  const settings = {
    PRODUCT_BUNDLE_IDENTIFIER: appId,
    MARKETING_VERSION: table.versionName,
    CURRENT_PROJECT_VERSION: table.versionCode,
    IPHONEOS_DEPLOYMENT_TARGET: table.oldest.ios,
    TARGETED_DEVICE_FAMILY: `"${table.ios.deviceFamily}"`,
  }
  edit('ios/App/App.xcodeproj/project.pbxproj', text =>
    Object.entries(settings)
      .reduce(
        (all, [key, value]) => all.replace(new RegExp(`${key} = [^;]+`, 'g'), `${key} = ${value}`),
        addPrivacy(text),
      )
      .replace(/buildSettings = {[^}]*CODE_SIGN_STYLE[^}]*}/g, completeTarget),
  )

  copyFileSync(new URL('SceneDelegate.swift', import.meta.url), 'ios/App/App/SceneDelegate.swift')
}
