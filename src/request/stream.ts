import { isGatewayFailure } from '@/platform/http'
import { sendAndListen } from '@/platform/stream'
import { handleReservedCode, mainClientSettings, type ApiReply } from './client'

/**
 * Parses complete lines of the assistant's streamed answer: each has a further piece of text, or
 * marks the end.
 */
export function parseChatChunk(chunk: string): { content?: string; isEnd?: boolean }[] {
  return chunk.split('\n').flatMap(line => {
    const said = line.replace(/^data:\s*/, '')
    if (!said.trim()) return []
    if (said === '[DONE]') return { isEnd: true }
    try {
      const content = JSON.parse(said)?.content
      return content ? { content: String(content) } : []
    } catch (error) {
      console.warn('解析流式数据失败:', error)
      return []
    }
  })
}

/**
 * Returns the server's refusal, if `text` is one: the server then sends an ordinary JSON reply
 * instead of a streamed answer.
 */
function refusalIn(text: string): ApiReply | undefined {
  try {
    const reply = JSON.parse(text)
    return reply?.code === undefined || Number(reply.code) === 1 ? undefined : reply
  } catch {}
}

/**
 * Sends a question to the assistant. `onMessage` receives complete lines of the answer while the
 * server is still writing it. Resolves after the last line. If the server refuses, rejects with its
 * reply and shows no message: the caller does.
 */
export async function chatStream(path: string, data: object, onMessage: (chunk: string) => void) {
  const token = mainClientSettings.token()
  let text = ''
  let read = 0
  function handOn(end: number) {
    if (end > read) onMessage(text.slice(read, end))
    read = end
  }
  await sendAndListen(`${mainClientSettings.base}/${path}`, {
    header: { 'Content-Type': 'application/json', ...mainClientSettings.header(token) },
    data,
    onText(piece) {
      text += piece
      handOn(text.lastIndexOf('\n') + 1)
    },
  })
  handOn(text.length)
  const refusal = refusalIn(text)
  if (!refusal) return
  if (isGatewayFailure(refusal.code)) throw new Error(`no answer: ${refusal.code}`)
  handleReservedCode(refusal, token)
  throw refusal
}
