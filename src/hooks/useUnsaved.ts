import { computed, ref, watch } from 'vue'
import { confirm, layer } from '@/platform/messages'
import { online } from '@/platform/network'
import { onBackPress, usePage } from '@/platform/page'
import { goBack, interceptBack, navigateBack, pageStack } from '@/platform/pages'
import { isUnanswered } from '@/request/client'
import { isHostOpened } from '@/utils/session'

/**
 * Whoever leaves a form with changes is asked first, by whichever way they go back. `keep` once the form is filled from the
 * server: from then on only what changes counts. `sending` goes around what sends it, and keeps it once that has worked.
 */
export function useUnsaved(
  form: () => unknown,
  /** Whether the way back has led to a former step of the form: nobody is asked for that. */
  { stepBack }: { stepBack?: () => boolean } = {},
) {
  const page = usePage()
  // A field turns a stored number, and null, into text as it is drawn: that is no change.
  const written = () =>
    JSON.stringify(form(), (_, value) =>
      typeof value === 'number' ? String(value) : (value ?? ''),
    )
  const saved = ref(written())
  const isChanged = computed(() => written() !== saved.value)
  let isAsking = false
  /** It is on its way, or may have arrived although no answer came. */
  let isUnconfirmed = false
  function keep() {
    saved.value = written()
    isUnconfirmed = false
    // The form has arrived while the member was asked.
    if (isAsking) layer.modal?.answer('dismiss')
  }

  async function sending<Reply>(request: Promise<Reply>): Promise<Reply> {
    const before = isUnconfirmed
    const wasOnline = online.value
    isUnconfirmed = true
    try {
      const reply = await request
      keep()
      return reply
    } catch (failure) {
      // Without a line it has never left the phone.
      isUnconfirmed = before || (isUnanswered(failure) && (wasOnline || online.value))
      throw failure
    }
  }

  async function ask(leave?: () => unknown) {
    // Whoever would close it from a page above finds it again first.
    const above = pageStack.value.toReversed().indexOf(page)
    if (above > 0) return navigateBack(above)
    isAsking = true
    const question = isUnconfirmed
      ? '提交结果尚未确认，离开后填写的内容将丢失'
      : '填写的内容还没有提交，离开后将丢失'
    const isLeaving = await confirm(question, { confirmText: '离开', cancelText: '继续填写' })
    isAsking = false
    if (!isLeaving) return
    keep()
    if (leave) await leave()
    // Such a page has no arrow: it was the browser that went back, out of the app.
    else if (isHostOpened(page.query) && pageStack.value.length < 2) history.back()
    else await goBack()
  }
  onBackPress(leave => stepBack?.() || (isChanged.value && (ask(leave), true)))
  // On the app's first page a browser would leave without a word.
  watch(isChanged, (changed, _, onCleanup) => changed && onCleanup(interceptBack(() => false)))
  return { keep, sending }
}
