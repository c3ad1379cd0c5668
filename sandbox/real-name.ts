import type * as api from '../src/addon/saas_supply_chain/api/realName'
import type { ocrIdCard, RealNameInfo } from '../src/api/seller'
import { answer } from './answer'
import { areaNames } from './app/areas'
import { demand, refuse } from './basics'
import { idCard, realNameOf, realNames } from './state/realNames'

answer<typeof api.verifyExistRealName>(
  'GET /saas_merchant/verifyExistRealName',
  ({ member, params }) => (realNameOf(member, params.certificate_type) ? 1 : 0),
)
answer<typeof api.getRealNameInfo>('GET /saas_merchant/getRealNameInfo', ({ member, params }) => {
  const record = realNameOf(member, params.certificate_type) ?? refuse('尚未实名认证')
  return { ...record, ...areaNames(record) }
})
answer<typeof api.realNameSave>('POST /saas_merchant/realNameSave', ({ member, params }) => {
  const form = params as RealNameInfo
  demand(form.real_name && form.id_card && form.back_image, '请上传身份证正反面照片')
  const stored = realNameOf(member, form.certificate_type)
  demand(String(stored?.id ?? '') === String(form.id), '实名信息已存在')
  if (stored) Object.assign(stored, form)
  else realNames.list.push({ ...form, id: realNames.list.length + 1, member_id: member.member_id })
})
answer<typeof ocrIdCard>('POST /saas_common/ocr/idCard', ({ params: { image_url, type } }) => {
  demand(image_url, '图片识别失败')
  const { name, num, address, sex, start_date, end_date } = idCard
  return type === 'face' ? { name, num, address, sex } : { start_date, end_date }
})
