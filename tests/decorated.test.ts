import { afterEach, expect, it, onTestFinished, vi } from 'vitest'
import { site } from '../sandbox/state/site'
import { designs } from '../sandbox/designs'
import { waitForPage, openApp, see, tap, type, returnToApp, sleep } from './app'

const design = (value: object[], global: object = {}) => ({
  value: JSON.stringify({ global, value }),
})

afterEach(() => vi.restoreAllMocks())

it.each([
  [0, 'close', '站点已关闭'],
  [2, 'nosite', '站点不存在'],
])(
  'waits until a site with status %i opens, and then shows the home page',
  async (status, page, text) => {
    vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
    site.status = status
    await openApp('/app/pages/index/index')
    await waitForPage(`/app/pages/index/${page}`)
    await see(text)
    site.status = 1
    vi.advanceTimersByTime(30000)
    vi.useRealTimers()
    await waitForPage('/app/pages/index/index')
    await tap('开发环境配置')
    await waitForPage('/app/pages/index/develop')
  },
)

it('opens the page that the server configures instead of a home page', async () => {
  const home = designs.DIY_INDEX
  onTestFinished(() => void (designs.DIY_INDEX = home))
  designs.DIY_INDEX = { page: '/app/pages/index/develop' }
  await openApp('/app/pages/index/index')
  await waitForPage('/app/pages/index/develop')
})

it("keeps the input while a page's design is unchanged, and renders a changed design", async () => {
  const field = { id: 'a', componentName: 'FormInput', field: { name: '姓名' } }
  designs.sample = design([{ id: 'b', componentName: 'Unknown' }, field])
  await openApp('/app/pages/index/diy?name=sample')
  await type('姓名', '岚小栖')
  returnToApp()
  await sleep(50)
  expect(document.querySelector('input')!.value).toBe('岚小栖')

  designs.sample = design([{ ...field, field: { name: '昵称' } }])
  localStorage.removeItem('lc.diyInfo:{"id":"","name":"sample"}')
  returnToApp()
  await see('昵称')
})

it('opens no other page during a design preview, and every page after it', async () => {
  await openApp('/app/pages/index/develop')
  const { openPage } = await import('@/utils/navigation')
  const { useDiyStore } = await import('@/stores/diy')
  await openPage({ url: '/app/pages/index/diy' })
  useDiyStore().preview({
    global: { topStatusBar: { isShow: true } },
    value: [{ id: 'a', componentName: 'FormInput', field: { name: '姓名' } }],
  })
  await see('姓名')
  expect(await openPage({ url: '/app/pages/index/index' })).toBe(false)
  await tap(document.querySelectorAll('[aria-label=返回]')[1])
  await waitForPage('/app/pages/index/develop')
  expect(await openPage({ url: '/app/pages/index/index' })).toBe(true)
})

it('stores the entered site id, and restarts on the page that required it', async () => {
  localStorage.setItem('app:develop_before_path', '"/app/pages/index/nosite"')
  const assign = vi.spyOn(location, 'assign').mockImplementation(() => {})
  await openApp('/app/pages/index/develop')
  await type('请输入站点ID', '12a')
  await tap('确认')
  await see('请输入数字')
  expect(assign).not.toHaveBeenCalled()
  await type('请输入站点ID', '0012')
  await tap('确认')
  expect(assign).toHaveBeenCalledWith(expect.stringMatching(/\/app\/pages\/index\/nosite$/))
  expect(localStorage.getItem('app:wap_site_id')).toBe('"0012"')
})

it.each([
  ['https://openapi.alipay.com/form?a=1', '', true],
  ['https://openapi.alipay.com.pay.test/', 'openapi.alipay.com.pay.test', true],
  ['https://qr.alipay.com/anybody', 'qr.alipay.com', true],
  ['https://my-openapi.alipay.com/', 'my-openapi.alipay.com', true],
  ['javascript:alert(1)', '', false],
])(
  'opens the payment page %s, but asks first if its host is unknown',
  async (alipay, unknownHost, isPage) => {
    const assign = vi.spyOn(location, 'assign').mockImplementation(() => {})
    await openApp(
      `/app/pages/pay/browser?trade_type=supply&trade_id=7&alipay=${encodeURIComponent(alipay)}`,
    )
    await see('点击右上角跳转到浏览器打开')
    if (unknownHost) {
      await see(unknownHost)
      expect(assign).not.toHaveBeenCalled()
      await tap('前往付款')
    }
    expect(assign.mock.calls).toEqual(isPage ? [[alipay]] : [])
    await vi.waitFor(() =>
      expect(localStorage.getItem('app:paymenting')).toBe(
        isPage ? '{"trade_type":"supply","trade_id":"7"}' : null,
      ),
    )
  },
)
