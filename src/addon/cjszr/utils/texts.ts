import { showToast } from '@/platform/messages'
import { openPage } from '@/utils/navigation'
import { copyToClipboard } from '@/platform/clipboard'

/** Converts HTML to plain text with line breaks, for a text field or for speech. */
export function plainText(html: string): string {
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  body.querySelectorAll('br, p, div, li, h1, h2, h3, h4').forEach(line => line.after('\n'))
  return body.textContent.trim()
}

export const copyText = (text: string) =>
  copyToClipboard(text, () => showToast('复制成功', { icon: 'success' }), '')
export const speakText = (text: string) =>
  openPage({ url: '/addon/cjszr/pages/merge/voice', param: { text } })
