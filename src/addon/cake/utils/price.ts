/** The partner's prices may have more than two decimals, so fen will not do; a product has as many as its price. */
export const lineTotal = (price: number | string, num: number) =>
  Number(((Number(price) || 0) * num).toFixed(String(price).split('.')[1]?.length ?? 0))

/** Cut, not rounded, to two decimals. */
export function cutToFen(yuan: number) {
  const [whole, decimals = ''] = String(yuan).split('.')
  return `${whole}.${decimals.padEnd(2, '0').slice(0, 2)}`
}
