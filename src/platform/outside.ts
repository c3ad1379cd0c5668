import { isPhone } from './system'

/** Only web addresses leave the app: `javascript:`, `data:` and the like are refused. */
export const isWebAddress = (url: string) => /^https?:\/\//i.test(url.trim())

/** Opens an address in the phone's browser; false when it is none that may be opened. */
export function openBrowser(url: string): boolean {
  if (!isWebAddress(url)) return false
  if (isPhone) import('@capacitor/browser').then(({ Browser }) => Browser.open({ url }))
  else open(url, '_blank', 'noopener')
  return true
}

export function makePhoneCall(number: string) {
  location.href = `tel:${number.replace(/[^\d+*#]/g, '')}`
}
