import { showToast } from './messages'
import { isPhone } from './system'

export async function writeClipboard(text: string) {
  if (isPhone) {
    const { Clipboard } = await import('@capacitor/clipboard')
    return Clipboard.write({ string: text })
  }
  try {
    return await navigator.clipboard.writeText(text)
  } catch {
    // Browsers keep the clipboard from pages that came over plain http, other apps' web views from all: an older way is left.
  }
  const before = document.activeElement as HTMLElement | null
  const field = document.createElement('textarea')
  field.value = text
  document.body.append(field)
  field.select()
  const done = document.execCommand('copy')
  field.remove()
  before?.focus({ preventScroll: true })
  if (!done) throw new Error('复制失败')
}

/** Copies and tells the member how it went. */
export async function copyToClipboard(text: string, callback?: () => void, done = '复制成功') {
  try {
    await writeClipboard(text)
  } catch {
    return showToast('复制失败')
  }
  callback?.()
  showToast(done)
}
