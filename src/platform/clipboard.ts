import { showToast } from './messages'
import { isPhone } from './system'

export async function writeClipboard(text: string) {
  if (isPhone) {
    const { Clipboard } = await import('@capacitor/clipboard')
    return Clipboard.write({ string: text })
  }
  try {
    await navigator.clipboard.writeText(text)
  } catch {
    // The Clipboard API is not available over plain HTTP, nor in other apps' web views.
    copyFromTextField(text)
  }
}

/** Copies a text by selecting it in a temporary text field. */
function copyFromTextField(text: string) {
  const focusedBefore = document.activeElement as HTMLElement | null
  const field = document.createElement('textarea')
  field.value = text
  document.body.append(field)
  field.select()
  const isCopied = document.execCommand('copy')
  field.remove()
  focusedBefore?.focus({ preventScroll: true })
  if (!isCopied) throw new Error('复制失败')
}

/** Copies a text and shows a toast with the result. */
export async function copyToClipboard(
  text: string,
  callback?: () => void,
  successMessage = '复制成功',
) {
  try {
    await writeClipboard(text)
  } catch {
    return showToast('复制失败')
  }
  callback?.()
  showToast(successMessage)
}
