import { expect, it, vi } from 'vitest'
import { designs } from '../sandbox/designs'
import { waitForPage, openApp, refuseOnce, see, waitUntilGone, tap, returnToApp } from './app'

/** Opens a designed page with these blocks. */
async function openDesign(blocks: object[], signedIn = true) {
  designs.sample = {
    value: JSON.stringify({
      global: {},
      value: blocks.map((block, id) => ({ id: `${id}`, ...block })),
    }),
  }
  localStorage.clear()
  await openApp('/app/pages/index/diy?name=sample', { signedIn })
}
const link = { name: 'DIY_LINK', url: '/app/pages/index/develop' }

it('opens the link of a notice, or shows its full text if it has no link', async () => {
  await openDesign([
    { componentName: 'Notice', list: [{ title: '春季上新', content: '满三件包邮' }] },
    { componentName: 'Notice', scrollWay: 'marquee', list: [{ title: '领取优惠券', link }] },
  ])
  await tap('春季上新')
  await see('满三件包邮')
  await tap('我知道了')
  await waitUntilGone('满三件包邮')
  await tap('领取优惠券')
  await waitForPage(link.url)
})

it.each([
  [{ showStyle: 'fixed' }, []],
  [{ showStyle: 'singleSlide' }, ['ab', 'cd', 'ef', 'g']],
  [{ showStyle: 'pageSlide', pageCount: 3 }, ['abcdef', 'g']],
  [{ showStyle: 'pageSlide', pageCount: 3, layout: 'vertical' }, []],
  [{ showStyle: 'pageSlide', pageCount: -3 }, []],
  [{ showStyle: 'singleSlide', rowCount: -2 }, ['abcd', 'efg']],
])('lays out navigation entries with the settings %o', async (settings, slides) => {
  await openDesign([
    {
      componentName: 'GraphicNav',
      mode: 'text',
      rowCount: 2,
      list: [...'abcdefg'].map(title => ({ id: title, title })),
      ...settings,
    },
  ])
  await see('g')
  expect(
    [...document.querySelectorAll('.van-swipe-item')].map(slide =>
      slide.textContent!.replace(/\s/g, ''),
    ),
  ).toEqual(slides)
})

it('shows no goods of one tab under another', async () => {
  const list = [
    { title: '数码', goods_category: 6 },
    { title: '食品', goods_category: 7 },
  ]
  await openDesign([{ componentName: 'ManyGoodsList', list }])
  await see('无线降噪头戴耳机')
  refuseOnce('goods_category=7', '系统繁忙')
  await tap('食品')
  await waitUntilGone('无线降噪头戴耳机')
  await tap('重试')
  await see('蜂蜜')
})

it('asks a visitor to sign in before the member block opens a page', async () => {
  await openDesign([{ componentName: 'MemberInfo' }], false)
  await tap('余额')
  await waitForPage('/app/pages/auth/verification')
  // 888.00 + 120.50: the same total as on the balance page.
  await openDesign([{ componentName: 'MemberInfo' }])
  await see('1008.50')
})

it('shows sample content in an empty block only during a design preview', async () => {
  const blocks = [
    { id: 'a', componentName: 'GraphicNav' },
    { id: 'b', componentName: 'Text', text: '标题' },
  ]
  await openDesign(blocks)
  await see('标题')
  await waitUntilGone('示例')
  const { useDiyStore } = await import('@/stores/diy')
  useDiyStore().preview({ global: {}, value: blocks })
  await see('示例8')
})

it('renders a page without a block whose code fails to load, and adds the block on the next return', async () => {
  const code = '@/app/components/diy/active-cube/index.vue'
  vi.doMock(code, () => Promise.reject(new Error('offline')))
  await openDesign([
    { componentName: 'ActiveCube', text: '限时活动' },
    { componentName: 'Text', text: '标题' },
  ])
  await see('标题')
  await waitUntilGone('限时活动')
  vi.doUnmock(code)
  returnToApp()
  await see('限时活动')
})

it.each([
  ['GoodsList', '/shop/goods/components', null],
  ['GoodsCoupon', '/shop/coupon', { data: null }],
])('leaves no empty space for a %s without data', async (componentName, path, data) => {
  const server = fetch
  vi.stubGlobal('fetch', async (url: string, init?: RequestInit) =>
    url.includes(path) ? Response.json({ code: 1, data }) : server(url, init),
  )
  await openDesign([{ componentName }, { componentName: 'Text', text: '标题' }])
  await see('标题')
  await vi.waitFor(() => expect(document.querySelector('[aria-label=加载中]')).toBeNull())
})
