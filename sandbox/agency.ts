import type * as api from '../src/addon/agency/api'
import { answer } from './answer'
import { areaName, areasIn } from './app/areas'
import { addSeed, dateText, daysAgo, demand, refuse, seeded } from './basics'
import { picture } from './pictures'
import { seedVirtualGoods } from './state/goods'
import { intakes } from './state/intakes'
import { seedMember } from './state/members'
import { onPaid, paymentChecks } from './state/orders'
import {
  moveToStage,
  type Onboarding,
  onboardingOf,
  onboardingsOf,
  saveStep,
} from './state/sellers'

// ---- agent tiers and their regions ----

/**
 * Agent tiers that members can buy. `level` is the form field with the region that the agent
 * represents.
 */
const tiers = (
  [
    [901, '🏆', '省代理', '29800.00', 'province_id'],
    [902, '🏙️', '市代理', '6800.00', 'city_id'],
    [903, '🏘️', '区县代理', '680.00', 'district_id'],
  ] as const
).map(([goods_id, emoji, goods_name, sale_price, level]) => {
  const sku_id = seedVirtualGoods(goods_id, emoji, goods_name, sale_price)
  return {
    goods_id,
    goods_name,
    sale_price,
    sku_id,
    goods_image: picture('banner', emoji, ' '),
    level,
  }
})

interface Application {
  goods_id: number
  region: number
  sign: string
  paid?: Pick<api.BusinessInfo, 'money' | 'type' | 'pay_time'>
}
/** Applications by member ID. */
export const agency = seeded(() => ({
  applications: {} as Record<number, Application | undefined>,
}))

/** Whether an application is under review or approved. */
const isActive = (business?: Onboarding) => [1, 2].includes(Number(business?.status))
const isTaken = (region: number) =>
  Object.entries(agency.applications).some(
    ([id, application]) =>
      application?.paid &&
      application.region === region &&
      isActive(onboardingOf({ member_id: Number(id) }, 'agent')),
  )

function putUnderReview(member_id: number, application: Application, type: string, money?: string) {
  const tier = tiers.find(({ goods_id }) => goods_id === application.goods_id)!
  agency.applications[member_id] = {
    ...application,
    paid: { money: money ?? tier.sale_price, type, pay_time: dateText(daysAgo(0)) },
  }
  const business = saveStep(
    { member_id },
    'agent',
    'payout',
    `${areaName(application.region)} · ${tier.goods_name}`,
  )
  return Object.assign(business, { create_time: daysAgo(0) })
}
paymentChecks.supply = ({ member_id, goods }) => {
  const buysAgency = goods.some(line => tiers.some(({ goods_id }) => goods_id === line.goods_id))
  const hasApplied = isActive(onboardingOf({ member_id }, 'agent'))
  demand(!buysAgency || !hasApplied, '您已申请代理，请勿重复购买')
}
onPaid.supply = ({ member_id, goods, pay, order_money }) => {
  const application = agency.applications[member_id]
  if (!application || application.paid) return
  const isPaidNow = goods.some(({ goods_id }) => goods_id === application.goods_id)
  if (isPaidNow) putUnderReview(member_id, application, pay!.type_name, order_money)
}

seedMember(1250, '想开店的小周')
for (const [member_id, nickname, goods_id, region, stage] of [
  [1251, '待审核的代理', 902, 330200, 'review'],
  [1252, '江苏省代理', 901, 320000, 'signed'],
  [1253, '被驳回的代理', 903, 330106, 'rejected'],
] as const) {
  seedMember(member_id, nickname)
  addSeed(() =>
    moveToStage(
      putUnderReview(member_id, { goods_id, region, sign: picture('icon', '✍️') }, '余额支付'),
      stage,
    ),
  )
}

