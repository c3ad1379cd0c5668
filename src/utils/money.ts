/** Yuan, as number or text, in whole fen. Amounts are only ever added and multiplied in fen. */
export function toFen(yuan: number | string | null | undefined): number {
  return Math.round(Number(yuan || 0) * 100) || 0
}

/** Yuan with two decimals. */
export const fromFen = (fen: number) => (fen / 100).toFixed(2)

/** What a member can spend: their balance stands in two accounts. */
export const balanceOf = (member?: { balance: number | string; money: number | string } | null) =>
  fromFen(toFen(member?.balance) + toFen(member?.money))

/** For display after "￥"; what is no number shows as 0.00. */
export const formatMoney = (yuan: number | string | null | undefined) => fromFen(toFen(yuan))

/** 200积分, 200积分+9.90元 */
export const formatPoints = (point: number | string, yuan?: number | string) =>
  `${point}积分${toFen(yuan) ? `+${formatMoney(yuan)}元` : ''}`
