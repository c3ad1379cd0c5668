const between = (low: number, value: number, high: number) => Math.min(Math.max(value, low), high)

/**
 * Returns the index at which a dragged picture was dropped. Each row has three pictures, about 100
 * px apart.
 */
export function landing(from: number, x: number, y: number, count: number): number {
  if (Math.abs(x) <= 30 && Math.abs(y) <= 30) return from
  const row = between(0, Math.floor(from / 3) + Math.round(y / 100), Math.floor((count - 1) / 3))
  const column = between(0, (from % 3) + Math.round(x / 100), 2)
  const to = row * 3 + column
  return to < count ? to : from
}
