import { expect, it } from 'vitest'
import { trackUntouchedFields } from './trackUntouchedFields'

it('fills only fields that are unchanged since the request, and never clears a field', () => {
  const form = {
    name: '',
    number: '330106',
    sex: '男',
    region: [1],
    mobile: undefined as string | undefined,
  }
  const fill = trackUntouchedFields(form)
  form.name = '李兰'
  form.region.push(2)
  fill({ name: '李栖', number: '', sex: '女', region: [3], mobile: '13800138000' })
  expect(form).toEqual({
    name: '李兰',
    number: '330106',
    sex: '女',
    region: [1, 2],
    mobile: '13800138000',
  })
})

it('fills joined fields only if none of them has changed', () => {
  const form = { isForEver: 0, end: '', begin: '' }
  const fill = trackUntouchedFields(form, ['isForEver', 'end'])
  form.end = '2040-05-18'
  fill({ isForEver: 1, begin: '2020-05-18' })
  expect(form).toEqual({ isForEver: 0, end: '2040-05-18', begin: '2020-05-18' })
})
