import { reactive } from 'vue'
import { interceptBack, isFromInactivePage } from './pages'

export interface Modal {
  title?: string
  content: string
  confirmText?: string
  cancelText?: string
  showCancel?: boolean
  confirmColor?: string
}
export type ModalAnswer = 'confirm' | 'cancel' | 'dismiss'

/** Messages and dialogs above all pages, rendered by `message-layer`. */
export const layer = reactive({
  toast: null as null | { title: string; icon: 'none' | 'success' | 'error'; isRaised?: boolean },
  /** Shown at the top of the page; other messages do not replace it. */
  notice: null as null | string,
  loading: null as null | string,
  modal: null as null | (Modal & { answer: (answer: ModalAnswer) => void }),
  sheet: null as null | { items: string[]; answer: (index: number) => void },
})

let timer: ReturnType<typeof setTimeout>

/** Shows a short message. It replaces the loading overlay and any earlier toast. */
export function showToast(
  title: unknown,
  {
    icon = 'none',
    duration = 2000,
  }: { icon?: 'none' | 'success' | 'error'; duration?: number } = {},
) {
  if (!title) return
  clearTimeout(timer)
  layer.loading = null
  layer.toast = { title: String(title), icon }
  timer = setTimeout(() => (layer.toast = null), duration)
}

/** Shows a message that the member must not miss: later toasts do not replace it. */
export function showNotice(text: string) {
  layer.notice = text
  setTimeout(() => layer.notice === text && (layer.notice = null), 5000)
}

export function hideToast() {
  clearTimeout(timer)
  layer.toast = null
}

export function showLoading(title = '加载中') {
  hideToast()
  if (!isFromInactivePage()) layer.loading = title
}

/** Hides the loading overlay, but not a toast. */
export function hideLoading() {
  layer.loading = null
}

/**
 * Shows a dialog. Resolves to `dismiss` if it closes without a button: by the back key, a tap
 * outside or another dialog.
 */
export function showModal(modal: Modal): Promise<ModalAnswer> {
  layer.modal?.answer('dismiss')
  return new Promise(resolve => {
    const release = interceptBack(() => (answer('dismiss'), true))
    const answer = (value: ModalAnswer) => {
      release()
      layer.modal = null
      resolve(value)
    }
    layer.modal = { ...modal, answer }
  })
}

/** Shows a dialog and returns whether the member confirmed it. */
export const confirm = async (content: string, more: Partial<Modal> = {}) =>
  (await showModal({ title: '提示', content, ...more })) === 'confirm'

/** Shows a list of actions. Resolves to the index of the chosen one, or to -1. */
export function showActionSheet(items: string[]): Promise<number> {
  layer.sheet?.answer(-1)
  return new Promise(resolve => {
    const release = interceptBack(() => (answer(-1), true))
    const answer = (index: number) => {
      release()
      layer.sheet = null
      resolve(index)
    }
    layer.sheet = { items, answer }
  })
}
