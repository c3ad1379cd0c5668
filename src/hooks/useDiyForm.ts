import { until } from '@vueuse/core'
import {
  computed,
  getCurrentInstance,
  inject,
  nextTick,
  onUnmounted,
  provide,
  reactive,
  ref,
  shallowReactive,
  watch,
  type InjectionKey,
  type Ref,
} from 'vue'
import type { DiyItem, DiyLayout } from '@/api/diy'
import {
  addDiyFormRecord,
  getDiyForm,
  getDiyFormRecord,
  updateDiyFormRecord,
  type FilledForm,
  type FormEntry,
  type FormProblem,
} from '@/api/diyForm'
import { loadBlocks, missingBlock } from '@/config/diyBlocks'
import { onShow, usePage } from '@/platform/page'
import { topPage } from '@/platform/pages'
import { useBlockSettings, type DiyBlock } from '@/utils/diy'
import { fromStored, isBlank, toStored } from '@/utils/formEntry'
import { openPage, setLoginBack } from '@/utils/navigation'
import { check } from '@/utils/rules'
import { isLoggedIn } from '@/utils/session'
import { pageGround, prepareLayout } from './useDiyPage'
import { useLoad } from './useLoad'
import { sendOnce, useSubmit } from './useSubmit'
import { useUnsaved } from './useUnsaved'

/** One field on the screen: the settings of its block, what was entered, and what is wrong with it. */
export interface FormField<Value = any> {
  settings: DiyItem
  value: Value
  error: string
  /** What an empty control says. */
  hint: string
}

interface Submission {
  submit(): Promise<void>
  busy: Ref<boolean>
}
interface FormBlock {
  index: number
  /** Shows what is wrong in the block and answers it; empty when the entry can be sent. */
  verify(): string
  reveal(): void
}
interface Form {
  blocks: Set<FormBlock>
  submission?: Submission
}
const formKey: InjectionKey<Form> = Symbol('form')

/** The form that a submit block belongs to; none in a preview, and none that is sent along with something else. */
export const useFormSubmission = () => inject(formKey, undefined)?.submission

/**
 * For a form block. `ask` begins the hint and the message for a missing entry; `wrong` tells what else is amiss and lets
 * an empty entry pass.
 */
export function useFormField<Value>(
  props: DiyBlock,
  ask: string,
  empty: Value,
  wrong?: (value: Value) => string | false,
): FormField<Value> {
  const settings = useBlockSettings(props)
  const value = computed<Value>({
    get: () => settings.value.field?.value || empty,
    set: entered => (settings.value.field = { ...settings.value.field, value: entered }),
  })
  const error = ref('')
  watch(value, () => (error.value = ''))

  const form = inject(formKey, undefined)
  const instance = getCurrentInstance()
  const block: FormBlock = {
    index: props.index,
    verify() {
      if (settings.value.componentIsShow === false) return ''
      const { required, name = '' } = settings.value.field ?? {}
      error.value = wrong?.(value.value) || (required && isBlank(value.value) ? ask + name : '')
      return error.value
    },
    reveal: () => instance?.proxy?.$el.scrollIntoView?.({ block: 'center', behavior: 'smooth' }),
  }
  form?.blocks.add(block)
  onUnmounted(() => form?.blocks.delete(block))

  const hint = computed<string>(
    () => settings.value.field?.placeholder || ask + (settings.value.field?.name ?? ''),
  )
  return reactive({ settings, value, error, hint }) as FormField<Value>
}

/** Writes stored entries into the items of a layout. */
export function fillForm(items: DiyItem[], entries: FormEntry[]) {
  for (const { field_key, field_value } of entries) {
    const item = items.find(({ id }) => id === field_key)
    if (item?.field && field_value) item.field.value = fromStored(item.componentName, field_value)
  }
}

