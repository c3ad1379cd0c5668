import { computed, ref, watch } from 'vue'
import { confirm, layer } from '@/platform/messages'
import { onBackPress, usePage } from '@/platform/page'
import { goBack, interceptBack, pageStack } from '@/platform/pages'
import { isHostOpened } from '@/utils/session'

/**
 * Whoever leaves a form with changes is asked first, by whichever way they go back. Call the answer once the form is filled
 * from the server, and once it has been sent: from then on only what changes counts.
 */
export function useUnsaved(form: () => unknown) {
  const page = usePage()
  // A field turns a stored number into text as it is drawn: that is no change.
  const written = () => JSON.stringify(form(), (_, value) => (typeof value === 'number' ? String(value) : value))
  const saved = ref(written())
  const isChanged = computed(() => written() !== saved.value)
  let isAsking = false
  function keep() {
    saved.value = written()
    // The form has arrived while the member was asked.
    if (isAsking) layer.modal?.answer('dismiss')
  }

  async function ask() {
    isAsking = true
    const isLeaving = await confirm('填写的内容还没有提交，离开后将丢失', { confirmText: '离开', cancelText: '继续填写' })
    isAsking = false
    if (!isLeaving) return
    keep()
    // Such a page has no arrow: it was the browser that went back, out of the app.
    if (isHostOpened(page.query) && pageStack.value.length < 2) history.back()
    else await goBack()
  }
  onBackPress(() => isChanged.value && (ask(), true))
  // On the app's first page a browser would leave without a word.
  watch(isChanged, (changed, _, onCleanup) => changed && onCleanup(interceptBack(() => false)))
  return keep
}
