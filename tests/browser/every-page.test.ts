import type { Page, Response } from 'playwright-core'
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

it.concurrent.for(addresses)('opens without a fault: %s', async (address, { expect }) => {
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
  idle.push(phone.off('pageerror', onError).off('response', onResponse))
  expect(faults).toEqual([])
})
