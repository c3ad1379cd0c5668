import { loadEnv } from 'vite'
import { dependencies } from './package.json'
import { packageManifest } from './src/config/phone'

const { name, versionName, oldest, background, statusBar } = packageManifest

const env = loadEnv('phone', process.cwd())
const userAgent = `lanxi/${versionName} ${env.VITE_WEB_VIEW_MARKER}`

const config = {
  appId: env.VITE_APP_ID || 'com.example.lanxi',
  appName: name,
  webDir: 'dist/phone',
  backgroundColor: background,
  android: { minWebViewVersion: oldest.chrome, appendUserAgent: `${userAgent} native_android` },
  ios: {
    appendUserAgent: `${userAgent} native_ios_wkweb`,
    // The store refuses apps for the private addresses in this one.
    includePlugins: Object.keys(dependencies).filter(name => name !== 'capacitor-native-settings'),
  },
  // what an older web view shows, and any other where a page does not load
  server: { errorPath: 'static/old-phone.html' },
  plugins: {
    // the server need not admit the web view's origin
    CapacitorHttp: { enabled: true },
    // The page lies below the bars and knows their size. The style is named after the background, not after the text.
    SystemBars: {
      style: statusBar.text === 'dark' ? 'LIGHT' : 'DARK',
      initialViewportFitValueHint: 'cover',
    },
    // Without a key at all the plug-in takes any bundle; with an empty one it takes none. A bundle that does not start is rolled back.
    LiveUpdate: {
      publicKey: env.VITE_UPDATE_KEY ?? '',
      readyTimeout: 20000,
      autoDeleteBundles: true,
    },
  },
}

export default config
