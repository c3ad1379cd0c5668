import type { Page, Request, Response } from 'playwright-core'
import { beforeAll, inject, it } from 'vitest'
import { screenGroups } from '../../sandbox/designs/screens'
import { openPhone, openSignedIn } from './phone'

const tea = { orderCreateData: { sku_data: [{ id: 2, sku_id: 1010, num: 1 }] } }
/** What a page finds in the storage when it is opened the usual way. */
const handOffs = (): Record<string, Record<string, unknown>> => ({
  '/addon/shop/pages/order/payment': tea,
  '/addon/shop/pages/point/payment': tea,
  '/addon/saas_supply_chain/pages/payment/payment': tea,
  '/addon/cps/pages/create_order/create_order': {
    tempSkuList: [{ id: 101, productId: 101, productName: '羽绒服精洗', categoryName: '衣服', discountPrice: 59, count: 1 }],
  },
  '/addon/merchant/pages/zhifudingdan/zhifudingdan': { access_token: JSON.parse(signedIn['app:wapToken']) },
})

/** Each return begins anew: a consent is given for one sign-in, and lines of the cart are ticked for one order. */
const beginAnew = [
  '/app/pages/auth/verification',
  '/addon/little_demon_pusher/pages/code_authorization/index',
  '/addon/shop/pages/goods/shopping',
]

const { origin, host } = new URL(inject('address'))
const addresses = screenGroups.flatMap(({ links }) => links.map(({ url }) => url))

let signedIn: Record<string, string>
/** A new phone costs more than a page does: the few that run side by side are used again. */
const idle: Page[] = []
beforeAll(async () => {
  const phone = await openSignedIn('/')
  signedIn = await phone.evaluate(() => ({ ...localStorage }))
  await phone.context().close()
})
async function takePhone() {
  const phone = idle.pop() ?? (await openPhone())
  await phone.context().grantPermissions(['geolocation'])
  await phone.context().setGeolocation({ longitude: 120.13, latitude: 30.275 })
  return phone
}

/** The last of each group. */
function chooseLast(all: HTMLElement[]) {
  const groups = new Map(all.map(one => [one.closest('[role=radiogroup], [role=tablist], .van-checkbox-group'), one]))
  groups.forEach(one => one.click())
}
/** The member looks at another app. */
function leaveAndReturn() {
  for (const value of [true, false]) {
    Object.defineProperty(document, 'hidden', { value, configurable: true })
    document.dispatchEvent(new Event('visibilitychange'))
  }
}
/** What is chosen on the page once the last of each group is, and what after a return to the app. */
async function chooseAndReturn(phone: Page) {
  const choices = phone.locator(':is([role=radio], [role=tab], [role=checkbox]):not(.van-tabbar *)').locator('visible=true')
  if (!(await choices.count())) return []
  const answers: Promise<unknown>[] = []
  function onRequest(request: Request) {
    if (!['fetch', 'script'].includes(request.resourceType())) return
    const answer = request.response().then(response => response?.finished())
    answers.push(answer.catch(() => {}))
  }
  async function chosen() {
    do {
      await Promise.all(answers.splice(0))
      // By the page's own clock, which a busy machine holds up as well.
      await phone.evaluate(() => new Promise(done => setTimeout(done, 500)))
    } while (answers.length)
    // By name, as places in a list change; clocks run on.
    const parts = (await phone.locator('body').ariaSnapshot()).replace(/\d\d:\d\d:\d\d/g, '')
    return parts.match(/(radio|tab|checkbox) .*\[(checked|selected)\]/g)
  }
  phone.on('request', onRequest)
  await choices.evaluateAll(chooseLast)
  const before = await chosen()
  await phone.evaluate(leaveAndReturn)
  const after = await chosen()
  phone.off('request', onRequest)
  return [before, after]
}

it.concurrent.for(addresses)('opens without a fault, and keeps what is chosen: %s', async (address, { expect }) => {
  const phone = await takePhone()
  const handOff = Object.entries(handOffs()[address.split('?')[0]] ?? {}).map(([key, value]) => [`app:${key}`, JSON.stringify(value)])
  await phone.evaluate(
    stored => {
      localStorage.clear()
      Object.assign(localStorage, stored)
    },
    { ...signedIn, ...Object.fromEntries(handOff) },
  )

  const faults: string[] = []
  const onError = ({ message }: Error) => faults.push(message)
  function onResponse(response: Response) {
    // A picture that the app does not carry is answered with the app's page.
    const isNoPicture = response.request().resourceType() === 'image' && response.headers()['content-type']?.includes('html')
    if (response.url().startsWith(origin) && (response.status() >= 400 || isNoPicture)) faults.push(`nothing at ${response.url()}`)
  }
  phone.on('pageerror', onError).on('response', onResponse)
  await phone.goto(inject('address') + address.replaceAll('{host}', host), { waitUntil: 'networkidle' })
  await phone.locator('[aria-label=加载中]').locator('visible=true').first().waitFor({ state: 'hidden' })
  faults.push(...(await phone.locator('[data-failure]').or(phone.getByText('加载失败')).locator('visible=true').allInnerTexts()))
  const [before, after] = beginAnew.includes(address.split('?')[0]) ? [] : await chooseAndReturn(phone)
  idle.push(phone.off('pageerror', onError).off('response', onResponse))
  expect(faults).toEqual([])
  expect(after).toEqual(before)
})
