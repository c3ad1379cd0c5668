import { serverTime } from '@/utils/time'
import type { SeckillSession, SeckillSku } from '../api'

/** Returns the seconds since midnight in China, where the sale takes place. */
export function secondsOfDay() {
  const [hours, minutes, seconds] = serverTime().slice(11).split(':').map(Number)
  return hours * 3600 + minutes * 60 + seconds
}
export const isRunning = ({ status }: SeckillSession) => Number(status) === 2

/** Returns the session that a list shows first. `sessions` must be sorted by start time. */
export function firstSession(
  sessions: SeckillSession[],
  time_id?: string,
): SeckillSession | undefined {
  const running = sessions.filter(isRunning).at(-1)
  const wanted = time_id
    ? sessions.find(({ id }) => Number(id) === Number(time_id))
    : (running ??
      sessions.find(
        ({ status, start_time }) => Number(status) === 1 && start_time > secondsOfDay(),
      ))
  return wanted ?? running ?? sessions[0]
}

/** Button of the goods, by the status of their session. */
export const saleButtons: Record<string, { label: string; ground: string } | undefined> = {
  0: { label: '已结束', ground: 'list_end' },
  1: { label: '未开始', ground: 'list_not_started' },
  2: { label: '立即抢', ground: 'list_progress' },
}

export const stockOf = ({ sum_stock, order_num }: SeckillSku) =>
  Math.max(0, Number(sum_stock) - Number(order_num)) || 0

/** Returns the percentage sold. */
export function shareSold({ order_num, sum_stock }: SeckillSku) {
  const share = (Number(order_num) / Number(sum_stock)) * 100
  return (Number.isFinite(share) ? share : 0).toFixed(2)
}

/**
 * Fills in a share template: replaces the placeholders that the server knows with the texts of the
 * goods.
 */
export const fillTemplate = (
  template?: string,
  names?: Record<string, string>,
  words?: Record<string, string>,
) =>
  Object.entries(names ?? {}).reduce(
    (text, [key, name]) => text.split(`{{${name}}}`).join(words?.[key] ?? ''),
    template ?? '',
  )
