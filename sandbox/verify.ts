import type { VerifyTicket } from '../src/api/verify'
import { endpoints } from '../src/config/endpoints'
import { api, dateText, daysAgo, demand, ok, paged, params, seeded } from './core'
import { findSku } from './goods'
import { signedInMember } from './member'

const ticket = (code: string, sku_id: number, verify_time = ''): VerifyTicket => {
  const { goods, sku } = findSku(sku_id)!
  return {
    code,
    type_name: '门店自提',
    is_used: verify_time ? 1 : 0,
    order_no: `LX${code}`,
    create_time: dateText(daysAgo(3)),
    pay_time: dateText(daysAgo(3)),
    verify_time,
    member_name: '山间客',
    goods: [{ goods_name: goods.goods_name, sku_name: sku.sku_name, sku_image: sku.sku_image, num: 1 }],
  }
}

/** Codes that customers show: 10086001 can be used, 10086002 has been. */
export const verify = seeded(() => ({ tickets: [ticket('10086001', 1010), ticket('10086002', 1080, dateText(daysAgo(1)))] }))

/** The demo member works in the shop. */
const isStaff = (member_id: number) => member_id === 1001

api.get('/check_verifier', c => ok(c, isStaff(signedInMember(c).member_id)))
api.get('/get_verify_by_code', async c => {
  demand(isStaff(signedInMember(c).member_id), '不是核销员')
  const { code } = await params(c)
  return ok(c, verify.tickets.find(one => one.code === code) ?? null)
})
api.post(`/${endpoints.verifyConfirm}`, async c => {
  demand(isStaff(signedInMember(c).member_id), '不是核销员')
  const { code } = await params(c)
  const found = verify.tickets.find(one => one.code === code)
  demand(found, '未查询到核销码信息')
  demand(!found.is_used, '该券码已核销')
  Object.assign(found, { is_used: 1, verify_time: dateText(daysAgo(0)) })
  return ok(c)
})
api.get(`/${endpoints.verifyRecords}`, async c => {
  demand(isStaff(signedInMember(c).member_id), '不是核销员')
  const { code = '' } = await params(c)
  return ok(c, await paged(c, verify.tickets.filter(one => one.is_used && one.code.includes(code))))
})
