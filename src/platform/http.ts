import { takeEarly } from './early'

export interface HttpRequest {
  method: 'GET' | 'POST' | 'PUT' | 'DELETE'
  header?: Record<string, string>
  data?: Record<string, any>
  /** Goes out as a form instead of JSON. */
  form?: FormData
  timeout?: number
  signal?: AbortSignal
}

/** No answer arrived. */
export interface HttpFailure {
  errMsg: string
}

/** Lists and records in bracket form: `data[page]=1`, `sku_ids[0][num]=2`. */
export function toQuery(data: Record<string, any> = {}): string {
  const pairs: string[] = []
  const add = (key: string, value: unknown) => {
    if (value === undefined || value === null) return
    if (typeof value === 'object') for (const [name, inner] of Object.entries(value)) add(`${key}[${name}]`, inner)
    else pairs.push(`${encodeURIComponent(key).replace(/%5B/g, '[').replace(/%5D/g, ']')}=${encodeURIComponent(String(value))}`)
  }
  for (const [key, value] of Object.entries(data)) add(key, value)
  return pairs.join('&')
}

/** The body as it came, whatever the status: JSON parsed, anything else as text. */
export async function send(url: string, { method, header, data, form, timeout = 60000, signal }: HttpRequest): Promise<any> {
  const inQuery = method === 'GET' || method === 'DELETE'
  if (inQuery) url += (url.includes('?') ? '&' : '?') + toQuery(data)
  let text: string
  try {
    text = await (takeEarly(url) ?? fetch(url, {
      method,
      headers: inQuery || form ? header : { 'Content-Type': 'application/json', ...header },
      body: inQuery ? undefined : (form ?? JSON.stringify(data ?? {})),
      signal: AbortSignal.any([AbortSignal.timeout(timeout), ...(signal ? [signal] : [])]),
    }).then(response => response.text()))
  } catch (error) {
    throw { errMsg: (error as Error).name === 'TimeoutError' ? 'request:fail timeout' : 'request:fail' } satisfies HttpFailure
  }
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}
