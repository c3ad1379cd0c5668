import type * as push from '../src/api/magicPush'
import type * as api from '../src/api/seller'
import type * as lists from '../src/api/sellerBanks'
import { answer, server } from './answer'
import { areaNames, areasIn } from './app/areas'
import { dateText, daysAgo, demand, refuse } from './basics'
import { page } from './outside'
import { banks, branches, branchesIn } from './state/banks'
import { checkSmsCode } from './state/members'
import { promotionOf, promotionTerms } from './state/promotions'
import { idCard } from './state/realNames'
import {
  backOfficeOf,
  settlementCardOf,
  company,
  moveToStage,
  initialOnboarding,
  onboardingOf,
  reviewFields,
  saveStep,
  sellers,
} from './state/sellers'

// Endpoints shared by suppliers, stores, merchants and agents.

answer<typeof api.getMerchantStatus>(
  'GET /saas_merchant/getMerchantStatus',
  ({ member, params }) => onboardingOf(member, params.business_type) ?? initialOnboarding,
)
answer<typeof api.getSignTime>('GET /saas_merchant/getSignTime', ({ member, params }) => ({
  sign_end_time: dateText(
    onboardingOf(member, params.business_type)?.sign_end_time || refuse('尚未发起签约'),
  ),
}))
answer<typeof api.getManageUserList>('GET /saas_merchant/manageUserList', ({ member, params }) => {
  const onboarding = onboardingOf(member, params.business_type)
  demand(onboarding && onboarding.merchant_manage_no === params.merchant_manage_no, '业务不存在')
  return backOfficeOf(onboarding)
})

// ---- store application ----

answer<typeof api.getChannelInfo>('GET /saas_local_life/merchant/getChannelInfo', ({ member }) => {
  const store = sellers.stores[member.member_id] as api.StoreApplication | undefined
  const onboarding = onboardingOf(member, 'locallife')
  if (!store || !onboarding) return null
  return { ...store, ...areaNames(store), ...reviewFields(onboarding) }
})
answer<typeof api.applyStore>(
  'POST /saas_local_life/merchant/apply',
  ({ member, params: { mobile_key, mobile_code, ...store } }) => {
    if ('phone' in store) checkSmsCode({ mobile: store.phone, mobile_key, mobile_code })
    if (typeof store.images === 'string') store.images = store.images.split(',').filter(Boolean)
    sellers.stores[member.member_id] = { ...sellers.stores[member.member_id], ...store }
    const onboarding = saveStep(member, 'locallife', 'application', store.name)
    // The short form sends no business type and has no further steps, so the review starts now.
    if (!store.business_type && onboarding.status !== 2) moveToStage(onboarding, 'review')
  },
  { msg: '提交成功' },
)

// ---- settlement card ----

answer<typeof api.verifyBankCard>('GET /saas_merchant/verifyBankCard', ({ member, params }) =>
  settlementCardOf(member, params.business_type) ? 1 : 0,
)
answer<typeof api.getBankCardInfo>(
  'GET /saas_merchant/getBankCardInfo',
  ({ member, params }) => settlementCardOf(member, params.business_type) ?? null,
)

// ---- industries ----

const industries = {
  餐饮: {
    正餐: { 5812: '餐馆', 5811: '宴会承包' },
    快餐小吃: { 5814: '快餐店', 5462: '面包糕点店' },
  },
  零售: {
    综合零售: { 5411: '超市', 5311: '百货商店' },
    专门零售: { 5651: '服装店', 5992: '花店', 5912: '药店' },
  },
  生活服务: { 居民服务: { 7230: '美容美发', 7210: '洗衣店' }, 住宿: { 7011: '酒店' } },
}
const industryTree = Object.entries(industries).map(([name, groups]) => ({
  name,
  children: Object.entries(groups).map(([name, kinds]) => ({
    name,
    children: Object.entries<string>(kinds).map(([code, name]) => ({ code, name })),
  })),
}))
answer<typeof api.getMccList | typeof api.getMccTree>(
  'GET /saas_merchant/getMccList',
  ({ params }) =>
    params.company_type
      ? industryTree.flatMap(({ children }) => children.flatMap(group => group.children))
      : industryTree,
)

