import type { OrderCounts } from '../src/addon/shop/api/member'
import { api, demand, ok, params } from './core'
import { accounts, inviteCode, signedInMember } from './member'
import { orders } from './orders'

api.get('/shop/order/num', c => {
  const { member_id } = signedInMember(c)
  const own = orders.list.filter(order => order.member_id === member_id && order.trade_type === 'supply')
  const count = (status: string) => own.filter(order => order.status === status).length
  const counts: OrderCounts = {
    wait_pay: count('1'),
    wait_shipping: count('2'),
    wait_take: count('3'),
    evaluate: own.filter(order => order.status === '5' && !order.more.is_evaluate).length,
    refund: own.flatMap(order => order.goods).filter(line => line.status !== 1).length,
  }
  return ok(c, counts)
})

api.post('/saas_common/agent_money/getVoucherBalance', c => ok(c, { total_balance: signedInMember(c).voucher }))
api.post('/saas_common/agent_money/getGoldBeanBalance', c => ok(c, { gold_bean: signedInMember(c).gold_bean }))

api.get('/aggregate_payment/validatePwd', c => ok(c, signedInMember(c).pay_password ? 1 : 0))
api.post('/aggregate_payment/setPwd', async c => {
  const member = signedInMember(c)
  const { password } = await params(c)
  demand(/^\d{6}$/.test(password), '支付密码必须是6位数字')
  demand(!member.pay_password, '已设置支付密码')
  member.pay_password = password
  return ok(c)
})

/** A code counts once: LX1000 brought the demo member, whose own is LX1001. */
api.post('/cloud/bind_invite_code', async c => {
  const member = signedInMember(c)
  const { bind_code } = await params(c)
  demand(!member.bind_code, '您已绑定过邀请码')
  demand(bind_code === 'LX1000' || accounts.members.some(one => inviteCode(one) === bind_code), '邀请码不存在')
  demand(!accounts.members.some(one => one.bind_code === bind_code), '邀请码已被使用')
  member.bind_code = bind_code
  return ok(c)
})
