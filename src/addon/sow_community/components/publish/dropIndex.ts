const columnCount = 3
/** Distance between neighbouring pictures, in pixels. */
const tileDistance = 100
/** A picture that was dragged no further than this stays in its place. */
const tolerance = 30

const clamp = (value: number, max: number) => Math.min(Math.max(value, 0), max)

/**
 * Returns the index at which a dragged picture was dropped. `right` and `down` are the distances in
 * pixels from its old position, which has the index `from`.
 */
export function dropIndex(from: number, right: number, down: number, count: number): number {
  const hasMoved = Math.abs(right) > tolerance || Math.abs(down) > tolerance
  if (!hasMoved) return from
  const oldRow = Math.floor(from / columnCount)
  const oldColumn = from % columnCount
  const lastRow = Math.floor((count - 1) / columnCount)
  const row = clamp(oldRow + Math.round(down / tileDistance), lastRow)
  const column = clamp(oldColumn + Math.round(right / tileDistance), columnCount - 1)
  const index = row * columnCount + column
  return index < count ? index : from
}
