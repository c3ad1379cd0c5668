import { type Context, Hono } from 'hono'

/** State that lives in memory; `resetSandbox` puts it back to its seed. */
const seeds: (() => void)[] = []
export function seeded<T extends object>(seed: () => T): T {
  const state = seed()
  seeds.push(() => {
    for (const key of Object.keys(state)) delete state[key as keyof T]
    Object.assign(state, seed())
  })
  return state
}
export const resetSandbox = () => seeds.forEach(seed => seed())

/** Ends a request with a message for the member. */
export class Refusal extends Error {
  constructor(message: string, readonly code = 0) {
    super(message)
  }
}
export function refuse(message: string, code = 0): never {
  throw new Refusal(message, code)
}
export function demand(condition: unknown, message: string, code = 0): asserts condition {
  if (!condition) refuse(message, code)
}

export const ok = (c: Context, data: unknown = null, msg = '操作成功') => c.json({ code: 1, msg, data })

/** Query and body as one record; `data[page]=1` becomes `{ data: { page: '1' } }`. */
export async function params(c: Context): Promise<Record<string, any>> {
  const all: Record<string, any> = {}
  for (const [name, value] of Object.entries(c.req.query())) {
    const path = name.split(/\[|\]\[|\]/).filter(Boolean)
    const last = path.pop()!
    const inner = path.reduce((record, key) => (record[key] ??= {}), all)
    inner[last] = value
  }
  const isJson = c.req.header('content-type')?.includes('json')
  return { ...all, ...(isJson ? await c.req.json().catch(() => ({})) : {}) }
}

/** One page of a list, by whatever names the page was asked for. */
export async function paged<Row>(c: Context, rows: Row[]) {
  const all = await params(c)
  const { page = 1, limit, size, page_size } = { ...all, ...all.data }
  const length = Number(limit ?? size ?? page_size ?? 10)
  const start = (Number(page) - 1) * length
  return { data: rows.slice(start, start + length), total: rows.length, current_page: Number(page), last_page: Math.max(1, Math.ceil(rows.length / length)) }
}

/** What the operator can switch while the sandbox runs: PUT /api/sandbox with any of these. */
export const site = seeded(() => ({ status: 1, is_pro_global: 1, is_reviewing: 0, agreement_show: 1 }))

export const api = new Hono()
// A closed site answers nothing but its own record.
api.use('*', async (c, next) => {
  const isOpen = site.status === 1 || /\/(site|sandbox|init)$/.test(c.req.path)
  demand(isOpen, site.status === 2 ? '站点不存在' : '站点已关闭', site.status === 2 ? 403 : 402)
  await next()
})

/** Times of the seeds are relative to now. */
export const daysAgo = (days: number) => Math.floor(Date.now() / 1000) - days * 86400
export const dateText = (unix: number) => new Date((unix + 8 * 3600) * 1000).toISOString().slice(0, 19).replace('T', ' ')

/** A picture of the image host: its name is the icon that it shows. */
export const picture = (kind: string, icon: string) => `upload/${kind}/${icon}.png`
