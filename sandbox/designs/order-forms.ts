/*
 * Registers two forms on import. `form` numbers the fields field0, field1 and so on by position,
 * so inserting one shifts the ids after it; a field's own properties override the defaults, as
 * `required: true` does.
 */
import { designs } from './index'

/** Returns the design of a form that buyers fill in with their order. */
const form = (id: number, title: string, ...fields: object[]) => ({
  id,
  title,
  value: JSON.stringify({
    global: { title },
    value: fields.map((field, index) => ({
      id: `field${index}`,
      componentName: 'FormInput',
      style: 'style-2',
      margin: { top: 0, bottom: 0, both: 0 },
      field: { required: false, remark: '', placeholder: '', value: '', ...field },
    })),
  }),
})
Object.assign(designs, {
  FORM_ENGRAVING: form(140, '刻字', {
    name: '刻字内容',
    required: true,
    placeholder: '最多八个字',
  }),
  FORM_CARD: form(141, '贺卡', { name: '收花人', required: true }, { name: '贺卡留言' }),
})
