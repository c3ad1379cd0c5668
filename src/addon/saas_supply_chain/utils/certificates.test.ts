import { expect, it } from 'vitest'
import { fieldsOf } from './certificates'

it.each([
  [{ 经营期限: '长期', 营业期限: '2019年至2049年' }, 1, undefined],
  [{ 营业期限: '' }, 1, undefined],
  [{ 营业期限: '2019年06月18日至长期' }, 1, undefined],
  [{ 营业期限: '2019年06月18日至2049年06月17日 登记机关' }, 2, '2049年06月17日'],
  [{ 营业期限: '2019年06月18日至' }, undefined, undefined],
  [{}, undefined, undefined],
])('reads the validity period of a licence from %o', (reading, limit, end) => {
  const { businessLimit, businessEnd } = fieldsOf.licence(reading)
  expect([businessLimit, businessEnd]).toEqual([limit, end])
})

it('reads the place of business if a licence has no registered address, and treats an ID card without an end date as unlimited', () => {
  expect(fieldsOf.licence({ 住所: '', 经营场所: '文三路 1 号' })).toMatchObject({
    businessAddress: '文三路 1 号',
  })
  expect([fieldsOf.idBack({ 签发日期: '20200518' }).idLimit, fieldsOf.idBack({}).idLimit]).toEqual([
    1,
    undefined,
  ])
})
