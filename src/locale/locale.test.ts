import { beforeAll, expect, it } from 'vitest'
import { languageLoader, messageStore, setRouteSource, translate } from '.'
import { localeModules } from './modules'

beforeAll(async () => {
  await languageLoader.loadAllLocaleMessages('app', 'en')
  await languageLoader.loadAllLocaleMessages('addon', 'en')
})

it.each([
  ['/app/pages/member/personal', 'app', 'pages.member.personal', 'pages.member.personal'],
  ['/addon/shop/pages/goods/cart', 'shop', 'pages.goods.cart', 'shop.pages.goods.cart'],
  ['/', undefined, 'pages.index.index', 'pages.index.index'],
  [undefined, 'app', 'pages.index.index', 'pages.index.index'],
])('finds the texts of %s', (path, route, file, fileKey) => {
  expect(languageLoader.getFileKey(path)).toEqual({ route, file, fileKey })
})

it.each([
  ['zh-Hans', 'app/pages/auth/login', 'mobileLogin', '手机号登录'],
  ['zh-Hans', 'app/pages/auth/login', 'mobilePlaceholder', '请输入手机号码'],
  ['zh-Hans', 'app/pages/friendspay/money', 'pay', '付款'],
  ['zh-Hans', 'addon/shop/pages/goods/list', 'rankingRules', 'rankingRules'],
  ['zh-Hans', '', 'pay.payTitle', '确认付款'],
  ['zh-Hans', '', 'shop.orderNo', '订单号'],
  ['en', 'app/pages/member/personal', 'nickname', 'Nickname'],
  ['en', 'app/pages/auth/login', 'mobileLogin', '手机号登录'],
  ['fr', 'addon/sow_community/pages/index', 'follow', '关注'],
])('in %s on page "%s", %s reads %s', async (language, route, key, text) => {
  await languageLoader.loadAllLocaleMessages('addon', language)
  setRouteSource(() => [route])
  expect(messageStore.language).toBe(language)
  expect(translate(key)).toBe(text)
})

it('has a page for every locale file', () => {
  const unread = Object.keys(localeModules).filter(file => {
    const [, area, language, name] =
      file.match(/^\/src\/(?:app|addon\/(\w+))\/locale\/([\w-]+)\/(.+)\.json$/) ?? []
    return !languageLoader.loadLocale.includes(`${area ? `${area}.` : ''}${name}.${language}`)
  })
  expect(unread).toEqual([])
})
