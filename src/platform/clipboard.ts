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
    // The Clipboard API is not available over plain HTTP, nor in other apps' web views: fall back
    // to `execCommand`.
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

/** Copies a text and shows a toast with the result. */
export async function copyToClipboard(text: string, callback?: () => void, done = '复制成功') {
  try {
    await writeClipboard(text)
  } catch {
    return showToast('复制失败')
  }
  callback?.()
  showToast(done)
}
