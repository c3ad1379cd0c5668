import { expect, it } from 'vitest'
import { parseEntry, serializeEntry } from './formEntry'

it.each([
  {
    rule: 'a number is text, so that it keeps all digits',
    kind: 'FormIdentityPrivacy',
    stored: '330106199001011238',
    value: '330106199001011238',
  },
  {
    rule: 'a number keeps its leading zero',
    kind: 'FormMobile',
    stored: '013800138000',
    value: '013800138000',
  },
  { rule: 'a word is text', kind: 'FormInput', stored: 'true', value: 'true' },
  { rule: 'quoted text is JSON', kind: 'FormInput', stored: '"12"', value: '12' },
  {
    rule: 'quoted text stays as it is in a field for numbers',
    kind: 'FormNumber',
    stored: '"12"',
    value: '"12"',
  },
  {
    rule: 'an identity number is plain text',
    kind: 'FormIdentity',
    stored: '33010619900101123X',
    value: '33010619900101123X',
  },
  { rule: 'a list is JSON', kind: 'FormCheckbox', stored: '["甲","乙"]', value: ['甲', '乙'] },
  {
    rule: 'a record is JSON',
    kind: 'FormAddress',
    stored: '{"area":"杭州"}',
    value: { area: '杭州' },
  },
  { rule: 'invalid JSON is text', kind: 'FormTextarea', stored: '[未完', value: '[未完' },
])('parses a stored entry: $rule', ({ kind, stored, value }) => {
  expect(parseEntry(kind, stored)).toEqual(value)
})

it.each([
  { kind: 'FormInput', value: '[1]' },
  { kind: 'FormInput', value: '"a" {' },
  { kind: 'FormIdentity', value: '330106199001011238' },
  { kind: 'FormIdentityPrivacy', value: '330106199001011238' },
  { kind: 'FormNumber', value: '007' },
])('returns an entered value unchanged after it was stored: $kind $value', ({ kind, value }) => {
  expect(parseEntry(kind, serializeEntry(kind, value))).toBe(value)
})
