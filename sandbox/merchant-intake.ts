/*
 * Keeps one merchant application per member in `intakes.saved` and lets it move through review.
 * Submitting stores the form in stage 'review'. The reading endpoints then take the record or its
 * `review` part from the same entry, and opening the business changes that part in place. The last
 * endpoint sets the stage directly.
 */
import type * as api from '../src/addon/merchantEnter/api/intake'
import { answer } from './answer'
import { areaName } from './app/areas'
import { demand, refuse } from './basics'
import { intakes, intakeStages, saveMerchantDetail, saveIntake } from './state/intakes'

const companyTypes = [
  { name: '个体工商户', value: '01' },
  { name: '企业', value: '02' },
  { name: '事业单位', value: '04' },
]
answer<typeof api.getMerchantType>('GET /saas_merchant/getMerchantType', () => companyTypes)

answer<typeof api.getMerchantInfo>('GET /saas_merchant/getMerchantInfo', ({ member }) => {
  const record = intakes.saved[member.member_id]?.record
  if (!record) return null
  // Add the name of each region: `city` for `city_id`.
  const regionFields = Object.keys(record).filter(field => /(provi.?ce|city|area)_id$/.test(field))
  const regionNames = regionFields.map(field => [
    field.replace(/_id$/, ''),
    areaName(record[field]),
  ])
  // Region names are spread after the record, so they win over stored fields of the same name. The
  // type name is looked up by value: '02' gives 企业, an unknown value gives undefined.
  return {
    ...record,
    ...Object.fromEntries(regionNames),
    merchant_type_name: companyTypes.find(({ value }) => value === record.merchant_type)?.name,
  }
})
answer<typeof api.saveMerchant>(
  'POST /saas_merchant/saveMerchant',
  ({ member, params }) => {
    demand(params.business_types, '请选择业务类型')
    demand(/^1\d{10}$/.test(params.phone), '手机号格式不正确')
    saveIntake(member.member_id, params, 'review')
  },
  { msg: '提交成功' },
)

answer<typeof api.verifyIsMerchant>(
  'GET /saas_merchant/verifyIsMerchant',
  ({ member }) => intakes.saved[member.member_id]?.review ?? null,
)
answer<typeof api.getSignPhone>(
  'GET /saas_merchant/getSignPhone',
  ({ member }) => intakes.saved[member.member_id]?.record.phone ?? member.mobile,
)
answer<typeof api.businessOpen>(
  'POST /saas_merchant/businessOpen',
  ({ member }) => {
    const { review } = intakes.saved[member.member_id] ?? refuse('请先提交商户入件')
    demand(review.status === 2 && review.business_status === 0, '当前状态不能开通业务')
    // This ends the condition above, so a second call is refused.
    review.business_status = 1
  },
  { msg: '业务信息已提交' },
)

answer('PUT /sandbox/intake', ({ member: { member_id }, params: { stage } }) => {
  demand(Object.hasOwn(intakeStages, stage), `stage: ${Object.keys(intakeStages).join(', ')}`)
  const saved = intakes.saved[member_id]
  const detail = intakes.details[member_id]
  // Saving the same record again changes only its stage. A member with neither record nor details
  // is left as is.
  if (saved) saveIntake(member_id, saved.record, stage)
  if (detail) saveMerchantDetail(member_id, detail, stage)
})
