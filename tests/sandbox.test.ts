// @vitest-environment node
import { expect, it } from 'vitest'
import sandbox, { resetSandbox } from '../sandbox'
import { answer } from '../sandbox/answer'
import { accounts, memberById, signIn } from '../sandbox/state/members'
import { orders } from '../sandbox/state/orders'
import { payOrder } from '../sandbox/state/payment'
import { demoSellers } from '../sandbox/state/sellers'

/** Sends a request to the sandbox, such as "GET /member/member", and returns the JSON reply. */
async function send(token: string, route: string, body?: object) {
  const [method, path] = route.split(' ')
  const response = await sandbox.request(`/api${path}`, {
    method,
    headers: { token, 'content-type': 'application/json' },
    body: body && JSON.stringify(body),
  })
  return response.json()
}
const [demoMember, otherMember] = accounts.members

/** Calculates the price of two pieces. Returns the key with which they can be ordered. */
async function getOrderKey(token: string): Promise<string> {
  const goods = 'sku_data[0][sku_id]=1030&sku_data[0][num]=2'
  const calculation = await send(token, `GET /shop/order_create/calculate?${goods}`)
  return calculation.data.order_key
}
function createOrder(token: string, order_key: string, discount = {}) {
  const sku_data = [{ sku_id: 1030, num: 2 }]
  return send(token, 'POST /saas_supply_chain/order/detail', { order_key, sku_data, discount })
}

it('offers a claimed coupon until an order has used it', async () => {
  const token = signIn(demoMember)
  const claimedCoupon = { id: 5, title: '满百优惠券' }
  await send(token, 'POST /shop/coupon', { coupon_id: claimedCoupon.id })
  const orderKey = await getOrderKey(token)
  async function findCoupon() {
    const { data } = await send(token, `GET /shop/order_create/coupon?order_key=${orderKey}`)
    return data.find(({ title }: { title: string }) => title === claimedCoupon.title)
  }
  const coupon = await findCoupon()
  expect(coupon).toMatchObject({ price: '12.50', is_normal: true })

  await createOrder(token, orderKey, { coupon_id: coupon.id })
  expect(await findCoupon()).toBeUndefined()
})

it('creates only one order for each order key', async () => {
  const token = signIn(demoMember)
  const orderKey = await getOrderKey(token)
  const firstReply = await createOrder(token, orderKey)
  const secondReply = await createOrder(token, orderKey)
  expect(firstReply).toMatchObject({ code: 1, data: { trade_type: 'supply' } })
  expect(secondReply).toEqual(firstReply)
})

it('keeps a member signed in over a server restart, until they sign out', async () => {
  const token = signIn(otherMember)
  const restartServer = resetSandbox
  restartServer()
  const reply = await send(token, 'GET /member/member')
  expect(reply.data.member_id).toBe(otherMember.member_id)

  await send(token, 'PUT /auth/logout')
  expect(await send(token, 'GET /member/member')).toMatchObject({ code: 401, msg: '请先登录' })
})

/** IDs of two partner services. */
const [shows, dentalCleaning] = [21, 27]
const person = {
  id: '',
  channel_id: String(dentalCleaning),
  name: '林爷爷',
  id_card: '330602195001010011',
  phone: '13900001111',
}
async function addPerson(token: string): Promise<number> {
  const reply = await send(token, 'POST /cps/member/modify', person)
  return reply.data.id
}
async function getPersonNames(token: string, channel: number) {
  const reply = await send(token, `GET /cps/member/list?channel_id=${channel}`)
  return reply.data.map(({ name }: { name: string }) => name)
}

