/*
 * Fits a generated Android project to the app's own table of settings. The manifest, the string
 * resources, `phone.gradle` and two Java classes are overwritten as a whole, while `styles.xml`,
 * `build.gradle` and `variables.gradle` keep their content and get small text replacements. Paths
 * start at the working directory, so `android/` must be there and the project must already exist.
 * Each step can be repeated on a project that it has already changed.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'

const lines = (values, line) => values.map(line).join('\n')
/**
 * Makes a Groovy list without brackets: `['x86', 'x86_64']` becomes `'x86', 'x86_64'`. Values are
 * not escaped, so they must not contain a single quote.
 */
const quoted = values => values.map(value => `'${value}'`).join(', ')

const wechatAnswer = 'ee.forgr.plugin.capacitor_wechat.WechatResponseActivity'
/**
 * The backslash keeps `${applicationId}` in the output for Gradle to fill in. The target activity
 * is not exported, so other apps reach it only through these exported aliases. Android wants the
 * target declared before its aliases, so the manifest lists it first.
 */
const wechatAlias = name => `        <activity-alias
            android:name="\${applicationId}.wxapi.${name}"
            android:exported="true"
            android:targetActivity="${wechatAnswer}" />`

// `fullUser` allows every orientation, unless the user has locked the rotation.
const manifest = ({ android, otherApps, deepLink }) => `<?xml version="1.0" encoding="utf-8"?>
<manifest xmlns:android="http://schemas.android.com/apk/res/android">

${lines(android.permissions, name => `    <uses-permission android:name="android.permission.${name}" />`)}
${lines(android.features, name => `    <uses-feature android:name="android.hardware.${name}" />`)}

    <queries>
${lines(otherApps, app => `        <package android:name="${app.android}" />`)}
${lines(android.captures, name => `        <intent><action android:name="android.media.action.${name}" /></intent>`)}
    </queries>

    <application
        android:allowBackup="false"
        android:icon="@mipmap/ic_launcher"
        android:label="@string/app_name"
        android:roundIcon="@mipmap/ic_launcher_round"
        android:supportsRtl="true"
        android:theme="@style/AppTheme">

        <activity
            android:name=".MainActivity"
            android:configChanges="orientation|keyboardHidden|keyboard|screenSize|locale|smallestScreenSize|screenLayout|uiMode|navigation|density"
            android:exported="true"
            android:label="@string/title_activity_main"
            android:launchMode="singleTask"
            android:screenOrientation="fullUser"
            android:theme="@style/AppTheme.NoActionBarLaunch"
            android:windowSoftInputMode="adjustResize">

            <intent-filter>
                <action android:name="android.intent.action.MAIN" />
                <category android:name="android.intent.category.LAUNCHER" />
            </intent-filter>

            <intent-filter>
                <action android:name="android.intent.action.VIEW" />
                <category android:name="android.intent.category.DEFAULT" />
                <category android:name="android.intent.category.BROWSABLE" />
                <data android:scheme="${deepLink.scheme}" android:host="${deepLink.host}" />
            </intent-filter>
        </activity>

        <!-- WeChat answers to these two names -->
        <activity
            android:name="${wechatAnswer}"
            android:exported="false"
            android:launchMode="singleTask"
            android:theme="@android:style/Theme.Translucent.NoTitleBar" />
${lines(['WXEntryActivity', 'WXPayEntryActivity'], wechatAlias)}

        <provider
            android:name="androidx.core.content.FileProvider"
            android:authorities="\${applicationId}.fileprovider"
            android:exported="false"
            android:grantUriPermissions="true">
            <meta-data
                android:name="android.support.FILE_PROVIDER_PATHS"
                android:resource="@xml/file_paths" />
        </provider>
    </application>
</manifest>
`

/**
 * The values go into the XML as they are. A name with `&`, `<` or an apostrophe must be escaped in
 * the table already.
 */
