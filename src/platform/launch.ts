import { pressBackKey } from './pages'
import { exitApp, isPhone } from './system'

/** The link that started the app, and every link that opens it while it runs. */
export async function onLaunchLink(handler: (link: string) => void) {
  if (!isPhone) return
  const { App } = await import('@capacitor/app')
  await App.addListener('appUrlOpen', ({ url }) => handler(url))
  const launch = await App.getLaunchUrl()
  if (launch?.url) handler(launch.url)
}

/** The phone's back key goes through the pages and leaves the app on a tab. */
export async function connectBackKey() {
  if (!isPhone) return
  const { App } = await import('@capacitor/app')
  await App.addListener('backButton', () => pressBackKey() || exitApp())
}