// ---- regions, banks and branches ----

const filterByName = (rows: lists.Bank[], keyword = '') =>
  rows.filter(({ name }) => name.includes(keyword))

answer<typeof lists.getBankList>(
  'GET /saas_merchant/getBankList',
  ({ params: { pid = '', keyword }, page }) =>
    page(
      filterByName(
        pid === '0' ? banks : branches.filter(({ code }) => code.startsWith(pid)),
        keyword,
      ),
    ),
)
answer<typeof lists.getBankCodeList>('GET /saas_merchant/getBankCodeList', ({ params, page }) =>
  page(filterByName(banks, params.keyword)),
)
answer<typeof lists.queryLocalLifeBanks>(
  'GET /saas_local_life/merchant/bankNameQuery',
  ({ params }) => filterByName(banks, params.bankname).map(({ name }) => ({ bankname: name })),
)
for (const service of ['pelor_merchant', 'saas_local_life']) {
  answer<typeof lists.getBankRegionList>(`GET /${service}/address/list`, ({ params }) =>
    areasIn(params.cityCode || params.provinceCode || 0).map(({ id, name }) => ({
      id,
      areaname: name,
    })),
  )
  answer<typeof lists.queryOpenBank>(`GET /${service}/merchant/openBankQuery`, ({ params }) =>
    filterByName(branchesIn(params.cityId), params.bank_name).map(({ code, name }) => ({
      bankCode: code,
      openBankName: name,
    })),
  )
}

// ---- text recognition in pictures of certificates ----

/** Returns a date as it is printed on a certificate. */
const printedDate = (day: string) => day.replace(/(\d+)-(\d+)-(\d+)/, '$1年$2月$3日')
const readings: Record<number, Record<string, string>> = {
  2008: {
    名称: company.Name,
    统一社会信用代码: company.CreditCode,
    法定代表人: company.OperName,
    住所: company.Address,
    注册资本: company.RegisteredCapital + company.RegisteredCapitalUnit,
    成立日期: printedDate(company.StartDate),
    登记日期: printedDate(company.TermStart),
    营业期限: `${printedDate(company.TermStart)}至${printedDate(company.TermEnd)}`,
    经营范围: company.Scope,
  },
  2: { 姓名: idCard.name, 公民身份号码: idCard.num, 住址: idCard.address, 性别: idCard.sex },
  3: { 签发日期: idCard.start_date, 有效期至: idCard.end_date, 签发机关: idCard.authority },
}
answer<typeof api.scanCertificateImage>(
  'POST /saas_supply_chain/idScan',
  ({ params: { picUrl, type } }) => ({
    result: (picUrl && readings[type]) || refuse('图片识别失败'),
  }),
  { successCode: 0 },
)

// ---- promotion tool ----

answer<typeof push.getMagicPushConfig>('GET /magic_push/config', ({ member }) => ({
  consumer_voucher: promotionTerms.needed,
  member_consumer_voucher: member.voucher,
  activity_start_date: dateText(daysAgo(7)),
  activity_end_date: dateText(daysAgo(-23)),
}))
answer<typeof push.getMagicPushApplyInfo>('GET /magic_push/apply_info', ({ member }) => {
  const promotion = promotionOf(member)
  return {
    is_apply: promotion ? 1 : 0,
    apply_info: promotion,
    product_free_num: promotion?.product_free_num ?? 0,
    product_deduct_num: promotionTerms.price,
    push_times: promotion?.push_times ?? 0,
  }
})
// Host apps use this endpoint without signing in: the planet ID identifies the member.
answer<typeof push.getMagicPushUrl>(
  'POST /magic_push/get_push_url',
  ({ params, origin }) => {
    demand(params.apply_id, '推广活动不存在')
    demand(params.planet_id, '请先登录星球账户')
    return { url: `${origin}/partner/promotion/${encodeURIComponent(params.apply_id)}` }
  },
  { visitor: true },
)
server.get('/partner/promotion/:apply_id', c =>
  c.html(page('发布推广', '<h2>发布推广</h2><p>在商家支持的平台发布内容，即可获得奖励。</p>')),
)