const strings = ({ name, deepLink }, appId) => `<?xml version="1.0" encoding="utf-8"?>
<resources>
    <string name="app_name">${name}</string>
    <string name="title_activity_main">${name}</string>
    <string name="package_name">${appId}</string>
    <string name="custom_url_scheme">${deepLink.scheme}</string>
</resources>
`

// The keystore is set by environment variables and is not part of the project.
const gradle = ({ android, versionName, versionCode }, appId) => `android {
    defaultConfig {
        applicationId = '${appId}'
        versionCode = ${versionCode}
        versionName = '${versionName}'
        ndk { abiFilters ${quoted(android.abis)} }
    }
    if (System.getenv('ANDROID_KEYSTORE')) {
        signingConfigs {
            release {
                storeFile = file(System.getenv('ANDROID_KEYSTORE'))
                storePassword = System.getenv('ANDROID_KEYSTORE_PASSWORD')
                keyAlias = System.getenv('ANDROID_KEY_ALIAS')
                keyPassword = System.getenv('ANDROID_KEY_PASSWORD')
            }
        }
        buildTypes.release.signingConfig = signingConfigs.release
    }
}
dependencies {
    implementation "androidx.activity:activity:$androidxActivityVersion"
    implementation fileTree(dir: 'libs', include: ['*.aar'])
}
`

export function writeAndroid(table, appId) {
  writeFileSync('android/app/src/main/AndroidManifest.xml', manifest(table))
  writeFileSync('android/app/src/main/res/values/strings.xml', strings(table, appId))
  // This file has no effect until `build.gradle` applies it, which is done further down.
  writeFileSync('android/app/phone.gradle', gradle(table, appId))

  // Write the app's own classes to the package of the generated MainActivity.
  const code = 'android/app/src/main/java'
  // The search finds the package folder without deriving it from `appId`. If the project has no
  // `MainActivity.java`, `join` gets undefined and throws.
  const activity = join(
    code,
    readdirSync(code, { recursive: true }).find(file => file.endsWith('MainActivity.java')),
  )
  // Must be read before the loop below overwrites this file. The line is put back in front of the
  // new text, so the next run finds it again.
  const [packageLine] = readFileSync(activity, 'utf8').match(/^package .+$/m)
  for (const name of ['MainActivity.java', 'UnionPayPlugin.java']) {
    const text = readFileSync(new URL(name, import.meta.url), 'utf8')
    writeFileSync(join(dirname(activity), name), `${packageLine}\n\n${text}`)
  }

  // An older web view starts below the status bar, so the window's background shows behind the
  // clock. In dark mode, both the background and the clock would be black.
  const styles = readFileSync('android/app/src/main/res/values/styles.xml', 'utf8')
    .replace(/\n.*windowBackground.*/g, '')
    .replace(
      /<style name="AppTheme.NoActionBar" .*/,
      `$&\n        <item name="android:windowBackground">${table.statusBar.background}</item>`,
    )
  // A repeated run gives the same file, because the first replacement removes the background line
  // that the second one adds.
  writeFileSync('android/app/src/main/res/values/styles.xml', styles)

  const build = readFileSync('android/app/build.gradle', 'utf8')
  const apply = "apply from: 'phone.gradle'"
  // The check keeps a second run from adding the line twice. The line goes at the end, so that the
  // values in `phone.gradle` are assigned after those of `build.gradle` and win.
  if (!build.includes(apply)) writeFileSync('android/app/build.gradle', `${build}\n${apply}\n`)

  // Only lines of the form `name = number` are changed. `compileSdkVersion` stays as generated,
  // and `phone.mjs` reads it to recognise an older project.
  const variables = readFileSync('android/variables.gradle', 'utf8')
    .replace(/minSdkVersion = \d+/, `minSdkVersion = ${table.android.minSdk}`)
    .replace(/targetSdkVersion = \d+/, `targetSdkVersion = ${table.android.targetSdk}`)
  writeFileSync('android/variables.gradle', variables)
}
