/*
 * Answers the calls by which a member applies as a supplier and then hands in a licence and payout
 * details. The papers sit in the record that papersOf gives for a member and business type, and
 * the save handlers change that record in place for the read handlers to find. Progress sits in
 * the onboarding, which saveStep returns and moveToStage advances. The licence must come before
 * the payout details, and the last route moves the stage directly for a given mobile number.
 */
import type * as own from '../src/addon/saas_supply_chain/api/onboarding'
import type * as api from '../src/api/seller'
import { answer } from './answer'
import { areaNames } from './app/areas'
import { demand, refuse } from './basics'
import { checkSmsCode, memberByMobile } from './state/members'
import { papersOf, companyRegister } from './state/onboarding'
import {
  settlementCardOf,
  moveToStage,
  onboardingOf,
  reviewFields,
  saveStep,
  stages,
  type Stage,
} from './state/sellers'

// ---- application of a supplier ----

answer<typeof api.getApplyInfo>('GET /saas_supply_chain/v2/getApplyInfo', ({ member }) => {
  const onboarding = onboardingOf(member, 'supply')
  if (!onboarding) return null
  const { application = {}, licence } = papersOf(member, 'supply')
  // Later entries win, so the onboarding's name and review fields replace whatever the saved form
  // holds under the same keys. Without a licence, type_text falls back to 企业.
  return {
    ...(application as api.SupplierApplication),
    ...areaNames(application),
    name: onboarding.name,
    ...reviewFields(onboarding),
    type_text: licence?.merchant_type === '01' ? '个体工商户' : '企业',
    auditRemark: onboarding.self_examine_err_msg,
  }
})
answer<typeof api.applySupplyChain>(
  'POST /saas_supply_chain/v2/apply',
  ({ member, params: { mobile_key, mobile_code, ...application } }) => {
    demand(application.name, '请输入供应商名称')
    // The `in` test looks for the key, so a form that sends an empty phone still has its code
    // checked. The code and its key are split off above and so never reach the stored application.
    if ('phone' in application) checkSmsCode({ mobile: application.phone, mobile_key, mobile_code })
    const papers = papersOf(member, 'supply')
    // Merging keeps the fields of an earlier form that this request leaves out.
    papers.application = { ...papers.application, ...application }
    const onboarding = saveStep(member, 'supply', 'application', application.name)
    // The short form sends no business type and has no further steps, so the review starts now.
    if (!application.business_type && onboarding.status !== 2) moveToStage(onboarding, 'review')
  },
)

// ---- business licence ----

answer<typeof api.companyLookup>('POST /saas_common/corporate_information', ({ params }) => {
  const Result = companyRegister.find(({ Name }) => Name === params.keyword)
  return { Status: Result ? '200' : '201', Result }
})
answer<typeof own.verifyExistBusinessLicense>(
  'GET /saas_merchant/verifyExistBusinessLicense',
  ({ member, params }) => (papersOf(member, params.business_type).licence ? 1 : 0),
)
answer<typeof api.getBusinessLicenseInfo>(
  'GET /saas_merchant/getBusinessLicenseInfo',
  ({ member, params }) => papersOf(member, params.business_type).licence ?? null,
)
answer<typeof api.saveBusinessLicense>(
  'POST /saas_merchant/businessLicenseSave',
  ({ member, params }) => {
    demand(params.business_licence, '请上传营业执照')
    // The licence is replaced whole, unlike the application, so a field left out of this request
    // is lost. The id stands last to override one sent by the client.
    papersOf(member, params.business_type).licence = {
      ...(params as api.BusinessLicence),
      id: saveStep(member, params.business_type, 'licence').id,
    }
  },
)

// ---- payout details ----

answer<typeof api.getOccupationList>('GET /saas_merchant/getOccupationList', () =>
  [
    '个体经营者',
    '企业负责人',
    '专业技术人员',
    '商业、服务业人员',
    '农林牧渔业生产人员',
    '其他',
  ].map((name, index) => ({
    value: index + 1,
    name,
  })),
)
answer<typeof api.getPayMaterialInfo>(
  'GET /saas_merchant/getPayMaterialInfo',
  ({ member, params }) => papersOf(member, params.business_type).payout ?? null,
)
answer<typeof api.savePayMaterial>('POST /saas_merchant/payMaterialSave', ({ member, params }) => {
  const papers = papersOf(member, params.business_type)
  demand(papers.licence, '请先上传资质')
  papers.payout = {
    ...(params as api.PayMaterial),
    id: saveStep(member, params.business_type, 'payout').id,
  }
})
// The two flags run in opposite directions: pay_material_status drops to 0 once the payout has a
// legal_phone, while bank_status rises to 1 once a settlement card exists.
answer<typeof api.verifyAddMaterial>(
  'GET /saas_merchant/verifyAddMaterial',
  ({ member, params }) => ({
    pay_material_status: papersOf(member, params.business_type).payout?.legal_phone ? 0 : 1,
    bank_status: settlementCardOf(member, params.business_type) ? 1 : 0,
    top_tic: '您的提现资料尚未补齐，补齐前暂不能提现。',
  }),
)

/**
 * Moves an onboarding to the given `stage`. Without a `stage`, moves the onboarding from the review
 * to the signing, or completes the signing.
 */
answer(
  'PUT /sandbox/onboarding',
  ({ params: { mobile, business_type, stage } }) => {
    const member = memberByMobile(mobile) ?? refuse('会员不存在')
    const onboarding = onboardingOf(member, business_type) ?? refuse('尚未申请')
    // Object.hasOwn keeps inherited names such as toString from passing as a stage. An empty stage
    // passes and falls through to nextStage below.
    demand(!stage || Object.hasOwn(stages, stage), `stage: ${Object.keys(stages).join(', ')}`)
    const nextStage = onboarding.status === 2 ? 'signed' : 'signing'
    return moveToStage(onboarding, (stage as Stage) || nextStage)
  },
  { visitor: true },
)
