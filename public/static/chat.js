// What the chat pages share.

/** Who is asked when a page's address names no enterprise: a deployment puts its own here. */
const enterprise = '00000000000000000000000000000000'

const query = new URLSearchParams(location.search)
/** What the page's address has under the first of these keys that is not empty. */
export const given = (...keys) => keys.map(key => query.get(key)).find(Boolean) ?? ''

export const loadScript = (src, onload, onerror) =>
  document.head.append(
    Object.assign(document.createElement('script'), { src, onload, onerror, async: true }),
  )

/** Tells whoever shows this page that the chat has ended; on its own it goes back. */
export function closeChat() {
  const message = { type: 'meiqia_close' }
  if (window.mobileApp) window.mobileApp.postMessage({ detail: message })
  else if (parent !== window) parent.postMessage(message, '*')
  else if (history.length > 1) history.back()
  else location.href = 'meiqia-chat-close.html'
}

/** Opens the chat of the enterprise, the visitor and the agent that the page's address names. */
export function startChat(onReady) {
  loadScript(
    document.querySelector('[rel=preload]').href,
    null,
    () => (document.body.textContent = '客服链接暂时无法打开'),
  )
  // Commands that are given before the script has arrived wait in a list.
  const tell = (window._MEIQIA = function () {
    ;(tell.a ??= []).push(arguments)
  })
  const fallback = parseInt(given('fallback'), 10)
  const visitor = given('clientid', 'clientId').trim()
  const agentToken = given('agent', 'agentid').trim()
  tell('entId', given('eid', 'entId') || enterprise)
  tell('withoutBtn')
  tell('manualInit')
  tell('fallback', Number.isNaN(fallback) ? 3 : fallback)
  if (visitor.length >= 6 && visitor.length <= 32) tell('clientId', visitor)
  if (agentToken) tell('assign', { agentToken })
  if (given('metadata')) tell('metadata', JSON.parse(given('metadata')))
  tell('beforeCloseWindow', closeChat)
  tell('allSet', isServed => {
    onReady(isServed)
    window._MEIQIA('showPanel')
  })
  tell('init')
}
