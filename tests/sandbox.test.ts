// @vitest-environment node
import { expect, it } from 'vitest'
import sandbox, { resetSandbox } from '../sandbox'
import { answer } from '../sandbox/answer'
import { accounts, signIn } from '../sandbox/state/members'
import { orders } from '../sandbox/state/orders'
import { payOrder } from '../sandbox/state/payment'
import { demoSellers } from '../sandbox/state/sellers'

const ask = async (token: string, route: string, body?: object) => {
  const [method, path] = route.split(' ')
  const reply = await sandbox.request(`/api${path}`, {
    method,
    headers: { token, 'content-type': 'application/json' },
    body: body && JSON.stringify(body),
  })
  return reply.json()
}

it('applies a newly claimed coupon to one order, and creates that order only once', async () => {
  const token = signIn(accounts.members[0])
  const goods = 'sku_data[0][sku_id]=1030&sku_data[0][num]=2'
  await ask(token, 'POST /shop/coupon', { coupon_id: 5 })
  const {
    data: { order_key },
  } = await ask(token, `GET /shop/order_create/calculate?${goods}`)
  const coupons = async () =>
    (await ask(token, `GET /shop/order_create/coupon?order_key=${order_key}`)).data
  const taken = (await coupons()).find(({ title }: { title: string }) => title === '满百优惠券')
  expect(taken).toMatchObject({ price: '12.50', is_normal: true })

  const order = {
    order_key,
    sku_data: [{ sku_id: 1030, num: 2 }],
    discount: { coupon_id: taken.id },
  }
  const [first, again] = [
    await ask(token, 'POST /saas_supply_chain/order/detail', order),
    await ask(token, 'POST /saas_supply_chain/order/detail', order),
  ]
  expect(first).toMatchObject({ code: 1, data: { trade_type: 'supply' } })
  expect(again).toEqual(first)
  expect(await coupons()).not.toContainEqual(taken)
})

it('keeps a member signed in over a server restart, until they sign out', async () => {
  const token = signIn(accounts.members[1])
  resetSandbox()
  expect((await ask(token, 'GET /member/member')).data.member_id).toBe(1002)
  await ask(token, 'PUT /auth/logout')
  expect(await ask(token, 'GET /member/member')).toMatchObject({ code: 401, msg: '请先登录' })
})

it('stores persons by member and channel', async () => {
  const [own, other] = accounts.members.map(signIn)
  const names = async (channel: number) =>
    (await ask(own, `GET /cps/member/list?channel_id=${channel}`)).data.map((one: any) => one.name)
  const person = {
    id: '',
    channel_id: '27',
    name: '林爷爷',
    id_card: '330602195001010011',
    phone: '13900001111',
  }
  const { id } = (await ask(own, 'POST /cps/member/modify', person)).data
  await ask(own, 'POST /cps/member/modify', { ...person, id, name: '林松' })
  expect([await names(27), await names(21)]).toEqual([
    ['岚小栖', '林松'],
    ['岚小栖', '林远山'],
  ])
  expect((await ask(other, `GET /cps/member/info?id=${id}&channel_id=27`)).code).toBe(0)
  await ask(own, 'POST /cps/member/del', { id, channel_id: '27' })
  expect(await names(27)).toEqual(['岚小栖'])
})

it('rejects a second handler for the same endpoint', () => {
  expect(() => answer('GET /member/address/:other', () => null)).toThrow('twice')
})

it('merges the short application into a store, without letting the applicant set its review status', async () => {
  const token = `demo-${demoSellers.rejected}-`
  const store = async () => (await ask(token, 'GET /saas_local_life/merchant/getChannelInfo')).data
  const before = await store()
  await ask(token, 'POST /saas_local_life/merchant/apply', {
    name: '新店名',
    status: 2,
    merchant_manage_no: 'mine',
  })
  expect(await store()).toEqual({ ...before, name: '新店名', status: '1' })
  expect(
    await ask(token, 'POST /saas_local_life/merchant/apply', {
      phone: '13800138104',
      mobile_code: '0000',
    }),
  ).toMatchObject({ code: 0 })
})

it('refuses with code 1 if an endpoint uses 0 for success', async () => {
  const scan = (picUrl: string) =>
    ask(signIn(accounts.members[0]), 'POST /saas_supply_chain/idScan', { picUrl, type: 2 })
  expect(await scan('upload/card.png')).toMatchObject({
    code: 0,
    data: { result: { 姓名: '岚小栖' } },
  })
  expect(await scan('')).toMatchObject({ code: 1, msg: '图片识别失败' })
})

it('redeems the codes of a flash sale in any order, and completes the order with the last one', async () => {
  const token = signIn(accounts.members[0])
  const shown = async () =>
    (await ask(token, 'GET /verify?data[order_id]=7202')).data.map(
      ({ code }: { code: string }) => code,
    )
  const [first, second] = await shown()
  await ask(token, 'POST /verify', { code: second })
  const order = orders.list.find(({ order_id }) => order_id === 7202)!
  expect([await shown(), order.status]).toEqual([[first], '2'])
  await ask(token, 'POST /verify', { code: first })
  expect([await shown(), order.status]).toEqual([[], '5'])
})

it('records payments from the balance', async () => {
  const token = signIn(accounts.members[0])
  const order = orders.list.find(({ status }) => status === '1')!
  payOrder(order, 'balancepay', accounts.members[0])
  const { data } = await ask(token, 'GET /member/account/balance_list')
  expect(data.data[0]).toMatchObject({
    from_type_name: '余额支付',
    account_data: `-${order.order_money}`,
  })
})
