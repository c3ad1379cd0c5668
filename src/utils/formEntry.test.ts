import { expect, it } from 'vitest'
import { parseEntry, serializeEntry } from './formEntry'

it.each([
  ['FormIdentityPrivacy', '330106199001011238', '330106199001011238'],
  ['FormMobile', '013800138000', '013800138000'],
  ['FormInput', 'true', 'true'],
  ['FormInput', '"12"', '12'],
  ['FormNumber', '"12"', '"12"'],
  ['FormIdentity', '33010619900101123X', '33010619900101123X'],
  ['FormCheckbox', '["甲","乙"]', ['甲', '乙']],
  ['FormAddress', '{"area":"杭州"}', { area: '杭州' }],
  ['FormTextarea', '[未完', '[未完'],
])('reads a stored %s %s', (kind, stored, value) => expect(parseEntry(kind, stored)).toEqual(value))

it.each([
  ['FormInput', '[1]'],
  ['FormInput', '"a" {'],
  ['FormIdentity', '330106199001011238'],
  ['FormIdentityPrivacy', '330106199001011238'],
  ['FormNumber', '007'],
])('returns an entered value unchanged after it was stored: %s %s', (kind, value) =>
  expect(parseEntry(kind, serializeEntry(kind, value))).toBe(value),
)
