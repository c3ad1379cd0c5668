import { beforeAll, expect, it } from 'vitest'
import { languageLoader, messageStore, setRouteSource, translate } from '.'
import { localeModules } from './modules'

beforeAll(async () => {
  await languageLoader.loadAllLocaleMessages('app', 'en')
  await languageLoader.loadAllLocaleMessages('addon', 'en')
})

it.each([
  {
    page: 'a main page',
    path: '/app/pages/member/personal',
    expected: {
      route: 'app',
      file: 'pages.member.personal',
      fileKey: 'pages.member.personal',
    },
  },
  {
    page: 'a page of another area',
    path: '/addon/shop/pages/goods/cart',
    expected: { route: 'shop', file: 'pages.goods.cart', fileKey: 'shop.pages.goods.cart' },
  },
  {
    page: 'the root',
    path: '/',
    expected: { route: undefined, file: 'pages.index.index', fileKey: 'pages.index.index' },
  },
  {
    page: 'a missing path',
    path: undefined,
    expected: { route: 'app', file: 'pages.index.index', fileKey: 'pages.index.index' },
  },
])('finds the area and the file with the texts of a page: $page', ({ path, expected }) => {
  expect(languageLoader.getFileKey(path)).toEqual(expected)
})

const signInPage = 'app/pages/auth/login'
it.each([
  {
    rule: 'finds a text of the page',
    language: 'zh-Hans',
    page: signInPage,
    key: 'mobileLogin',
    text: '手机号登录',
  },
  {
    rule: 'finds another text of the same page',
    language: 'zh-Hans',
    page: signInPage,
    key: 'mobilePlaceholder',
    text: '请输入手机号码',
  },
  {
    rule: 'finds a text of the page whose key is also a common group',
    language: 'zh-Hans',
    page: 'app/pages/friendspay/money',
    key: 'pay',
    text: '付款',
  },
  {
    rule: 'returns the key if there is no text',
    language: 'zh-Hans',
    page: 'addon/shop/pages/goods/list',
    key: 'rankingRules',
    text: 'rankingRules',
  },
  {
    rule: 'finds a common text of a group',
    language: 'zh-Hans',
    page: '',
    key: 'pay.payTitle',
    text: '确认付款',
  },
  {
    rule: 'finds a common text of an area',
    language: 'zh-Hans',
    page: '',
    key: 'shop.orderNo',
    text: '订单号',
  },
  {
    rule: 'finds a text in another language',
    language: 'en',
    page: 'app/pages/member/personal',
    key: 'nickname',
    text: 'Nickname',
  },
  {
    rule: 'returns the Chinese text if the language lacks it',
    language: 'en',
    page: signInPage,
    key: 'mobileLogin',
    text: '手机号登录',
  },
  {
    rule: 'returns the Chinese text in an unknown language',
    language: 'fr',
    page: 'addon/sow_community/pages/index',
    key: 'follow',
    text: '关注',
  },
])('translates a key: $rule', async ({ language, page, key, text }) => {
  await languageLoader.loadAllLocaleMessages('addon', language)
  setRouteSource(() => [page])
  expect(messageStore.language).toBe(language)
  expect(translate(key)).toBe(text)
})

it('has a page for every locale file', () => {
  /** Converts the path of a locale file to the key that `loadLocale` contains for its page. */
  const toLoaderKey = (file: string) => {
    const [, area, language, name] =
      file.match(/^\/src\/(?:app|addon\/(\w+))\/locale\/([\w-]+)\/(.+)\.json$/) ?? []
    return `${area ? `${area}.` : ''}${name}.${language}`
  }
  const filesWithoutPage = Object.keys(localeModules).filter(
    file => !languageLoader.loadLocale.includes(toLoaderKey(file)),
  )
  expect(filesWithoutPage).toEqual([])
})
