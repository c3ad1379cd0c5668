import type { CapacitorGlobal } from '@capacitor/core'

/** The centred column that the app lives in: on a wide screen it is narrower than the window. */
export const appColumn = () => Math.min(innerWidth, 480)

/** "android", "ios" or "web". The shell names itself before the app's own code runs; the web front is built without what only phones do. */
export const platform =
  import.meta.env.MODE === 'production'
    ? 'web'
    : ((globalThis as { Capacitor?: CapacitorGlobal }).Capacitor?.getPlatform() ?? 'web')
export const isPhone = platform !== 'web'
export const isAndroid = platform === 'android'

export interface SystemInfo {
  screenWidth: number
  windowHeight: number
  statusBarHeight: number
  model: string
  platform: string
  appVersion: string
}

/** Sizes are measured when they are read: each time the browser first lays out the whole page. */
export function getSystemInfo(): SystemInfo {
  return {
    get screenWidth() {
      return appColumn()
    },
    get windowHeight() {
      return innerHeight
    },
    get statusBarHeight() {
      return (
        Number.parseFloat(
          getComputedStyle(document.documentElement).getPropertyValue('--safe-top'),
        ) || 0
      )
    },
    model: /\(([^)]*)\)/.exec(navigator.userAgent)?.[1] ?? '',
    platform,
    appVersion: '',
  }
}

/** The version of the app's own files, which may be newer than the package; empty in a browser. */
export const getAppVersion = async () =>
  isPhone ? (await import('@/config/phone')).packageManifest.versionName : ''
/** The same as a number that grows with every version. */
export const getAppBuild = async () =>
  isPhone ? String((await import('@/config/phone')).packageManifest.versionCode) : ''

/** What tells this phone from others; its model where it names none, as in a browser. */
export async function getDeviceId(): Promise<string> {
  const id = isPhone
    ? await import('@capacitor/device').then(({ Device }) => Device.getId()).catch(() => undefined)
    : undefined
  return id?.identifier || getSystemInfo().model
}

/** The store or site that the package came from, where the package says so. */
export const getInstallChannel = () => ''

export async function exitApp() {
  if (!isPhone) return
  const { App } = await import('@capacitor/app')
  await App.exitApp()
}

/** Clock and battery are light above a dark page. One in an older Android's web view ends below the bar, whose ground stays light. */
export async function fitStatusBar(isDark: boolean) {
  if (!isPhone) return
  const { SystemBars, SystemBarsStyle } = await import('@capacitor/core')
  const isBehindBar = !isAndroid || getSystemInfo().statusBarHeight > 0
  await SystemBars.setStyle({
    style: isDark && isBehindBar ? SystemBarsStyle.Dark : SystemBarsStyle.Light,
  })
}

/** The phone's own page with what this app is allowed; false in a browser, which has none. */
export async function openAppSettings(): Promise<boolean> {
  if (!isPhone) return false
  if (isAndroid) {
    const { NativeSettings, AndroidSettings } = await import('capacitor-native-settings')
    await NativeSettings.openAndroid({ option: AndroidSettings.ApplicationDetails })
  } else {
    // The package for iPhones goes without that plug-in, see capacitor.config.ts.
    const { AppLauncher } = await import('@capacitor/app-launcher')
    await AppLauncher.openUrl({ url: 'app-settings:' })
  }
  return true
}

/** A short buzz, where the phone has one. */
export const vibrate = () => void navigator.vibrate?.(15)

/** Loads the app anew, on this page. */
export const restartApp = (path = '') => location.assign(import.meta.env.BASE_URL + path)
/** Loads the app anew on the page that is shown. */
export const reloadApp = () => location.reload()
