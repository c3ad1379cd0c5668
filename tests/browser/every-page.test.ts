import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import type { Page, Request, Response } from 'playwright-core'
import { beforeAll, expect, it } from 'vitest'
import sandbox from '../../sandbox'
import { screenGroups } from '../../sandbox/designs/screens'
import { addresses } from '../../sandbox/state/addresses'
import { createReplyCheck } from '../../scripts/contract/check'
import type { Contract } from '../../scripts/contract/contract'
import { appUrl, closeStartPopup, keepPhones, openPhone, openSignedIn } from './phone'

const goodsToOrder = { orderCreateData: { sku_data: [{ id: 2, sku_id: 1010, num: 1 }] } }
// The address book stores addresses as JSON text.
const [sender, receiver] = addresses.list.map(address => JSON.stringify(address))
/** Stored data that pages expect from the page before them, by the path of the page. */
const getHandOffs = (): Record<string, Record<string, unknown>> => ({
  '/addon/shop/pages/order/payment': goodsToOrder,
  '/addon/shop/pages/point/payment': goodsToOrder,
  '/addon/saas_supply_chain/pages/payment/payment': goodsToOrder,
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
 * Pages that clear the member's input on purpose when the app returns to the foreground: the member
 * must give consent for each sign-in, and select the cart lines for each order.
 */
const pagesThatReset = [
  '/app/pages/auth/verification',
  '/addon/little_demon_pusher/pages/code_authorization/index',
  '/addon/shop/pages/goods/shopping',
]

const { origin, host } = new URL(appUrl)
const pageUrls = screenGroups.flatMap(({ links }) => links.map(({ url }) => url))

/** The API contract, which a separate process derives from the code while the pages open. */
const contract = promisify(execFile)(process.execPath, ['scripts/contract/print.mjs'], {
  maxBuffer: Infinity,
}).then(({ stdout }): Contract => JSON.parse(stdout))
/** All replies of the sandbox to the pages, with the method and the path of the request. */
const replies: Promise<[method: string, path: string, reply: unknown]>[] = []
function recordReply(response: Response) {
  const { href, pathname } = new URL(response.url())
  if (!href.startsWith(`${origin}/api/`)) return
  const method = response.request().method()
  const json = response.json().catch(() => undefined)
  replies.push(json.then(reply => [method, pathname, reply]))
}

/**
 * Local storage of a signed-in member who has closed the announcement. An open announcement would
 * hide the home tab from screen readers.
 */
let signedIn: Record<string, string>
beforeAll(async () => {
  const phone = await openSignedIn('/')
  await closeStartPopup(phone)
  await phone.waitForFunction(() => localStorage.getItem('app:announcementId'))
  signedIn = await phone.evaluate(() => ({ ...localStorage }))
  await phone.context().close()
})

keepPhones()
/** Phones to reuse, because creating a phone takes longer than opening a page. */
const idlePhones: Page[] = []
/** Returns a phone whose storage contains only the signed-in member and the data for this page. */
async function preparePhone(path: string) {
  const phone = idlePhones.pop() ?? (await openPhone()).on('response', recordReply)
  await phone.context().grantPermissions(['geolocation'])
  await phone.context().setGeolocation({ longitude: 120.13, latitude: 30.275 })
  const handOff = Object.fromEntries(
    Object.entries(getHandOffs()[path] ?? {}).map(([key, value]) => [
      `app:${key}`,
      JSON.stringify(value),
    ]),
  )
  await phone.evaluate(
    ([signedIn, handOff]) => {
      localStorage.clear()
      sessionStorage.clear()
      Object.assign(localStorage, signedIn, handOff)
      Object.assign(sessionStorage, handOff)
    },
    [signedIn, handOff],
  )
  return phone
}

/** Records JavaScript errors and missing files. Call `stop` before the phone is used again. */
function recordBrowserErrors(phone: Page) {
  const browserErrors: string[] = []
  const onError = ({ message }: Error) => browserErrors.push(message)
  function onResponse(response: Response) {
    if (!response.url().startsWith(origin)) return
    // For a missing picture of the app, the server returns the app's HTML page.
    const isMissingPicture =
      response.request().resourceType() === 'image' &&
      response.headers()['content-type']?.includes('html')
    if (response.status() >= 400 || isMissingPicture)
      browserErrors.push(`nothing at ${response.url()}`)
  }
  phone.on('pageerror', onError).on('response', onResponse)
  const stop = () => phone.off('pageerror', onError).off('response', onResponse)
  return { browserErrors, stop }
}

/** Waits until the page has loaded, and returns its visible error messages. */
async function readFailureMessages(phone: Page) {
  const loadingIndicator = phone.locator('[aria-label=加载中]').locator('visible=true').first()
  await loadingIndicator.waitFor({ state: 'hidden' })
  const failures = phone.locator('[data-failure]').or(phone.getByText('加载失败'))
  return failures.locator('visible=true').allInnerTexts()
}

/**
 * Records the page's requests for data and code. `waitForResponses` waits until all of them have
 * ended, and those that follow from their responses.
 */
function watchRequests(phone: Page) {
  const pendingResponses: Promise<unknown>[] = []
  function onRequest(request: Request) {
    if (!['fetch', 'script'].includes(request.resourceType())) return
    const finished = request.response().then(response => response?.finished())
    pendingResponses.push(finished.catch(() => {}))
  }
  phone.on('request', onRequest)
  async function waitForResponses() {
    do {
      await Promise.all(pendingResponses.splice(0))
      // Give the page time to send further requests. Use the page's own timer, because a busy
      // machine delays it as much as the requests.
      await phone.evaluate(() => new Promise(resolve => setTimeout(resolve, 500)))
    } while (pendingResponses.length)
  }
  return { waitForResponses, stop: () => phone.off('request', onRequest) }
}

/** Returns the lines that a screen reader would read, without texts that change automatically. */
async function readLines(phone: Page) {
  const lines = (await phone.locator('body').ariaSnapshot()).split('\n')
  const isMessage = (line: string) => /^ *- alert/.test(line)
  const isLoadingIndicator = (line: string) => line.includes('加载中')
  const focusOrDisabledState = / \[(active|disabled)\]/g
  const runningClock = /(\d+ ?[:天时分秒] ?)+\d*/g
  return lines
    .filter(line => !isMessage(line) && !isLoadingIndicator(line))
    .map(line => line.trim().replace(focusOrDisabledState, '').replace(runningClock, ''))
}

/** Clicks the last option of each group. */
function selectLastOptions(options: HTMLElement[]) {
  const groupSelector = '[role=radiogroup], [role=tablist], .van-checkbox-group'
  const lastOptions = new Map(options.map(option => [option.closest(groupSelector), option]))
  lastOptions.forEach(option => option.click())
}
/** Simulates that the member switches to another app and back. */
function leaveAndReturn() {
  for (const isHidden of [true, false]) {
    Object.defineProperty(document, 'hidden', { value: isHidden, configurable: true })
    document.dispatchEvent(new Event('visibilitychange'))
  }
}
/**
 * Selects the last option of each group, then leaves the app and comes back. Returns the lines of
 * text that have disappeared from the page.
 */
async function findLinesLostByReturn(phone: Page) {
  const options = phone
    .locator(':is([role=radio], [role=tab], [role=checkbox]):not(.van-tabbar *)')
    .locator('visible=true')
  const requests = watchRequests(phone)
  await options.evaluateAll(selectLastOptions)
  await requests.waitForResponses()
  const missingLines = new Set(await readLines(phone))

  await phone.evaluate(leaveAndReturn)
  // Try again for a while: a carousel or a moving notice may show the missing line later.
  for (let attempt = 0; missingLines.size && attempt < 30; attempt++) {
    await requests.waitForResponses()
    for (const line of await readLines(phone)) missingLines.delete(line)
  }
  requests.stop()
  return [...missingLines]
}

it.concurrent.for(pageUrls)(
  'opens the page without errors and with one title, and keeps its content after a return to the app: %s',
  async (url, { expect }) => {
    const [path] = url.split('?')
    const phone = await preparePhone(path)
    const { browserErrors, stop } = recordBrowserErrors(phone)
    try {
      await phone.goto(appUrl + url.replaceAll('{host}', host), { waitUntil: 'networkidle' })
      const failureMessages = await readFailureMessages(phone)
      const lostLines = pagesThatReset.includes(path) ? [] : await findLinesLostByReturn(phone)
      const titles = await phone.locator('h1:visible').allInnerTexts()
      expect(browserErrors).toEqual([])
      expect(failureMessages).toEqual([])
      expect(lostLines).toEqual([])
      expect(titles).toHaveLength(1)
    } finally {
      // Reuse the phone even after a failure: another open phone would slow down the others.
      stop()
      idlePhones.push(phone)
    }
  },
)

it('gets only replies from the sandbox that match the contract', async () => {
  // The tests above have recorded the replies while they opened every page.
  const findDifferences = createReplyCheck(await contract)
  // A reply is undefined if the page was left, because Chromium then discards the response body.
  const readReplies = (await Promise.all(replies)).filter(([, , reply]) => reply !== undefined)
  const differences = readReplies.flatMap(reply => findDifferences(...reply))
  expect([...new Set(differences)]).toEqual([])
})

it('requires no query parameter in the contract, because the app omits empty lists and records', async () => {
  const operations = Object.values((await contract).paths).flatMap(Object.values)
  const parameters = operations.flatMap(operation => operation.parameters)
  const requiredPlaces = parameters.filter(({ required }) => required).map(one => one.in)
  expect([...new Set(requiredPlaces)]).toEqual(['path'])
})

/** Lists the endpoints of the contract as routes, such as `GET /api/shop/order/{id}`. */
const routesOf = ({ paths }: Contract) =>
  Object.entries(paths).flatMap(([path, operations]) =>
    Object.entries(operations).map(([method, { tags }]) => {
      const base = tags.includes('payment') ? '' : '/api'
      return `${method.toUpperCase()} ${base}${path}`
    }),
  )
/** Whether a request could match both routes. Parameters like `:id` and `{id}` match any text. */
function canBeEqual(route: string, other: string): boolean {
  const toPattern = (text: string) =>
    new RegExp(`^${text.replace(/:\w+(\{.*?\})?|\{\w+\}/g, '[^/]+')}$`)
  return toPattern(route).test(other) || toPattern(other).test(route)
}
it('has the same endpoints in the sandbox and in the contract', async () => {
  const inContract = routesOf(await contract)
  // Excludes the middleware (`/api/*`) and the sandbox's own pages.
  const isEndpoint = /^[A-Z]+ \/(api|v1)\/(?!\*|sandbox)/
  const inSandbox = sandbox.routes
    .map(({ method, path }) => `${method} ${path}`)
    .filter(route => isEndpoint.test(route))
  const onlyIn = (routes: string[], others: string[]) =>
    routes.filter(route => !others.some(other => canBeEqual(route, other)))
  expect(onlyIn(inContract, inSandbox)).toEqual([])
  expect(onlyIn(inSandbox, inContract)).toEqual([])
})
