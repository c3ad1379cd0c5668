import { isGatewayFailure } from './http'
import { ownWays } from './upload'

interface Question {
  header: Record<string, string>
  data: object
  onText(text: string): void
}

/** Sends JSON and passes on the text of the response as it arrives. There is no timeout. */
export async function sendAndListen(url: string, { header, data, onText }: Question) {
  const own = await ownWays(header)
  const { body, status } = await (own?.fetch ?? fetch)(url, {
    method: 'POST',
    headers: header,
    body: JSON.stringify(data),
  })
  if (isGatewayFailure(status)) throw new Error(`no answer: ${status}`)
  const reader = body!.getReader()
  const decoder = new TextDecoder()
  for (let piece = await reader.read(); !piece.done; piece = await reader.read())
    onText(decoder.decode(piece.value, { stream: true }))
}
