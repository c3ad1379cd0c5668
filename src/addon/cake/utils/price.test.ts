import { expect, it } from 'vitest'
import { cutToFen, lineTotal } from './price'

it.each([
  { price: '19.99', count: 1, total: 19.99, displayed: '19.99' },
  { price: 19.99, count: 3, total: 59.97, displayed: '59.97' },
  { price: '33.333', count: 3, total: 99.999, displayed: '99.99' },
  { price: 88, count: 1, total: 88, displayed: '88.00' },
])(
  'multiplies a price without rounding errors, and truncates the displayed total: $price × $count',
  ({ price, count, total, displayed }) => {
    expect(lineTotal(price, count)).toBe(total)
    expect(cutToFen(total)).toBe(displayed)
  },
)
