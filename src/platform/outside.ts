import { confirm } from './messages'
import { isAndroid, isPhone } from './system'

/** Only web addresses leave the app: `javascript:`, `data:` and the like are refused. */
export const isWebAddress = (url: string) => /^https?:\/\//i.test(url.trim())

/** Opens an address in the phone's browser; false when it is none that may be opened. */
export function openBrowser(url: string): boolean {
  if (!isWebAddress(url)) return false
  if (isPhone) import('@capacitor/browser').then(({ Browser }) => Browser.open({ url }))
  // A browser opens no window long after the last tap: the member is asked for another one.
  else if (navigator.userActivation?.isActive === false) confirm(`打开 ${url}`).then(yes => yes && open(url, '_blank', 'noopener'))
  else open(url, '_blank', 'noopener')
  return true
}

/** Gives the app's own place in the browser to an outside page; a phone opens it beside the app. */
export function leaveFor(url: string): boolean {
  if (isPhone || !isWebAddress(url)) return openBrowser(url)
  location.assign(url)
  return true
}

/** Hands a link such as `weixin://…` to the app that it belongs to; false for what would run or load in this one. */
export function openAppLink(link: string): boolean {
  const scheme = /^([a-z][a-z\d+.-]*):/i.exec(link.trim())?.[1].toLowerCase()
  if (!scheme || ['javascript', 'data', 'vbscript', 'blob', 'file', 'about'].includes(scheme)) return false
  if (isWebAddress(link)) return openBrowser(link)
  location.href = link.trim()
  return true
}

export function makePhoneCall(number: string) {
  location.href = `tel:${number.replace(/[^\d+*#]/g, '')}`
}

/** Shows a place: in the phone's own map app where Android knows one, else on the map provider's page. */
export function openMap(latitude: number, longitude: number, name: string) {
  const label = encodeURIComponent(name)
  if (isAndroid) location.href = `geo:${latitude},${longitude}?q=${latitude},${longitude}(${label})`
  else openBrowser(`https://uri.amap.com/marker?position=${longitude},${latitude}&name=${label}`)
}
