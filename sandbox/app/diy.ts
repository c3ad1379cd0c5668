import type * as pages from '../../src/api/diy'
import type * as api from '../../src/api/diyForm'
import { answer } from '../answer'
import { demand, refuse, seeded } from '../basics'
import { designs, toDiyPage } from '../designs'
import '../designs/form'
import { picture } from '../pictures'
import type { Member } from '../state/members'
import { orders } from '../state/orders'
import { onboardingOf } from '../state/sellers'
import { supplierOf } from '../state/suppliers'

/** Returns the values of the placeholders in page layouts, such as {supply}. */
function placeholderValues(origin: string, member?: Member) {
  const warningLevel = (member && supplierOf(member).warningLevel) ?? '50'
  const entryName = (type: string) =>
    member && onboardingOf(member, type)?.sign_status === 2 ? '管理' : '入驻'
  return {
    host: new URL(origin).host,
    tipPersent: parseInt(warningLevel, 10),
    supply: entryName('supply'),
    locallife: entryName('locallife'),
  }
}
answer<typeof pages.getDiyInfo>(
  'GET /diy/diy',
  ({ params: { name, id }, origin, member }) => {
    const design = designs[name] ?? Object.values(designs).find(other => String(other.id) === id)
    const page = toDiyPage(design)
    let { value } = page
    for (const [placeholder, text] of Object.entries(placeholderValues(origin, member)))
      value = value.replaceAll(`{${placeholder}}`, String(text))
    return { ...page, value }
  },
  { visitor: true },
)
answer('GET /diy/share', () => [], { visitor: true })
answer(
  'GET /weapp/getMsgJumpPath',
  ({ params }) => {
    const order =
      orders.list.find(({ order_no }) => order_no === params.out_trade_no) ?? refuse('订单不存在')
    return { path: `addon/saas_supply_chain/pages/payment/detail?order_id=${order.order_id}` }
  },
  { visitor: true },
)

// ---- forms ----

const demoEntries: Record<string, unknown> = {
  FormInput: '岚小栖',
  FormMobile: '13800138000',
  FormRadio: '下午场',
  FormCheckbox: ['手作', '美食'],
  FormPrivacyPop: '0571-88001234',
  FormIdentityPrivacy: '330106199001011248',
  FormImage: [
    { name: '陶杯.png', url: picture('goods', '☕') },
    { name: '绿植.png', url: picture('goods', '🪴') },
  ],
}
const seedRecord = (
  record_id: number,
  member_id: number,
  form_id: number,
  entries: Record<string, unknown>,
): api.DiyFormRecord & { member_id: number } => ({
  record_id,
  member_id,
  form_id,
  recordsFieldList: validateForm({
    form_id,
    recordsFieldList: Object.entries(entries).map(([field_key, value]) => ({
      field_key,
      field_value: JSON.stringify(value),
    })),
  }),
})
/** Submitted forms. Orders refer to their form by its `record_id`. */
export const formRecords = seeded(() => ({
  list: [
    seedRecord(701, 1001, 102, demoEntries),
    seedRecord(702, 1002, 102, demoEntries),
    seedRecord(700, 1001, 104, {
      FormInput: '林小栖',
      FormDate: '1995-05-20',
      FormRadio: '教育',
      FormCheckbox: ['手作', '旅行'],
      FormTextarea: '工作日请放快递柜',
    }),
  ],
}))

/**
 * Validates a submitted form and returns the entries to store. Ignores fields that are not in the
 * form's design, and rejects the form if a required field is empty.
 */
function validateForm({
  form_id,
  recordsFieldList,
}: api.FilledForm): api.DiyFormRecord['recordsFieldList'] {
  const design = Object.values(designs).find(({ id }) => id === Number(form_id)) as
    | { value: string; status?: number }
    | undefined
  demand(design && design.value.includes('"Form'), '表单不存在')
  demand(design.status !== 0, '表单已关闭')
  const items: pages.DiyItem[] = JSON.parse(design.value).value.filter(
    (item: pages.DiyItem) => item.field,
  )
  return items.map(({ id, componentName, field }) => {
    const field_value =
      recordsFieldList.find(({ field_key }) => field_key === id)?.field_value ?? ''
    demand(field_value || !field.required, `请填写${field.name}`)
    return { field_key: id, field_name: field.name, field_type: componentName, field_value }
  })
}
const ownRecord = (member: Member, id: unknown) =>
  formRecords.list.find(
    ({ record_id, member_id }) => record_id === Number(id) && member_id === member.member_id,
  ) ?? refuse('表单记录不存在')

/** Stores a submitted form and returns the ID of its record. */
export function storeForm({ member_id }: Member, form: api.FilledForm): number {
  const record_id = Math.max(...formRecords.list.map(record => record.record_id)) + 1
  formRecords.list.push({
    record_id,
    member_id,
    form_id: Number(form.form_id),
    recordsFieldList: validateForm(form),
  })
  return record_id
}
answer<typeof api.addDiyFormRecord>('POST /diy/form/record', ({ member, params }) => ({
  record_id: storeForm(member, params as api.FilledForm),
}))
answer<typeof api.updateDiyFormRecord>('PUT /diy/form/record', ({ member, params }) => {
  const record = ownRecord(member, params.record_id)
  record.recordsFieldList = validateForm({
    form_id: record.form_id,
    recordsFieldList: params.recordsFieldList,
  })
  return { record_id: record.record_id }
})
answer<typeof api.getDiyFormRecord>('GET /diy/form/record', ({ member, params }) => {
  const { member_id: _, ...record } = ownRecord(member, params.record_id)
  return record
})
