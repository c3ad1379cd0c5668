import { beforeEach, expect, it, vi } from 'vitest'
import { pageConfigs } from '../sandbox/app/pages'
import { latestVersion, notices } from '../sandbox/app/site'
import type { FeatureLink } from '@/api/site'
import { sendEarlyRequests } from '@/platform/early'
import {
  waitForPage,
  openApp,
  tapByLabel,
  see,
  waitUntilGone,
  tap,
  sleep,
  delayRequest,
} from './app'

let asked: string[]
/** Lets a test delay or replace server responses, by a part of their URL. */
let answers: Record<string, (reply: Promise<Response>) => Promise<Response>>
beforeEach(() => {
  asked = []
  answers = {}
  const server = fetch
  vi.stubGlobal('fetch', (input: string, init?: RequestInit) => {
    asked.push(`${init?.method ?? 'GET'} ${input}`)
    const answer =
      Object.entries(answers).find(([part]) => input.includes(part))?.[1] ?? (reply => reply)
    return answer(Promise.resolve(server(input, init)))
  })
})
const offline = () => Promise.reject(new TypeError('Failed to fetch'))
const goodsAsked = () =>
  asked.filter(call => call.includes('getpages')).map(call => call.split('?')[1])

it("uses the responses to requests that were sent before the app's code had loaded", async () => {
  history.replaceState(null, '', '/wap/')
  sendEarlyRequests('/wap/', '', '100000')
  const early = [...asked]
  await openApp('/')
  await see('岚山高山云雾绿茶 250g')
  expect(asked.filter(call => early.includes(call))).toEqual(early)
  document.querySelector('.page-scroller')!.dispatchEvent(new Event('scroll'))
  await see('云南小粒咖啡豆')
  expect(goodsAsked()[1]).toContain('page=2')
})

it('starts with the sections of the last visit, and keeps them while the server fails', async () => {
  await openApp('/')
  await see('积分商城')
  answers['/api/'] = async () => new Response('Internal Server Error', { status: 500 })
  await openApp('/')
  await see('积分商城')
  await see('祝您选购愉快')
  await see('加载失败，点击重试')
  answers = {}
  await tap('加载失败，点击重试')
  await see('岚山高山云雾绿茶 250g')
})

it('shows the goods of the latest selection, even if older responses arrive later', async () => {
  await openApp('/')
  await see('食品')
  const release = delayRequest('goods_category=2&')
  await tap('女装')
  await waitUntilGone('岚山高山云雾绿茶 250g')
  await tap('数码')
  await see('智能运动手表')
  release()
  await tap('价格')
  await tap('价格')
  await tap('销量')
  await vi.waitFor(() =>
    expect(goodsAsked().slice(-3)).toEqual([
      'page=1&limit=10&goods_category=6&order=price&sort=desc',
      'page=1&limit=10&goods_category=6&order=price&sort=asc',
      'page=1&limit=10&goods_category=6&order=sale_num&sort=desc',
    ]),
  )
  await waitUntilGone('法式碎花连衣裙')
  const { startPullDownRefresh } = await import('@/platform/pages')
  await startPullDownRefresh()
  expect(goodsAsked().at(-1)).toBe('page=1&limit=10&goods_category=6&order=&sort=')
})

it('returns the focus to the layer or page below when automatically opened dialogs close, in any order', async () => {
  localStorage.removeItem('app:announcementId')
  await openApp('/')
  await see('查看更多')
  const { showModal } = await import('@/platform/messages')
  const seeFocus = (part: string) =>
    vi.waitFor(() => expect(document.activeElement!.matches(part)).toBe(true))
  showModal({ content: '登录已过期' })
  await seeFocus('[aria-label=登录已过期]')
  await tap('确定')
  await seeFocus('.announcement')
  showModal({ content: '登录已过期' })
  await seeFocus('[aria-label=登录已过期]')
  await tapByLabel('关闭')
  await tap('确定')
  await seeFocus('[data-page]')
  // On an iPhone, a tapped button does not get the focus, but it must get it when the dialog
  // closes.
  await tap('女装')
  showModal({ content: '登录已过期' })
  await seeFocus('[aria-label=登录已过期]')
  await tap('确定')
  await vi.waitFor(() => expect(document.activeElement!.textContent!.trim()).toBe('女装'))
})

it.each([
  { mode: 1, closed: '', pops: true },
  { mode: 1, closed: 11, pops: false },
  { mode: 2, closed: 11, pops: true },
  { mode: 0, closed: '', pops: false },
])(
  'shows the announcement as a popup only if needed: mode $mode, last closed "$closed", popup $pops',
  async ({ mode, closed, pops }) => {
    notices.list[0].is_modal = mode
    localStorage.setItem('app:announcementId', JSON.stringify(closed))
    answers.new_version = offline
    await openApp('/')
    await see('祝您选购愉快')
    if (!pops) {
      await sleep(200)
      return expect(document.querySelector('.announcement')).toBeNull()
    }
    await see('查看更多')
    await tap(document.querySelector('.van-popup__close-icon')!)
    expect(localStorage.getItem('app:announcementId')).toBe('11')
  },
)

it('never blocks the web shop with an app update, as a browser has nothing to install', async () => {
  latestVersion.version = {
    version_name: '9.9.9',
    version_desc: '更快更稳',
    is_forced_upgrade: 1,
    upgrade_type: 'app',
    package_path: '',
  }
  await openApp('/')
  await see('查看更多')
  await waitUntilGone('更快更稳')
})

it('sorts the feature links, and opens them', async () => {
  const feature = (id: number, name: string, more: Partial<FeatureLink>) => ({
    id,
    name,
    icon: '',
    tag_text: '',
    link_type: 2,
    link_path: '',
    is_open: 1,
    not_open_tips: '',
    ...more,
  })
  const list = [
    feature(9, '第二', { sort: 3, link_type: 3, link_path: 'javascript:alert(1)' }),
    feature(4, '第四', { sort: 0, link_type: 5 }),
    feature(7, '第一', { sort: 1, is_open: 0, link_type: 1, not_open_tips: '敬请期待' }),
    feature(2, '第三', {
      tag_text: '兑好礼品',
      link_type: 1,
      link_path: '/addon/shop/pages/affiche/list',
    }),
    feature(1, '不见', { is_show: 0 }),
  ]
  pageConfigs[1] = { shop_popular_features_app: list }
  const opened = vi.spyOn(window, 'open').mockReturnValue(window)
  await openApp('/')
  const features = (await see('第一')).closest('section')!
  expect(features.textContent).toMatch(/第\s*第一\s*第\s*第二\s*第\s*兑好\s*第三\s*第\s*第四/)
  await tap('第一')
  await see('敬请期待')
  await tap('第四')
  await see('链接类型错误')
  await tap('第二')
  expect(opened).not.toHaveBeenCalled()
  await tap('第三')
  await waitForPage('/addon/shop/pages/affiche/list')
})

it('opens goods and records the visit; the page opens even if that fails', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  answers['goods/browse'] = offline
  await openApp('/')
  await tap('岚山高山云雾绿茶 250g')
  await waitForPage('/addon/saas_supply_chain/pages/goods/detail?goods_id=101')
  expect(
    asked.filter(call => call.startsWith('POST') && call.includes('shop/goods/browse')),
  ).toHaveLength(1)
})
