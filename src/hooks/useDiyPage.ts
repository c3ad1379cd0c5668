import { computed, reactive, ref, shallowRef } from 'vue'
import { getDiyInfo, type DiyGlobal, type DiyItem, type DiyLayout, type DiyPage } from '@/api/diy'
import * as page from '@/platform/page'
import { topPage } from '@/platform/pages'
import { useDiyStore } from '@/stores/diy'
import { resolveImageUrl } from '@/utils/address'
import { background, unit } from '@/utils/diy'
import { logBug, phaseOf, type Loaded } from './useLoad'

function bandStyle({ margin, pageStartBgColor, pageEndBgColor, pageGradientAngle }: DiyItem) {
  const ground = background(pageStartBgColor, pageEndBgColor, pageGradientAngle)
  const padding =
    margin &&
    [margin.top, margin.both, margin.bottom, margin.both]
      .map(size => (size > 0 ? unit(size) : '0'))
      .join(' ')
  return [ground && `background:${ground}`, padding && `padding:${padding}`]
    .filter(Boolean)
    .join(';')
}

/** Makes the server's page record ready to be drawn; undefined when it holds no design. */
export function prepareLayout(record: DiyPage): DiyLayout | undefined {
  if (!record.value) return
  const { global = {}, value = [] } = JSON.parse(record.value) as Pick<
    DiyLayout,
    'global' | 'value'
  >
  if (global.popWindow?.show) global.popWindow.id = record.id
  return {
    pageMode: record.mode,
    title: record.title,
    global,
    value: value.map(item => ({ ...item, componentIsShow: true, pageStyle: bandStyle(item) })),
  }
}

/** The ground of the page that holds a design. */
export function pageGround(global: DiyGlobal) {
  const scale = global.bgHeightScale ? `${global.bgHeightScale}%` : 'auto'
  return {
    backgroundColor: global.pageEndBgColor ? undefined : global.pageStartBgColor,
    backgroundImage: [
      global.bgUrl && `url("${resolveImageUrl(global.bgUrl)}")`,
      global.pageEndBgColor &&
        background(global.pageStartBgColor, global.pageEndBgColor, global.pageGradientAngle),
    ]
      .filter(Boolean)
      .join(', '),
    backgroundRepeat: 'no-repeat',
    backgroundSize: global.bgUrl ? `100% ${scale}, 100% 100%` : '100% 100%',
    minHeight: global.bottomTabBar?.isShow ? 'calc(100vh - 50px)' : '100vh',
  }
}

interface DiyPageOptions {
  name?: string
  /** Awaited before a design is drawn. */
  prepare?: (blocks: DiyItem[]) => Promise<unknown>
}

/**
 * The design of a page, loaded anew on every show. Without a `name` the page's query says which one.
 * A page calls the handlers that it needs, once, while it is set up.
 */
export function useDiyPage({ name = '', prepare = async () => {} }: DiyPageOptions = {}) {
  const diy = useDiyStore()
  const layout = reactive<DiyLayout>({ pageMode: 'diy', title: '', global: {}, value: [] })
  const loading = ref(true)
  const failure = shallowRef<unknown>()
  const pullDownRefreshCount = ref(0)
  const host = page.usePage()
  let drawn = ''

  const data = computed<DiyLayout>(() => (diy.mode === 'decorate' ? diy : layout))
  const pageStyle = computed(() => pageGround(data.value.global))

  async function load(): Promise<DiyPage | undefined> {
    const id = host.query.id || ''
    try {
      const { data: record } = await getDiyInfo({ id, name: name || host.query.name || '' })
      // An unchanged design is not drawn anew, which would lose what the member entered on it.
      const isNew = () => record?.value !== drawn
      const prepared = record && isNew() && prepareLayout(record)
      if (prepared) {
        await prepare(prepared.value)
        if (isNew()) Object.assign(layout, prepared)
      }
      drawn = record?.value
      failure.value = undefined
      return record
    } catch (problem) {
      logBug(problem)
      failure.value = problem ?? true
    }
  }

  const hasDesign = () => data.value.value.length > 0 || Object.keys(data.value.global).length > 0
  async function retry() {
    loading.value = true
    await load()
    loading.value = false
  }

  page.onRetry(() => failure.value && !loading.value && retry())
  page.onPullDownRefresh(() => {
    pullDownRefreshCount.value++
  })

  return {
    data,
    pageStyle,
    /** For `load-state`. */
    state: reactive({
      phase: computed(() => phaseOf(hasDesign() || undefined, loading.value, failure.value)),
      retry,
    }) as Loaded,
    pullDownRefreshCount,
    getLoading: () => loading.value,
    setLoading: (value: boolean) => (loading.value = value),
    /** On every show, once the record is there. */
    onShow(callback?: (record: DiyPage) => void) {
      page.onShow(async () => {
        const record = diy.mode === 'decorate' ? undefined : await load()
        loading.value = false
        // Somebody who has gone on by now is not to be led elsewhere, nor to share this page.
        if (record && topPage() === host) callback?.(record)
      })
    },
    onPageScroll() {
      page.onPageScroll(({ scrollTop }) => {
        if (scrollTop > 0) diy.scrollTop = scrollTop
      })
    },
  }
}
