import { expect, it } from 'vitest'
import { trackUntouchedFields } from './trackUntouchedFields'

it('fills only fields that are unchanged since the request, and never clears a field', () => {
  const form = {
    name: '',
    region: [1],
    sex: '男',
    mobile: undefined as string | undefined,
    number: '330106',
  }
  const fill = trackUntouchedFields(form)
  form.name = 'typed by the member'
  form.region.push(2)
  fill({ name: '李栖', region: [3], sex: '女', mobile: '13800138000', number: '' })
  expect(form).toEqual({
    // Changed by the member.
    name: 'typed by the member',
    region: [1, 2],
    // Not changed by the member, so filled from the response.
    sex: '女',
    mobile: '13800138000',
    // Empty in the response, so the form keeps its own value.
    number: '330106',
  })
})

it('fills fields that depend on each other only if the member has changed none of them', () => {
  const form = { isUnlimited: 0, end: '', begin: '' }
  const dependentFields = ['isUnlimited', 'end'] as const
  const fill = trackUntouchedFields(form, [...dependentFields])
  form.end = '2040-05-18'
  fill({ isUnlimited: 1, begin: '2020-05-18' })
  expect(form).toEqual({ isUnlimited: 0, end: '2040-05-18', begin: '2020-05-18' })
})
