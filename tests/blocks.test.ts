import { expect, it, vi } from 'vitest'
import { designs } from '../sandbox/designs'
import {
  answerRequests,
  waitForPage,
  openApp,
  refuseOnce,
  see,
  waitUntilGone,
  tap,
  returnToApp,
  demoMember,
} from './app'

/** Opens a custom page with these blocks. */
async function openPageWith(blocks: object[], { signedIn = true } = {}) {
  designs.sample = {
    value: JSON.stringify({
      global: {},
      value: blocks.map((block, id) => ({ id: `${id}`, ...block })),
    }),
  }
  localStorage.clear()
  await openApp('/app/pages/index/diy?name=sample', { signedIn })
}
const textBlock = { componentName: 'Text', text: '标题' }

it('opens the link of a notice, or shows its full text if it has no link', async () => {
  const link = { name: 'DIY_LINK', url: '/app/pages/index/develop' }
  await openPageWith([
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

// `rowCount` is the number of entries in a row, and `pageCount` the number of rows on a slide.
it.each([
  { rule: 'not on slides by default', settings: { showStyle: 'fixed' }, slides: [] },
  {
    rule: 'on slides with one row',
    settings: { showStyle: 'singleSlide' },
    slides: ['ab', 'cd', 'ef', 'g'],
  },
  {
    rule: 'on slides with three rows',
    settings: { showStyle: 'pageSlide', pageCount: 3 },
    slides: ['abcdef', 'g'],
  },
  {
    rule: 'not on slides in a vertical layout',
    settings: { showStyle: 'pageSlide', pageCount: 3, layout: 'vertical' },
    slides: [],
  },
  {
    rule: 'not on slides if their number of rows is invalid',
    settings: { showStyle: 'pageSlide', pageCount: -3 },
    slides: [],
  },
  {
    rule: 'in rows of four if the number per row is invalid',
    settings: { showStyle: 'singleSlide', rowCount: -2 },
    slides: ['abcd', 'efg'],
  },
])('shows the entries of a navigation block: $rule', async ({ settings, slides }) => {
  const list = [...'abcdefg'].map(title => ({ id: title, title }))
  const twoInARow = { rowCount: 2 }
  await openPageWith([
    { componentName: 'GraphicNav', mode: 'text', list, ...twoInARow, ...settings },
  ])
  await see('g')
  const shownSlides = [...document.querySelectorAll('.van-swipe-item')].map(slide =>
    slide.textContent!.replace(/\s/g, ''),
  )
  expect(shownSlides).toEqual(slides)
})

it('keeps the background of a block if the direction of its gradient is empty', async () => {
  const colours = { componentStartBgColor: '#ff7a45', componentEndBgColor: '#d92b0d' }
  await openPageWith([{ ...textBlock, ...colours, componentGradientAngle: '' }])
  const block = (await see('标题')).closest<HTMLElement>('[style*=background]')!
  expect(block.style.background).toContain('to bottom')
})

it('shows an advertising picture in its own height if the height in the settings is 0', async () => {
  const list = [{ title: '春季上新' }]
  await openPageWith([{ componentName: 'ImageAds', imageHeight: 0, list }, textBlock])
  await see('标题')
  const picture = document.querySelector<HTMLElement>('[aria-label=春季上新]')!
  expect(picture.style.height).toBe('')
})

it('removes the goods of the previous tab, even if those of the selected tab fail to load at first', async () => {
  const list = [
    { title: '数码', goods_category: 6 },
    { title: '食品', goods_category: 7 },
  ]
  await openPageWith([{ componentName: 'ManyGoodsList', list }])
  await see('无线降噪头戴耳机')
  refuseOnce('goods_category=7', '系统繁忙')
  await tap('食品')
  await waitUntilGone('无线降噪头戴耳机')
  await tap('重试')
  await see('蜂蜜')
})

it('asks a visitor to sign in before the member block opens a page', async () => {
  await openPageWith([{ componentName: 'MemberInfo' }], { signedIn: false })
  await tap('余额')
  await waitForPage('/app/pages/auth/verification')
})

it('shows the total of both balances in the member block, like the balance page', async () => {
  Object.assign(demoMember(), { balance: '888.00', money: '120.50' })
  await openPageWith([{ componentName: 'MemberInfo' }])
  await see('1008.50')
})

it('shows a placeholder in the member block for a member without a name', async () => {
  demoMember().nickname = ''
  await openPageWith([{ componentName: 'MemberInfo' }])
  await see('138****8000')
  await see('--')
})

it('shows sample content in an empty block only during a design preview', async () => {
  const emptyBlock = { componentName: 'GraphicNav' }
  await openPageWith([emptyBlock, textBlock])
  await see('标题')
  await waitUntilGone('示例')

  const { useDiyStore } = await import('@/stores/diy')
  useDiyStore().preview({
    global: {},
    value: [
      { id: 'a', ...emptyBlock },
      { id: 'b', ...textBlock },
    ],
  })
  await see('示例1')
})

it('renders the other blocks if the code of one fails to load, and adds this block when the member returns to the app', async () => {
  const blockCode = '@/app/components/diy/active-cube/index.vue'
  vi.doMock(blockCode, () => Promise.reject(new Error('offline')))
  await openPageWith([{ componentName: 'ActiveCube', text: '限时活动' }, textBlock])
  await see('标题')
  await waitUntilGone('限时活动')
  vi.doUnmock(blockCode)
  returnToApp()
  await see('限时活动')
})

it.each([
  { block: 'GoodsList', path: '/shop/goods/components', emptyReply: null },
  { block: 'GoodsCoupon', path: '/shop/coupon', emptyReply: { data: null } },
])('removes the skeleton of a $block without data', async ({ block, path, emptyReply }) => {
  answerRequests(path, async () => Response.json({ code: 1, data: emptyReply }))
  await openPageWith([{ componentName: block }, textBlock])
  await see('标题')
  await vi.waitFor(() => expect(document.querySelector('[aria-label=加载中]')).toBeNull())
})
