import { buildSettings } from '@/config/settings'
import type { HttpRequest } from './http'
import { isPhone } from './system'

/** The phone's shell carries whole requests and replies, and files as text. The web view's own ways, which it keeps under these names, do neither. */
const { CapacitorWebFetch: ownFetch, CapacitorWebXMLHttpRequest: ownRequest } = globalThis as {
  CapacitorWebFetch?: typeof fetch
  CapacitorWebXMLHttpRequest?: { fullObject: typeof XMLHttpRequest }
}
/** May be asked at any time. What matters is sent once. */
const harmless = `${buildSettings.APP_BASE_URL}/qelt_ai/chat_groups?page=1&limit=1`
let isAdmitted = false

/** The web view's own ways, where the server admits the app's origin; nothing in a browser, which has no others. */
export async function ownWays(header: Record<string, string>) {
  if (!ownFetch || !ownRequest) return
  isAdmitted ||= await ownFetch(harmless, {
    headers: { 'Content-Type': 'application/json', ...header },
    cache: 'no-store',
  }).then(
    () => true,
    () => false,
  )
  return isAdmitted ? { fetch: ownFetch, XMLHttpRequest: ownRequest.fullObject } : undefined
}

/** In megabytes. As text a file takes up to eight times its size of the memory that a phone allows an app, often no more than 192. */
const mostAsText = 20

/** Sends a form with files in it. */
export async function upload(
  url: string,
  { header = {}, form, onProgress }: HttpRequest,
  { signal }: AbortController,
): Promise<string> {
  const own = await ownWays(header)
  signal.throwIfAborted()
  if (isPhone && !own) {
    const size = [...form!.values()].reduce(
      (sum, value) => sum + (value instanceof File ? value.size : 0),
      0,
    )
    if (size <= mostAsText * 1024 * 1024)
      return (await fetch(url, { method: 'POST', headers: header, body: form, signal })).text()
    // Without a line nobody knows whether the server would admit it.
    if (!navigator.onLine) throw new Error('offline')
    return JSON.stringify({ code: 0, msg: `文件不能超过${mostAsText}M，请压缩后重试` })
  }
  // Only the older kind of request tells how much is through.
  return new Promise((resolve, reject) => {
    const request = new (own?.XMLHttpRequest ?? XMLHttpRequest)()
    request.open('POST', url)
    for (const [name, value] of Object.entries(header)) request.setRequestHeader(name, value)
    request.upload.onprogress = ({ loaded, total }) =>
      total && onProgress?.(Math.floor((loaded / total) * 100))
    request.onload = () => resolve(request.responseText)
    request.onerror = reject
    signal.addEventListener('abort', () => request.abort())
    request.send(form)
  })
}
