import { isGivenUp } from '@/platform/http'
import { sendAndListen } from '@/platform/stream'
import { heed, mainRoad, type ApiReply } from './client'

/** What lines of an answer say: further words of it, or that it is complete. */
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

/** The server does not answer a question that it refuses: it sends one of its usual replies. */
function refusalIn(text: string): ApiReply | undefined {
  try {
    const reply = JSON.parse(text)
    return reply?.code === undefined || Number(reply.code) === 1 ? undefined : reply
  } catch {}
}

/**
 * Asks the assistant. `onMessage` receives whole lines of the answer while the server is still writing it. Done when all
 * of it has been handed on; a refusal rejects with the reply, for the caller to tell.
 */
export async function chatStream(path: string, data: object, onMessage: (chunk: string) => void) {
  const token = mainRoad.token()
  let text = ''
  let read = 0
  function handOn(end: number) {
    if (end > read) onMessage(text.slice(read, end))
    read = end
  }
  await sendAndListen(`${mainRoad.base}/${path}`, {
    header: { 'Content-Type': 'application/json', ...mainRoad.header(token) },
    data,
    onText(piece) {
      text += piece
      handOn(text.lastIndexOf('\n') + 1)
    },
  })
  handOn(text.length)
  const refusal = refusalIn(text)
  if (!refusal) return
  if (isGivenUp(refusal.code)) throw new Error(`no answer: ${refusal.code}`)
  heed(refusal, token)
  throw refusal
}
