import { expect, it } from 'vitest'
import { dropIndex } from './dropIndex'

it.each([
  [{ from: 0, by: [30, -30], of: 9 }, 0],
  [{ from: 0, by: [50, 0], of: 9 }, 1],
  [{ from: 1, by: [-50, 0], of: 9 }, 1],
  [{ from: 0, by: [100, 100], of: 9 }, 4],
  [{ from: 8, by: [-900, -900], of: 9 }, 0],
  [{ from: 3, by: [100, 100], of: 4 }, 3],
])('finds the index where a dragged picture is dropped: %o', ({ from, by: [x, y], of }, to) => {
  expect(dropIndex(from, x, y, of)).toBe(to)
})
