import { expect, it } from 'vitest'
import { files } from './page-files'
import { pageTable } from './pages'
import { findRoute, resolveTitle, routeTable, runtimeConfig } from './routes'
import { titleTable } from './titles'

it('lists every page once, main pages first, then package by package', () => {
  const { pages } = runtimeConfig
  const duplicates = pages.filter((page, index) => pages.indexOf(page) !== index)
  expect(duplicates).toEqual([])
  const packagePages = pageTable.subPackages.flatMap(({ pages }) => pages)
  const tablePages = [...pageTable.pages, ...packagePages].map(({ route }) => route)
  expect(pages).toEqual(tablePages)
})

it('has a file for every page but the home tab, which is part of the entry script', () => {
  const paths = routeTable.map(({ path }) => path)
  const pathsWithoutFile = paths.filter(path => !files[`/src${path}.vue`])
  const homeTab = '/addon/shop/pages/goods/cart'
  expect(pathsWithoutFile).toEqual([homeTab])
})

it('lists every file of a page in the page table', () => {
  const pageFiles = routeTable.map(({ path }) => `/src${path}.vue`)
  const unlistedFiles = Object.keys(files).filter(file => !pageFiles.includes(file))
  expect(unlistedFiles).toEqual([])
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
])('builds the settings of a page from its line in the page table: %s', (route, settings) => {
  const defaults = { isNative: false }
  expect(findRoute(route)?.meta).toStrictEqual({ route, ...defaults, ...settings })
})

it('finds every route with or without a slash at its start', () => {
  for (const route of routeTable) {
    expect(findRoute(route.path)).toBe(route)
    expect(findRoute(route.path.slice(1))).toBe(route)
  }
})

it('has a Chinese text for every title: in the title table, or in the page table itself', () => {
  const titles = routeTable.flatMap(({ meta }) => meta.navigationBar.titleText || [])
  const isInTitleTable = (title: string) => title.slice(1, -1) in titleTable['zh-Hans']
  const isChineseText = (title: string) => /^[^%]*\p{Script=Han}/u.test(title)
  const titlesWithoutText = titles.filter(title => !isInTitleTable(title) && !isChineseText(title))
  expect(titlesWithoutText).toEqual([])
})

it.each([
  { rule: 'the text in the language', title: '%pages.auth.login%', language: 'en', text: 'Login' },
  {
    rule: 'the Chinese text if the language lacks it',
    title: '%pages.index.close%',
    language: 'en',
    text: '站点已关闭',
  },
  {
    rule: 'an empty text if the table contains one',
    title: '%pages.member.index%',
    language: 'zh-Hans',
    text: '',
  },
  {
    rule: 'the same text for all Chinese regions',
    title: '%pages.auth.login%',
    language: 'zh-CN',
    text: '登录',
  },
  {
    rule: 'the Chinese text in an unknown language',
    title: '%pages.auth.login%',
    language: 'fr',
    text: '登录',
  },
  { rule: 'nothing for an unknown key', title: '%no.such.key%', language: 'en', text: '' },
  { rule: 'a title without a key unchanged', title: '发现', language: 'en', text: '发现' },
  { rule: 'nothing without a title', title: undefined, language: 'en', text: '' },
])('resolves a page title to $rule', ({ title, language, text }) => {
  expect(resolveTitle(title, language)).toBe(text)
})
