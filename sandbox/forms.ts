/*
 * Keeps the forms that members filled in and answers requests to add, change and read them. Sample
 * records and submitted ones both pass through keep, which rebuilds the entries from the form's
 * design. The records share one list, and a member reaches a record only if its member_id matches.
 */
import type { DiyItem } from '../src/api/diy'
import type { DiyFormRecord, FilledForm } from '../src/api/diyForm'
import { api, demand, ok, params, refuse, seeded } from './core'
import { designs } from './diy'
import './designs/form'
import { signedInMember, type Member } from './member'

/**
 * The keys must equal the component IDs in the design of form 102, because keep matches by ID. A
 * required field without a value here would make the seeding itself fail.
 */
const stored: Record<string, unknown> = {
  FormInput: '岚小栖',
  FormMobile: '13800138000',
  FormRadio: '下午场',
  FormCheckbox: ['手作', '美食'],
  FormPrivacyPop: '0571-88001234',
  FormIdentityPrivacy: '330106199001011248',
  FormImage: [{ name: 'mug.png', url: 'upload/goods/mug.png' }, { name: 'plant.png', url: 'upload/goods/plant.png' }],
}
/** Filled forms; the orders of other areas may name one by its `record_id`. */
export const formRecords = seeded(() => ({
  list: [701, 702].map((record_id, at): DiyFormRecord & { member_id: number } => ({
    record_id,
    member_id: 1001 + at,
    form_id: 102,
    recordsFieldList: keep({ form_id: 102, recordsFieldList: Object.entries(stored).map(([field_key, value]) => ({ field_key, field_value: JSON.stringify(value) })) }),
  })),
}))

/** The entries as they are stored: only what the form asks for, and all that it demands. */
function keep({ form_id, recordsFieldList }: FilledForm): DiyFormRecord['recordsFieldList'] {
  // The design's value is JSON text. Searching it for a string that starts with Form tells forms
  // from other designs, which are refused as if they did not exist.
  const design = Object.values(designs).find(({ id }) => id === Number(form_id)) as { value: string; status?: number } | undefined
  demand(design && design.value.includes('"Form'), '表单不存在')
  // A design without a status counts as open; only 0 closes it.
  demand(design.status !== 0, '表单已关闭')
  const items: DiyItem[] = JSON.parse(design.value).value.filter((item: DiyItem) => item.field)
  // Walks the design and not the submission, so entries with unknown keys are dropped, and name
  // and type come from the design. An unanswered optional field is stored as an empty string.
  return items.map(({ id, componentName, field }) => {
    const field_value = recordsFieldList.find(({ field_key }) => field_key === id)?.field_value ?? ''
    demand(field_value || !field.required, `请填写${field.name}`)
    return { field_key: id, field_name: field.name, field_type: componentName, field_value }
  })
}
/**
 * Another member's record gives the same refusal as one that does not exist.
 */
const ownRecord = (member: Member, id: unknown) =>
  formRecords.list.find(({ record_id, member_id }) => record_id === Number(id) && member_id === member.member_id) ?? refuse('表单记录不存在')

api.post('/diy/form/record', async c => {
  const { member_id } = signedInMember(c)
  const form = (await params(c)) as FilledForm
  // The samples 701 and 702 make 703 the first new ID. The list must not be empty, as Math.max of
  // nothing is -Infinity.
  const record_id = Math.max(...formRecords.list.map(one => one.record_id)) + 1
  formRecords.list.push({ record_id, member_id, form_id: Number(form.form_id), recordsFieldList: keep(form) })
  return ok(c, { record_id })
})
api.put('/diy/form/record', async c => {
  const form = (await params(c)) as FilledForm & { record_id: number }
  const record = ownRecord(signedInMember(c), form.record_id)
  // The stored form_id overrides the one sent, so a change cannot move the record to another form.
  // If keep refuses, the old entries stay.
  record.recordsFieldList = keep({ ...form, form_id: record.form_id })
  return ok(c, { record_id: record.record_id })
})
api.get('/diy/form/record', async c => {
  // Takes the owner's ID out of the reply.
  const { member_id: _, ...record } = ownRecord(signedInMember(c), (await params(c)).record_id)
  return ok(c, record)
})
