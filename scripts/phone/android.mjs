import { readFileSync, writeFileSync } from 'node:fs'

const lines = (values, line) => values.map(line).join('\n')
const quoted = values => values.map(value => `'${value}'`).join(', ')

// fullUser: every orientation that the owner's rotation lock lets through
const manifest = ({ android, otherApps, deepLink }) => `<?xml version="1.0" encoding="utf-8"?>
<manifest xmlns:android="http://schemas.android.com/apk/res/android">

${lines(android.permissions, name => `    <uses-permission android:name="android.permission.${name}" />`)}
${lines(android.features, name => `    <uses-feature android:name="android.hardware.${name}" />`)}

    <queries>
${lines(otherApps, app => `        <package android:name="${app.android}" />`)}
    </queries>

    <application
        android:allowBackup="true"
        android:icon="@mipmap/ic_launcher"
        android:label="@string/app_name"
        android:roundIcon="@mipmap/ic_launcher_round"
        android:supportsRtl="true"
        android:theme="@style/AppTheme">

        <activity
            android:name=".MainActivity"
            android:configChanges="orientation|keyboardHidden|keyboard|screenSize|locale|smallestScreenSize|screenLayout|uiMode|navigation"
            android:exported="true"
            android:label="@string/title_activity_main"
            android:launchMode="singleTask"
            android:screenOrientation="fullUser"
            android:theme="@style/AppTheme.NoActionBarLaunch">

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

const strings = ({ name, deepLink }, appId) => `<?xml version="1.0" encoding="utf-8"?>
<resources>
    <string name="app_name">${name}</string>
    <string name="title_activity_main">${name}</string>
    <string name="package_name">${appId}</string>
    <string name="custom_url_scheme">${deepLink.scheme}</string>
</resources>
`

// the keystore is named by whoever packs a release and stays out of the project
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
`

export function writeAndroid(table, appId) {
  writeFileSync('android/app/src/main/AndroidManifest.xml', manifest(table))
  writeFileSync('android/app/src/main/res/values/strings.xml', strings(table, appId))
  writeFileSync('android/app/phone.gradle', gradle(table, appId))

  const build = readFileSync('android/app/build.gradle', 'utf8')
  const apply = "apply from: 'phone.gradle'"
  if (!build.includes(apply)) writeFileSync('android/app/build.gradle', `${build}\n${apply}\n`)

  const variables = readFileSync('android/variables.gradle', 'utf8')
    .replace(/minSdkVersion = \d+/, `minSdkVersion = ${table.android.minSdk}`)
    .replace(/targetSdkVersion = \d+/, `targetSdkVersion = ${table.android.targetSdk}`)
  writeFileSync('android/variables.gradle', variables)
}
