import { expect, it } from 'vitest'
import { dropIndex } from './dropIndex'

// Each row has three pictures, which are 100 pixels apart.
it.each([
  { drag: 'a little', from: 0, right: 30, down: -30, count: 9, to: 0 },
  { drag: 'half a picture to the right', from: 0, right: 50, down: 0, count: 9, to: 1 },
  {
    drag: 'half a picture to the left, which is not enough',
    from: 1,
    right: -50,
    down: 0,
    count: 9,
    to: 1,
  },
  { drag: 'to the right and down', from: 0, right: 100, down: 100, count: 9, to: 4 },
  { drag: 'beyond the first picture', from: 8, right: -900, down: -900, count: 9, to: 0 },
  { drag: 'to an empty place', from: 3, right: 100, down: 100, count: 4, to: 3 },
])(
  'finds the index where a dragged picture is dropped: $drag',
  ({ from, right, down, count, to }) => {
    expect(dropIndex(from, right, down, count)).toBe(to)
  },
)
