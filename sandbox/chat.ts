/*
 * Serves a small customer-service chat and the scripts that stand in for external chat widgets.
 * The page is self-contained and answers every message in the browser, without another request.
 * The widget scripts only show that page in an iframe covering the window.
 */
import { server } from './answer'

// Customer-service chats: the list of agents who are online, and a chat page.

server.get('/online_kefu_list', c => c.json({ result: [{ name: 'xiaoqi' }, { name: 'xiaolan' }] }))

/**
 * Messages are inserted as `textContent`, so markup typed by the member shows up as plain text.
 * The delayed reply calls `say` without `own` and therefore appears on the agent's side.
 */
const chat = `<!doctype html>
<html lang="zh-CN">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>在线客服</title>
<style>
  body { display: flex; flex-direction: column; height: 100vh; margin: 0; background: #f6f6f6; color: #333; font: 15px/1.5 sans-serif }
  main { display: flex; flex: 1; flex-direction: column; gap: 12px; overflow: auto; padding: 16px }
  p { max-width: 70%; margin: 0; padding: 8px 12px; border-radius: 12px; background: #fff; overflow-wrap: anywhere }
  .own { align-self: end; background: #d92b0d; color: #fff }
  p:not(.own) { align-self: start }
  form { display: flex; gap: 8px; padding: 12px; background: #fff }
  input { flex: 1; min-width: 0; padding: 8px 16px; border: 0; border-radius: 20px; background: #f6f6f6; font: inherit }
  button { padding: 8px 20px; border: 0; border-radius: 20px; background: #d92b0d; color: #fff; font: inherit }
</style>
<main><p>您好，我是客服小栖，请问有什么可以帮您？</p></main>
<form><input name="text" placeholder="请输入您的问题" autocomplete="off"><button>发送</button></form>
<script>
  const say = (text, own) => {
    const line = document.querySelector('main').appendChild(document.createElement('p'))
    Object.assign(line, { textContent: text, className: own ? 'own' : '' }).scrollIntoView()
  }
  document.querySelector('form').onsubmit = event => {
    event.preventDefault()
    const text = event.target.text.value.trim()
    if (!text) return
    event.target.reset()
    say(text, true)
    setTimeout(say, 800, '“' + text + '”已记录，正在为您核实，请稍候。')
  }
</script>`
server.get('/chat.html', c => c.html(chat))
server.get('/livechat', c => c.html(chat))

// Scripts of chat widgets, which open the same chat page in an iframe.
const frame = `Object.assign(document.body.appendChild(document.createElement('iframe')), { src: '/livechat' }).style = 'position: fixed; inset: 0; width: 100%; height: 100%; border: 0'`
/**
 * Sets the content type explicitly, because a `Response` made from a string is plain text by
 * default.
 */
const script = (code: string) =>
  new Response(code, { headers: { 'content-type': 'text/javascript; charset=utf-8' } })
// Loading the script shows nothing yet; the iframe is added when the page calls `initialize`.
server.get('/static/js/chat-widget.js', () =>
  script(`window.CHAT_WIDGET = { initialize() { ${frame} } }`),
)
// A page can issue commands before this script has loaded. They are read before the global is
// replaced, then replayed in order; later commands run at once. Unknown commands are ignored, and
// `allSet` reports readiness immediately.
server.get('/chat/visitor.js', () =>
  script(`
  const commands = { allSet: ready => ready(true), showPanel() { ${frame} } }
  const run = ([name, value]) => commands[name]?.(value)
  const given = _MEIQIA.a
  window._MEIQIA = (...command) => run(command)
  given.forEach(run)`),
)
