import { buildSettings as settings } from '@/config/settings'
import { translate } from '@/locale'
import { send, type HttpFailure, type HttpRequest } from '@/platform/http'
import { showToast } from '@/platform/messages'

/** The body of every reply: code 1 is success, 0 and 400 carry a message for the member. */
export interface ApiReply<T = any> {
  code: number | string
  msg: string
  data: T
}

/** A page of a list. */
export interface PagedData<Row> {
  data: Row[]
  total: number
  current_page: number
  last_page: number
}

export interface RequestOptions {
  /** The server's message on code 0 and 400; on unless `false`. */
  showErrorMessage?: boolean
  /** The server's message on code 1; off unless `true`. */
  showSuccessMessage?: boolean
  /** No message at all: for what the member did not ask for. */
  silent?: boolean
  /** Goes out in place of the member's present token. */
  token?: string
  timeout?: number
}

/** What the road needs from above; `main.ts` hands it in. */
export interface Session {
  token(): string
  /** A reply refused the token that its request carried, or found the site closed. */
  onAuthError(code: number, token: string): void
}
let session: Session = { token: () => '', onAuthError: () => {} }
export const connectSession = (given: Session) => (session = given)

function explain(failure: HttpFailure | string) {
  const text = typeof failure === 'string' ? 'baseUrlError' : { 'request:fail': 'requestFail', 'request:fail url not in domain list': 'notInDomainList' }[failure.errMsg]
  if (text) showToast(settings.APP_BASE_URL + translate(text))
}

async function request<T>(path: string, call: HttpRequest, options: RequestOptions): Promise<ApiReply<T>> {
  const token = options.token ?? session.token()
  const header: Record<string, string> = {
    [settings.REQUEST_HEADER_SITEID_KEY]: settings.SITE_ID,
    [settings.REQUEST_HEADER_CHANNEL_KEY]: 'app',
  }
  if (token) header[settings.REQUEST_HEADER_TOKEN_KEY] = token

  let reply: ApiReply<T> | string
  try {
    reply = await send(`${settings.APP_BASE_URL}/${path}`, { ...call, header, timeout: options.timeout })
  } catch (failure) {
    if (!call.form && !options.silent) explain(failure as HttpFailure)
    throw failure
  }
  if (typeof reply === 'string' || !reply) {
    if (!options.silent) explain(String(reply))
    throw reply
  }
  const code = Number(reply.code)
  if (code === 1) {
    if (options.showSuccessMessage) showToast(reply.msg)
    return reply
  }
  if (code === 0 || code === 400) {
    if (options.showErrorMessage !== false && !options.silent) showToast(reply.msg)
  } else session.onAuthError(code, token)
  throw reply
}

type Params = Record<string, any>

/** The main road to the API server. A call succeeds only when the reply's `code` is 1; else it rejects with the reply. */
export const requestClient = {
  get: <T = any>(path: string, data: Params = {}, options: RequestOptions = {}) => request<T>(path, { method: 'GET', data }, options),
  post: <T = any>(path: string, data: Params = {}, options: RequestOptions = {}) => request<T>(path, { method: 'POST', data }, options),
  put: <T = any>(path: string, data: Params = {}, options: RequestOptions = {}) => request<T>(path, { method: 'PUT', data }, options),
  delete: <T = any>(path: string, data: Params = {}, options: RequestOptions = {}) => request<T>(path, { method: 'DELETE', data }, options),
  upload<T = any>(path: string, { file, name = 'file', ...fields }: { file: Blob; name?: string } & Params, options: RequestOptions = {}) {
    const form = new FormData()
    for (const [key, value] of Object.entries(fields)) form.append(key, String(value))
    form.append(name, file)
    return request<T>(path, { method: 'POST', form }, options)
  },
}

/** The message of a failed call, whatever kind of failure it was. */
export const failureText = (failure: unknown, otherwise = '网络异常，请重试') =>
  (failure as ApiReply | undefined)?.msg || otherwise
