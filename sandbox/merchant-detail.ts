import type { contractSign, saveLocalLifeMerchant } from '../src/addon/merchant/api/intake'
import type * as api from '../src/api/merchant'
import { answer } from './answer'
import { dateText, demand } from './basics'
import { intakes, saveMerchantDetail } from './state/intakes'
import { onboardingOf, sellers } from './state/sellers'

// If the merchant has not saved their details yet, return the data of their store instead. Without
// a submitted onboarding, return null.
answer<typeof api.getLocalLifeMerchantDetail>(
  'GET /saas_local_life/merchant/detail',
  ({ member }) => {
    const detail = intakes.details[member.member_id]
    if (detail) return detail
    const store = sellers.stores[member.member_id]
    const onboarding = onboardingOf(member, 'locallife')
    if (!store || !onboarding?.status) return null
    const { name = '', pic = '', phone = member.mobile } = store
    const submittedAt = dateText(onboarding.create_time)
    return {
      id: member.member_id,
      name,
      merchant_name: name,
      doorFrontPic: pic,
      phone,
      status: onboarding.status,
      reason: onboarding.self_examine_err_msg,
      expirationStatus: 2,
      create_time: submittedAt,
      update_time: submittedAt,
    }
  },
)
answer<typeof saveLocalLifeMerchant>(
  'POST /saas_local_life/merchant/addEdit',
  ({ member: { member_id }, params }) => {
    demand(params.merchant_name, '请填写商家名称')
    demand(/^\d{8}$/.test(params.lawyerIdExpired), '法人证件起始日期格式不正确')
    const existingDetail = intakes.details[member_id]
    const isApproved = existingDetail?.status === 2 && params.id
    // After the approval, only fields that need no new review can be changed.
    const { merchant_name, discount, desc, images } = params
    if (isApproved) Object.assign(existingDetail, { merchant_name, discount, desc, images })
    else saveMerchantDetail(member_id, { ...params, name: params.name || merchant_name }, 'review')
  },
  { msg: '提交成功' },
)
answer<typeof contractSign>('POST /saas_local_life/merchant/contractSign', ({ member, params }) => {
  const detail = intakes.details[member.member_id]
  demand(detail && detail.id === params.id && detail.status === 2, '初审尚未通过')
  demand(detail.expirationStatus !== 2, '签约短信已发送')
  detail.expirationStatus = 2
})

const trades = {
  餐饮: { 5812: '餐馆', 5814: '快餐店', 5462: '面包糕点店' },
  零售: { 5411: '超市', 5651: '服装店', 5992: '花店' },
  生活服务: { 7230: '美容美发', 7210: '洗衣店' },
  住宿娱乐: { 7011: '酒店', 7832: '电影院' },
}
answer<typeof api.queryMerchantMcc>('GET /saas_local_life/merchant/mccQuery', ({ params }) =>
  Object.entries(trades)
    .slice(0, params.merchantType === '03' ? 3 : undefined)
    .map(([mccName, kinds]) => ({
      mccName,
      children: Object.entries<string>(kinds).map(([mccCode, mccName]) => ({ mccCode, mccName })),
    })),
)

const clauses = {
  '一、入驻资料': '商家保证所提交的证照、账户及门店资料真实、有效；资料变更时，应及时在平台更新。',
  '二、经营规范': '商家应按页面展示的折扣和营业时间提供商品与服务，不得拒绝顾客使用平台付款。',
  '三、货款结算': '顾客支付的款项在扣除约定费用后，结算至商家登记的银行账户。',
  '四、协议终止': '任何一方可提前三十日通知对方终止本协议，已发生的订单仍按本协议结算。',
}
answer<typeof api.getMerchantJoinArticle>(
  'GET /saas_local_life/merchant/joinArticle',
  () => ({
    data: {
      title: '岚栖优选商家入驻协议',
      content: Object.entries(clauses)
        .map(([head, text]) => `<h3>${head}</h3><p>${text}</p>`)
        .join(''),
    },
  }),
  { visitor: true },
)
