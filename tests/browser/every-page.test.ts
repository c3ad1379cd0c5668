import type { Page, Request, Response } from 'playwright-core'
import { beforeAll, it } from 'vitest'
import { screenGroups } from '../../sandbox/designs/screens'
import { addresses as addressBook } from '../../sandbox/state/addresses'
import { appUrl as home, openPhone, openSignedIn } from './phone'

const tea = { orderCreateData: { sku_data: [{ id: 2, sku_id: 1010, num: 1 }] } }
// The address book stores addresses as JSON text.
const [sender, receiver] = addressBook.list.map(one => JSON.stringify(one))
/** Data that each page finds in the storage when it is opened the usual way. */
const handOffs = (): Record<string, Record<string, unknown>> => ({
  '/addon/shop/pages/order/payment': tea,
  '/addon/shop/pages/point/payment': tea,
  '/addon/saas_supply_chain/pages/payment/payment': tea,
  '/addon/cps/pages/create_order/create_order': {
    tempSkuList: [
      {
        id: 101,
        productId: 101,
        productName: '羽绒服精洗',
        categoryName: '衣服',
        discountPrice: 59,
        count: 1,
      },
    ],
  },
  '/addon/merchant/pages/zhifudingdan/zhifudingdan': {
    access_token: JSON.parse(signedIn['app:wapToken']),
  },
  '/addon/teethClean/pages/createOrder/index': {
    teethCleanInfo: JSON.stringify({ id: 1, name: '林小满', phone: '13900002222' }),
  },
  '/addon/shop/pages/nearby/index': {
    nearby_location_params: { name: '武林广场', location: '120.16,30.27', timestamp: Date.now() },
  },
  '/addon/express_delivery/pages/place_order/index': {
    addressInfo1: sender,
    addressInfo2: receiver,
  },
  '/addon/cake/pages/place_order/index': { addressInfo1: sender },
  '/addon/housewifery/pages/create_order/index': { addressInfo1: sender },
})

/**
 * Pages that reset after each return: consent is valid for one sign-in, and cart lines are selected
 * for one order.
 */
const beginAnew = [
  '/app/pages/auth/verification',
  '/addon/little_demon_pusher/pages/code_authorization/index',
  '/addon/shop/pages/goods/shopping',
]

const { origin, host } = new URL(home)
const addresses = screenGroups.flatMap(({ links }) => links.map(({ url }) => url))

let signedIn: Record<string, string>
/** Phones that can be reused, because creating a phone takes longer than opening a page. */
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

/** Clicks the last option of each group. */
function chooseLast(all: HTMLElement[]) {
  const groups = new Map(
    all.map(one => [one.closest('[role=radiogroup], [role=tablist], .van-checkbox-group'), one]),
  )
  groups.forEach(one => one.click())
}
/** Simulates a switch to another app and back. */
function leaveAndReturn() {
  for (const value of [true, false]) {
    Object.defineProperty(document, 'hidden', { value, configurable: true })
    document.dispatchEvent(new Event('visibilitychange'))
  }
}
/**
 * Selects the last option of each group, and returns the lines that are missing after a return to
 * the app.
 */
async function chooseAndReturn(phone: Page) {
  const choices = phone
    .locator(':is([role=radio], [role=tab], [role=checkbox]):not(.van-tabbar *)')
    .locator('visible=true')
  const answers: Promise<unknown>[] = []
  function onRequest(request: Request) {
    if (!['fetch', 'script'].includes(request.resourceType())) return
    const answer = request.response().then(response => response?.finished())
    answers.push(answer.catch(() => {}))
  }
  async function shown() {
    do {
      await Promise.all(answers.splice(0))
      // Use the page's own timer, which a busy machine delays as well.
      await phone.evaluate(() => new Promise(done => setTimeout(done, 500)))
    } while (answers.length)
    // Ignore messages, which disappear, and loading indicators.
    const lines = (await phone.locator('body').ariaSnapshot())
      .split('\n')
      .filter(line => !/^ *- alert|加载中/.test(line))
    // Ignore the order of lines, focus and disabled states, and running clocks.
    return new Set(
      lines.map(line =>
        line.trim().replace(/ \[(active|disabled)\]|(\d+ ?[:天时分秒] ?)+\d*/g, ''),
      ),
    )
  }
  phone.on('request', onRequest)
  await choices.evaluateAll(chooseLast)
  const gone = await shown()
  await phone.evaluate(leaveAndReturn)
  // A missing line may belong to a carousel or a moving notice, which shows the line again after a
  // while.
  for (let looks = 0; gone.size && looks < 30; looks++)
    for (const line of await shown()) gone.delete(line)
  phone.off('request', onRequest)
  return [...gone]
}

it.concurrent.for(addresses)(
  'opens without errors, and shows the same content after a return to the app: %s',
  async (address, { expect }) => {
    const phone = await takePhone()
    const handOff = Object.entries(handOffs()[address.split('?')[0]] ?? {}).map(([key, value]) => [
      `app:${key}`,
      JSON.stringify(value),
    ])
    await phone.evaluate(
      ([signedIn, handOff]) => {
        for (const storage of [localStorage, sessionStorage]) storage.clear()
        Object.assign(localStorage, signedIn, handOff)
        Object.assign(sessionStorage, handOff)
      },
      [signedIn, Object.fromEntries(handOff)],
    )

    const faults: string[] = []
    const onError = ({ message }: Error) => faults.push(message)
    function onResponse(response: Response) {
      // For a missing picture of the app, the server returns the app's HTML page.
      const isNoPicture =
        response.request().resourceType() === 'image' &&
        response.headers()['content-type']?.includes('html')
      if (response.url().startsWith(origin) && (response.status() >= 400 || isNoPicture))
        faults.push(`nothing at ${response.url()}`)
    }
    phone.on('pageerror', onError).on('response', onResponse)
    await phone.goto(home + address.replaceAll('{host}', host), { waitUntil: 'networkidle' })
    await phone
      .locator('[aria-label=加载中]')
      .locator('visible=true')
      .first()
      .waitFor({ state: 'hidden' })
    faults.push(
      ...(await phone
        .locator('[data-failure]')
        .or(phone.getByText('加载失败'))
        .locator('visible=true')
        .allInnerTexts()),
    )
    const gone = beginAnew.includes(address.split('?')[0]) ? [] : await chooseAndReturn(phone)
    idle.push(phone.off('pageerror', onError).off('response', onResponse))
    expect(faults).toEqual([])
    expect(gone).toEqual([])
  },
)
