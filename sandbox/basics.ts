/** Functions that reset the in-memory state to its initial data. `resetSandbox` calls them. */
const seeds: (() => void)[] = []
export function seeded<T extends object>(seed: () => T): T {
  const state = seed()
  seeds.push(() => {
    for (const key of Object.keys(state)) delete state[key as keyof T]
    Object.assign(state, seed())
  })
  return state
}
/** Adds initial data to the state of another module, now and after every reset. */
export function addSeed(seed: () => void) {
  seed()
  seeds.push(seed)
}
export const resetSandbox = () => seeds.forEach(seed => seed())

/** Ends a request with an error message for the member. */
export class Refusal extends Error {
  constructor(
    message: string,
    readonly code = 0,
  ) {
    super(message)
  }
}
export function refuse(message: string, code = 0): never {
  throw new Refusal(message, code)
}
export function demand(condition: unknown, message: string, code = 0): asserts condition {
  if (!condition) refuse(message, code)
}

/**
 * Returns the Unix time `days` ago. Initial data use it, so that their dates never look outdated.
 */
export const daysAgo = (days: number) => Math.floor(Date.now() / 1000) - days * 86400
/** Formats a Unix time as `YYYY-MM-DD HH:mm:ss` in China's time zone. */
export const dateText = (unix: number) =>
  new Date((unix + 8 * 3600) * 1000).toISOString().slice(0, 19).replace('T', ' ')
/** Returns the date `days` from today as `YYYY-MM-DD`. */
export const dateInDays = (days: number) => dateText(daysAgo(-days)).slice(0, 10)

/** Parses a table in a template string: one row per line, with "|" between the columns. */
export const parseTable = (table: string): string[][] =>
  table
    .trim()
    .split('\n')
    .map(row => row.trim().split('|'))

let keyCount = 0
export function randomKey() {
  keyCount++
  const randomPart = Math.random().toString(36).slice(2, 10)
  return `${Date.now().toString(36)}${keyCount.toString(36)}${randomPart}`
}

/**
 * Returns the number of an order. With 24 digits, it is longer than a `Number` can hold: converted to
 * a `Number`, all order numbers would be equal.
 */
export const orderNumber = (order_id: number) =>
  `2026010100000000${String(order_id).padStart(8, '0')}`
