import { confirm } from './messages'
import { isLate } from './pages'
import { isAndroid, isPhone } from './system'

/** Only web addresses leave the app: `javascript:`, `data:` and the like are none. */
export function webAddress(url: string): URL | undefined {
  try {
    const address = new URL(url)
    return /^https?:$/.test(address.protocol) ? address : undefined
  } catch {
    return undefined
  }
}
export const isWebAddress = (url: string) => !!webAddress(url)

/** Whether an address belongs to one of these hosts or to a part of one. */
export const isOfHost = (url: string, hosts: string[]) =>
  hosts.some(host => `.${webAddress(url)?.hostname}`.endsWith(`.${host}`))

/** Whether an address has been opened; undefined where the member declined. */
type Opening = Promise<boolean | undefined>

/** Opens an address in the phone's browser. */
export async function openBrowser(url: string): Opening {
  const host = webAddress(url)?.host
  if (!host) return false
  if (isPhone)
    return import('@capacitor/browser')
      .then(({ Browser }) => Browser.open({ url }))
      .then(
        () => true,
        () => false,
      )
  if (isLate()) return
  // No browser opens a window long after the last tap, and Safari none after a request: the member is asked for another tap.
  if (navigator.userActivation?.isActive !== false && openWindow(url)) return true
  if (!(await confirm(`打开 ${host}？`))) return
  // Within some other apps there are no windows at all.
  return openWindow(url) || leaveFor(url)
}

/** Answers whether the browser allowed it, which it does not tell where `noopener` is asked for. */
function openWindow(url: string) {
  const opened = open(url, '_blank')
  if (opened) opened.opener = null
  return !!opened
}

/** Gives the app's own place in the browser to an outside page; a phone opens it beside the app. */
export async function leaveFor(url: string): Opening {
  if (isPhone || !isWebAddress(url)) return openBrowser(url)
  location.assign(url)
  return true
}

/** Hands a link such as `weixin://…` to the app that it belongs to; false where a phone has none, and for what would run or load in this one. */
export async function openAppLink(link: string): Opening {
  const scheme = /^([a-z][a-z\d+.-]*):/i.exec(link.trim())?.[1].toLowerCase()
  if (!scheme || ['javascript', 'data', 'vbscript', 'blob', 'file', 'about'].includes(scheme))
    return false
  if (isWebAddress(link)) return openBrowser(link)
  if (isPhone) {
    const { AppLauncher } = await import('@capacitor/app-launcher')
    return AppLauncher.openUrl({ url: link.trim() }).then(
      ({ completed }) => completed,
      () => false,
    )
  }
  location.href = link.trim()
  return true
}

export function makePhoneCall(number: string) {
  location.href = `tel:${number.replace(/[^\d+*#]/g, '')}`
}

/** Shows a place: in the phone's own map app where Android knows one, else on the map provider's page. */
export async function openMap(latitude: number, longitude: number, name: string) {
  const label = encodeURIComponent(name)
  if (
    isAndroid &&
    (await openAppLink(`geo:${latitude},${longitude}?q=${latitude},${longitude}(${label})`))
  )
    return
  openBrowser(`https://uri.amap.com/marker?position=${longitude},${latitude}&name=${label}`)
}

/** Tells the app that shows this page in a web view or a frame; false where there is none. */
export function tellHost(message: unknown): boolean {
  const { mobileApp } = window as { mobileApp?: { postMessage(message: object): void } }
  if (mobileApp) mobileApp.postMessage({ detail: message })
  else if (parent !== window) parent.postMessage(message, '*')
  else return false
  return true
}