/** Makes one form of all form blocks that are drawn below the calling component. */
export function provideForm(items: () => DiyItem[], submission?: Submission) {
  const blocks = shallowReactive(new Set<FormBlock>())
  provide(formKey, { blocks, submission })
  // Each kind of block is loaded by itself: a form is complete only once all of them can be asked.
  const lacks = (how: 'awaited' | 'failed') =>
    items().find(({ field, componentName }) => field && missingBlock(componentName) === how)
  return {
    /** Whether the form can be sent; else the member is told and led to the first wrong field. */
    async verify(): Promise<boolean> {
      await until(() => !!lacks('awaited')).toBe(false, { timeout: 5000 })
      const missing = lacks('failed') ?? lacks('awaited')
      if (missing) {
        document
          .querySelector(`[data-block="${missing.id}"]`)
          ?.scrollIntoView?.({ block: 'center', behavior: 'smooth' })
        return check([false, '表单还未加载，请稍后再试'])
      }
      await nextTick()
      const wrong = [...blocks]
        .sort((a, b) => a.index - b.index)
        .map(block => ({ block, message: block.verify() }))
        .filter(({ message }) => message)
      wrong[0]?.block.reveal()
      return check([!wrong.length, wrong[0]?.message])
    },
    entries: (): FormEntry[] =>
      items()
        .filter(({ field }) => field)
        .map(({ id, componentName, field }) => ({
          field_key: id,
          field_value: toStored(componentName, field.value),
        })),
  }
}

/**
 * The form that the page's query names by its `id`, or by the stored record that it is to change (`form_record_id`).
 * With `needLogin` a visitor gets nothing to see: the page makes way for the sign-in.
 */
export function useDiyForm({ needLogin = false } = {}) {
  const page = usePage()
  const data = reactive<DiyLayout>({ pageMode: 'diy', title: '', global: {}, value: [] })
  const requestData = reactive({ status: 0, error: [] as FormProblem[] })
  let form_id: number | string = ''
  let record_id = 0

  const submission = useSubmit(async () => {
    if (!(await form.verify())) return
    // The page waits below the sign-in, filled in, for whoever comes back from it.
    if (!isLoggedIn()) return setLoginBack()
    const filled: FilledForm = { form_id, recordsFieldList: form.entries() }
    const { data: stored } = await sending(
      record_id
        ? updateDiyFormRecord({ ...filled, record_id })
        : sendOnce(() => addDiyFormRecord(filled), {
            what: '表单',
            seenAt: '请先向商家确认是否收到，以免重复提交。',
          }),
    )
    await openPage({
      url: '/app/pages/index/diy_form_result',
      mode: 'redirectTo',
      param: { record_id: stored?.record_id || record_id || undefined },
    })
  })
  const form = provideForm(() => data.value, submission)
  const { keep, sending } = useUnsaved(form.entries)

  /**
   * Loaded once, so that a return never takes away what was entered. A stored record that did not load is not an empty
   * form: sending that would store a second one.
   */
  const state = useLoad(async () => {
    // Asked for again when the member is back from the sign-in.
    if (needLogin && !isLoggedIn()) throw { code: 401 }
    const key = page.query.form_record_id
    const record = key ? (await getDiyFormRecord(key)).data : undefined
    form_id = page.query.id || record?.form_id || ''
    const design = await getDiyForm(form_id)
    const layout = prepareLayout(design)
    if (!layout) {
      requestData.error = [{ title: '表单不存在', type: '', desc: '请检查链接是否正确' }]
      return { data: { share: '' } }
    }
    if (record) {
      record_id = record.record_id
      fillForm(layout.value, record.recordsFieldList)
    }
    await loadBlocks(layout.value)
    Object.assign(data, layout)
    Object.assign(requestData, { status: Number(design.status ?? 1), error: design.error ?? [] })
    keep()
    return { data: { share: design.share } }
  })

  return {
    data,
    requestData,
    /** For `load-state`. */
    state,
    pageStyle: () => pageGround(data.global),
    /** On every show, once the form is there. */
    onShow(callback: (form: { share: string }) => void) {
      const tell = () => state.data && topPage() === page && callback(state.data)
      onShow(tell)
      watch(() => state.data, tell)
    },
  }
}
