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

/**
 * Converts the server's page record into a layout that can be rendered. Returns undefined if the
 * record has no layout.
 */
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

/** Returns the background style of a designed page. */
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
  /** Awaited before a new layout is rendered. */
  prepare?: (blocks: DiyItem[]) => Promise<unknown>
}

/**
 * Loads the layout of a designed page each time the page shows. Without a `name`, the page's query
 * selects the layout.
 *
 * The page must call `onShow` once during its setup, and `onPageScroll` if it needs the scroll
 * position.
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
      // Do not render an unchanged layout again: that would discard what the member has entered.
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
    /** Loading state, for `load-state`. */
    state: reactive({
      phase: computed(() => phaseOf(hasDesign() || undefined, loading.value, failure.value)),
      retry,
    }) as Loaded,
    pullDownRefreshCount,
    getLoading: () => loading.value,
    setLoading: (value: boolean) => (loading.value = value),
    /** Loads the layout each time the page shows, then passes the page record to `callback`. */
    onShow(callback?: (record: DiyPage) => void) {
      page.onShow(async () => {
        const record = diy.mode === 'decorate' ? undefined : await load()
        loading.value = false
        // Skip the callback if the member has left this page: it may redirect them or set what is
        // shared.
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
