import { buildSettings } from '@/config/settings'
import type { HttpRequest } from './http'
import { isPhone } from './system'

/**
 * The web view's own `fetch` and `XMLHttpRequest`. The phone's shell replaces them, and keeps the
 * originals under these names. Its replacements transfer each request and response as a whole, and
 * files as text.
 */
const { CapacitorWebFetch: ownFetch, CapacitorWebXMLHttpRequest: ownRequest } = globalThis as {
  CapacitorWebFetch?: typeof fetch
  CapacitorWebXMLHttpRequest?: { fullObject: typeof XMLHttpRequest }
}
/**
 * A harmless read to test whether the server admits the app, because the actual request must not be
 * sent twice.
 */
const harmless = `${buildSettings.APP_BASE_URL}/qelt_ai/chat_groups?page=1&limit=1`
let isAdmitted = false

/**
 * Returns the web view's own request functions if the server admits the app's origin, otherwise
 * undefined. Also undefined in a browser, where nothing has replaced them.
 */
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

/**
 * Maximum size in MB of a file sent as text. This needs up to eight times its size in memory, and
 * phones often allow an app no more than 192 MB.
 */
const mostAsText = 20

/** Uploads a form that contains files. */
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
    // Offline, the test request fails even if the server would admit the app, so the file's size
    // may not be the problem.
    if (!navigator.onLine) throw new Error('offline')
    return JSON.stringify({ code: 0, msg: `文件不能超过${mostAsText}M，请压缩后重试` })
  }
  // Use `XMLHttpRequest`, because `fetch` does not report the progress of an upload.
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