answer<typeof api.getAgencyGoodsList>('GET /agent_dividend/getGoodsList', () => tiers)
answer<typeof api.getAgencyAddressList>(
  'GET /agent_dividend/getAddressList',
  ({ params: { province_id, city_id, level } }) =>
    // `sign` 1 marks a region as taken. A city with an agent stays available to district agents, as
    // its districts may be free.
    areasIn(city_id ?? province_id).map(area => ({
      ...area,
      sign: isTaken(area.id) && (!level || level === '市代理') ? 1 : 0,
    })),
)
answer<typeof api.saveAgencyBusiness>('POST /agent_dividend/saveBusiness', ({ member, params }) => {
  const { goods_id, level } =
    tiers.find(tier => tier.goods_id === params.goods_id) ?? refuse('请选择代理层级')
  // Some cities have no districts: use the city itself.
  const region = params[level] || params.city_id || params.province_id
  const isComplete = params[level] || !areasIn(region).length
  demand(areaName(region) && isComplete, '请选择代理区域')
  demand(params.sign, '请先签名')
  demand(!isActive(onboardingOf(member, 'agent')), '您已申请代理，请勿重复申请')
  demand(!isTaken(region), '该区域已有代理')
  agency.applications[member.member_id] = { goods_id, region, sign: params.sign }
})
answer<typeof api.revokeBusiness>(
  'POST /agent_dividend/revokeBusiness',
  ({ member, params }) => {
    const business = onboardingOf(member, 'agent')
    demand(business && business.id === params.id && business.status === 1, '当前状态不能撤销')
    business.status = 4
  },
  { msg: '撤销成功' },
)

// ---- businesses of a member ----

const types: api.BusinessTypeOption[] = [
  {
    name: '区域代理',
    value: 'agent',
    url: '/addon/agency/pages/agencyTier/index',
    is_merchant: 1,
    is_enterprise: 0,
  },
  {
    name: '供应商',
    value: 'supply',
    url: '/addon/saas_supply_chain/pages/newEnter/newEnter',
    is_merchant: 1,
    is_enterprise: 1,
  },
  {
    name: '数字店铺',
    value: 'locallife',
    url: '/addon/merchant/pages/merchant/new_merchant_enter/new_merchant_enter',
    is_merchant: 1,
    is_enterprise: 0,
  },
  {
    name: '分销商',
    value: 'distributor',
    url: '/addon/shop/pages/recommend/recommend',
    is_merchant: 0,
    is_enterprise: 0,
  },
]
function entryOf(onboarding: Onboarding): api.BusinessEntry {
  const { name, business_no, business_type, merchant_manage_no, status } = onboarding
  const lastStatus = business_type === 'agent' ? '已撤销' : '不符合条件'
  const statusTexts = ['待完善', '待审核', '已通过', '未通过', lastStatus]
  return {
    name,
    business_no,
    business_type,
    merchant_manage_no,
    status,
    status_text: statusTexts[Number(status)],
  }
}

answer<typeof api.getBusinessType>('GET /saas_merchant/getBusinessType', () => types)
answer<typeof api.getBusinessList>('GET /saas_merchant/getBusinessList', ({ member }) =>
  onboardingsOf(member)
    .filter(({ status }) => status)
    .map(entryOf),
)
answer<typeof api.getBusinessInfo>('GET /saas_merchant/getBusinessInfo', ({ member, params }) => {
  const business = onboardingOf(member, params.business_type) ?? refuse('业务不存在')
  const paid = business.business_type === 'agent' && agency.applications[member.member_id]?.paid
  return {
    ...entryOf(business),
    ...(paid || { money: '', type: '', pay_time: '' }),
    id: business.id,
    create_time: dateText(business.create_time),
    examine_time: business.examine_time ? dateText(business.examine_time) : '',
    err_msg: business.self_examine_err_msg,
    url: types.find(({ value }) => value === business.business_type)!.url,
  }
})
answer<typeof api.verifyExistMerchant>('GET /saas_merchant/verifyExistMerchant', ({ member }) => {
  const businesses = onboardingsOf(member)
  const intake = intakes.saved[member.member_id]?.record
  const isLicensed =
    intake?.is_business || businesses.some(business => Number(business.business_licence_status))
  return { info: intake || businesses.length ? 1 : 0, is_business: isLicensed ? 1 : 0 }
})
answer<typeof api.verifyExistBusiness>(
  'GET /saas_merchant/verifyExistBusiness',
  ({ member, params }) => (isActive(onboardingOf(member, params.business_type)) ? 1 : 0),
  { msg: '您已申请该业务，请勿重复申请' },
)
