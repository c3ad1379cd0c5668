import type { CapacitorConfig } from '@capacitor/cli'
import { loadEnv } from 'vite'
import { packageManifest } from './src/config/phone'

const { name, versionName, oldest, background, statusBar } = packageManifest

const config: CapacitorConfig = {
  appId: loadEnv('phone', process.cwd()).VITE_APP_ID || 'com.example.lanxi',
  appName: name,
  webDir: 'dist/phone',
  backgroundColor: background,
  appendUserAgent: `lanxi/${versionName}`,
  android: { minWebViewVersion: oldest.chrome },
  // what an older web view shows
  server: { errorPath: 'static/old-phone.html' },
  plugins: {
    // the server need not admit the web view's origin
    CapacitorHttp: { enabled: true },
    StatusBar: {
      overlaysWebView: statusBar.immersive,
      backgroundColor: statusBar.background,
      // Capacitor names the style after the background, not after the text
      style: statusBar.text === 'dark' ? 'LIGHT' : 'DARK',
    },
  },
}

export default config
