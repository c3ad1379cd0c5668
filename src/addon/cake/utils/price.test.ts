import { expect, it } from 'vitest'
import { cutToFen, lineTotal } from './price'

it.each([
  ['19.99', 1, 19.99, '19.99'],
  [19.99, 3, 59.97, '59.97'],
  ['33.333', 3, 99.999, '99.99'],
  [88, 1, 88, '88.00'],
])('%s times %i is sent as %d and displayed as %s', (price, num, total, shown) => {
  expect([lineTotal(price, num), cutToFen(lineTotal(price, num))]).toEqual([total, shown])
})
