/** The phone's shell hands over whole replies only. The web view's own fetch reads one while it grows, where the server admits it. */
const { CapacitorWebFetch: ownFetch } = globalThis as { CapacitorWebFetch?: typeof fetch }
let isAdmitted = false

interface Question {
  header: Record<string, string>
  data: object
  /** An address that may be asked at any time: it tells whether the server admits the web view. The question itself is sent once. */
  harmless: string
  onText(text: string): void
}

/** Sends JSON and hands on the reply's text as it arrives, for as long as that takes. */
export async function sendAndListen(url: string, { header, data, harmless, onText }: Question) {
  if (ownFetch && !isAdmitted)
    isAdmitted = await ownFetch(harmless, { headers: header, cache: 'no-store' }).then(
      () => true,
      () => false,
    )
  const { body } = await (isAdmitted ? ownFetch! : fetch)(url, { method: 'POST', headers: header, body: JSON.stringify(data) })
  const reader = body!.getReader()
  const decoder = new TextDecoder()
  for (let piece = await reader.read(); !piece.done; piece = await reader.read()) onText(decoder.decode(piece.value, { stream: true }))
}
