import { expect, it } from 'vitest'
import { addToColumns } from './columns'

/**
 * Creates cards from the height-to-width ratios of their covers. A card with a square cover is
 * 224.5 high, including its texts.
 */
const cards = (...heights: (number | '')[]) =>
  heights.map((height, id) => ({
    id,
    content_cover_width: height && 100,
    content_cover_height: height && height * 100,
  }))
const ids = (columns: { id: number }[][]) => columns.map(column => column.map(({ id }) => id))

it.each([
  ['one post', cards(1), [[0], []]],
  ['two posts of very different height', cards(4, 1), [[0], [1]]],
  [
    'posts with a long first column, which passes its last ones on',
    cards(3, 1, 1, 1, 1, 1),
    [
      [0, 2],
      [1, 3, 5, 4],
    ],
  ],
  [
    'posts with an unknown cover size, which are not balanced',
    cards(3, 1, '', 1, 1, 1),
    [
      [0, 2, 4],
      [1, 3, 5],
    ],
  ],
])('splits %s', (_, posts, expected) =>
  expect(ids(addToColumns([[], []], posts))).toEqual(expected),
)

it('adds the next page below the existing posts', () => {
  const [left, right] = addToColumns([[], []], cards(1, 1))
  expect(
    ids(
      addToColumns(
        [left, right],
        cards(1, 1, 1).map(card => ({ ...card, id: card.id + 10 })),
      ),
    ),
  ).toEqual([
    [0, 10, 12],
    [1, 11],
  ])
})
