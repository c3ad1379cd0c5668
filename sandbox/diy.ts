/*
 * Serves the page designs that other modules put into `designs`, and finds the detail page of an
 * order by its number.
 */
import type { DiyPage } from '../src/api/diy'
import { api, ok, params, refuse } from './core'
import { orders } from './orders'

/** Designs of decorated pages, by the page's name; each file in designs/ adds its own. */
export const designs: Record<string, Partial<DiyPage>> = {}

api.get('/diy/diy', async c => {
  const { name, id } = await params(c)
  // The name takes precedence; otherwise the id is compared as a string. Without a match, the
  // response consists of the defaults below.
  const design = designs[name] ?? Object.values(designs).find(one => String(one.id) === id)
  const { value = '', ...page } = design ?? {}
  return ok(c, { id: 0, title: '', mode: 'diy', share: '', page: '', ...page, value: value.replaceAll('{host}', new URL(c.req.url).host) })
})

api.get('/weapp/getMsgJumpPath', async c => {
  const { out_trade_no } = await params(c)
  const order = orders.list.find(one => one.order_no === out_trade_no) ?? refuse('订单不存在')
  return ok(c, { path: `addon/saas_supply_chain/pages/payment/detail?order_id=${order.order_id}` })
})
