import { expect, it } from 'vitest'
import { files } from './page-files'
import { pageTable } from './pages'
import { findRoute, resolveTitle, routeTable, runtimeConfig } from './routes'
import { titleTable } from './titles'

it('lists every page once, main pages first, then package by package', () => {
  const { pages } = runtimeConfig
  expect(pages.filter((page, at) => pages.indexOf(page) !== at)).toEqual([])
  expect(pages.indexOf(pageTable.subPackages[0].pages[0].route)).toBe(pageTable.pages.length)
})

it('has a file for every page but the home tab, which is part of the entry script', () => {
  expect(routeTable.map(({ path }) => path).filter(path => !files[`/src${path}.vue`])).toEqual([
    '/addon/shop/pages/goods/cart',
  ])
})

it.each([
  [
    'addon/shop/pages/goods/cart',
    {
      isQuit: true,
      isEntry: true,
      isTabBar: true,
      tabBarIndex: 0,
      bounce: 'none',
      scrollIndicator: 'none',
      navigationBar: {
        type: 'default',
        style: 'custom',
        backgroundColor: 'transparent',
        titleText: '%shop.pages.goods.cart%',
      },
    },
  ],
  [
    'addon/sow_community/pages/index',
    {
      isQuit: true,
      isTabBar: true,
      tabBarIndex: 3,
      bounce: 'none',
      navigationBar: { type: 'default', style: 'custom', titleText: '发现' },
    },
  ],
  [
    'app/pages/member/address',
    { navigationBar: { type: 'default', titleText: '%pages.member.address%' } },
  ],
  [
    'addon/cjszr/pages/clone/video',
    {
      backgroundColor: '#0C0C0F',
      navigationBar: {
        type: 'default',
        backgroundColor: '#0C0C0F',
        titleColor: '#ffffff',
        titleText: '%cjszr.pages.home.index%',
      },
    },
  ],
  [
    'addon/live/pages/order/index',
    {
      enablePullDownRefresh: true,
      navigationBar: { type: 'default', style: 'custom' },
    },
  ],
  [
    'addon/cps/pages/cps/index',
    {
      navigationBar: {
        type: 'default',
        titleText: '',
        buttons: [{ text: '×', color: '#333', fontSize: '28px' }],
      },
    },
  ],
  [
    'addon/sow_community/pages/video/infoVideo',
    {
      isNative: true,
      background: '#000000',
      backgroundColor: '#000000',
      scrollIndicator: 'none',
      animationType: 'none',
      animationDuration: '100',
      safearea: { bottom: { offset: 'none' } },
      navigationBar: { type: 'default', style: 'custom' },
    },
  ],
])('builds the route of %s from the page table', (route, meta) => {
  expect(findRoute(route)?.meta).toStrictEqual({ route, isNative: false, ...meta })
  expect(findRoute(`/${route}`)).toBe(findRoute(route))
})

it('has a text for every title', () => {
  const titles = routeTable.flatMap(({ meta }) => meta.navigationBar.titleText || [])
  const known = (title: string) =>
    title.slice(1, -1) in titleTable['zh-Hans'] || /^[^%]*\p{Script=Han}/u.test(title)
  expect(titles.filter(title => !known(title))).toEqual([])
})

it.each([
  ['%pages.auth.login%', 'en', 'Login'],
  ['%pages.index.close%', 'en', '站点已关闭'],
  ['%pages.member.index%', 'zh-Hans', ''],
  ['%pages.auth.login%', 'zh-CN', '登录'],
  ['%pages.auth.login%', 'fr', '登录'],
  ['%no.such.key%', 'en', ''],
  ['发现', 'en', '发现'],
  [undefined, 'en', ''],
])('shows the title %s in %s as "%s"', (title, language, text) => {
  expect(resolveTitle(title, language)).toBe(text)
})
