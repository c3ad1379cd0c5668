import { isGatewayFailure } from './http'
import { findWebViewClient } from './upload'

interface StreamRequest {
  header: Record<string, string>
  data: object
  onText(text: string): void
}

/** Sends JSON and passes on the text of the response as it arrives. There is no timeout. */
export async function postAndStream(url: string, { header, data, onText }: StreamRequest) {
  const webView = await findWebViewClient(header)
  const fetchStream = webView?.fetch ?? fetch
  const response = await fetchStream(url, {
    method: 'POST',
    headers: header,
    body: JSON.stringify(data),
  })
  if (isGatewayFailure(response.status)) throw new Error(`no answer: ${response.status}`)
  const reader = response.body!.getReader()
  const decoder = new TextDecoder()
  for (let chunk = await reader.read(); !chunk.done; chunk = await reader.read())
    onText(decoder.decode(chunk.value, { stream: true }))
}