it('adds, changes and deletes a person for one partner service only', async () => {
  const token = signIn(demoMember)
  const namesBefore = await getPersonNames(token, dentalCleaning)
  const namesForShows = await getPersonNames(token, shows)
  const id = await addPerson(token)
  expect(await getPersonNames(token, dentalCleaning)).toEqual([...namesBefore, person.name])

  const newName = '林松'
  await send(token, 'POST /cps/member/modify', { ...person, id, name: newName })
  expect(await getPersonNames(token, dentalCleaning)).toEqual([...namesBefore, newName])
  expect(await getPersonNames(token, shows)).toEqual(namesForShows)

  await send(token, 'POST /cps/member/del', { id, channel_id: person.channel_id })
  expect(await getPersonNames(token, dentalCleaning)).toEqual(namesBefore)
})

it('does not return the persons of another member', async () => {
  const id = await addPerson(signIn(demoMember))
  const getPerson = `GET /cps/member/info?id=${id}&channel_id=${dentalCleaning}`
  const refusal = { code: 0 }
  expect(await send(signIn(otherMember), getPerson)).toMatchObject(refusal)
})

it('rejects a second handler for the same endpoint', () => {
  expect(() => answer('GET /member/address/:other', () => null)).toThrow('twice')
})

it('merges the short application into a store, without letting the applicant set its review status', async () => {
  const token = signIn(memberById(demoSellers.rejected)!)
  const getStore = async () =>
    (await send(token, 'GET /saas_local_life/merchant/getChannelInfo')).data
  const storeBefore = await getStore()
  const [underReview, approved] = ['1', 2]
  // The server must ignore the status and the number, which only the reviewers set.
  await send(token, 'POST /saas_local_life/merchant/apply', {
    name: '新店名',
    status: approved,
    merchant_manage_no: 'mine',
  })
  expect(await getStore()).toEqual({ ...storeBefore, name: '新店名', status: underReview })
})

it('refuses an application with a wrong SMS code', async () => {
  const token = signIn(memberById(demoSellers.rejected)!)
  const reply = await send(token, 'POST /saas_local_life/merchant/apply', {
    phone: '13800138104',
    mobile_code: '0000',
  })
  const refusal = { code: 0, msg: expect.stringContaining('验证码') }
  expect(reply).toMatchObject(refusal)
})

it('reads an ID card with code 0, and refuses an unreadable one with code 1', async () => {
  // Unlike most endpoints, this one uses 0 for success.
  const scanIdCard = (picUrl: string) =>
    send(signIn(demoMember), 'POST /saas_supply_chain/idScan', { picUrl, type: 2 })
  expect(await scanIdCard('upload/card.png')).toMatchObject({
    code: 0,
    data: { result: { 姓名: '岚小栖' } },
  })
  expect(await scanIdCard('')).toMatchObject({ code: 1, msg: '图片识别失败' })
})

it('redeems the codes of a flash sale in any order, and completes the order with the last one', async () => {
  const token = signIn(demoMember)
  const orderWithTwoCodes = 7202
  const order = orders.list.find(({ order_id }) => order_id === orderWithTwoCodes)!
  const getUnusedCodes = async (): Promise<string[]> => {
    const reply = await send(token, `GET /verify?data[order_id]=${order.order_id}`)
    return reply.data.map(({ code }: { code: string }) => code)
  }
  const [paid, completed] = ['2', '5']
  const [firstCode, secondCode] = await getUnusedCodes()
  await send(token, 'POST /verify', { code: secondCode })
  expect(await getUnusedCodes()).toEqual([firstCode])
  expect(order.status).toBe(paid)
  await send(token, 'POST /verify', { code: firstCode })
  expect(await getUnusedCodes()).toEqual([])
  expect(order.status).toBe(completed)
})

it('records payments from the balance', async () => {
  const [member] = accounts.members
  const unpaidOrder = orders.list.find(({ status }) => status === '1')!
  payOrder(unpaidOrder, 'balancepay', member)
  const { data } = await send(signIn(member), 'GET /member/account/balance_list')
  expect(data.data[0]).toMatchObject({
    from_type_name: '余额支付',
    account_data: `-${unpaidOrder.order_money}`,
  })
})
