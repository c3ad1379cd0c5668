// Shared functions of the chat pages.

/** The company to chat with if the URL does not name one. Each deployment sets its own here. */
const defaultCompany = '00000000000000000000000000000000'

const query = new URLSearchParams(location.search)
/** Returns the first query parameter that is not empty, or an empty text. */
export function queryValue(...names) {
  for (const name of names) {
    const value = query.get(name)
    if (value) return value
  }
  return ''
}

export function loadScript(src, onload, onerror) {
  const script = Object.assign(document.createElement('script'), {
    src,
    onload,
    onerror,
    async: true,
  })
  document.head.append(script)
}

/** Reports the end of the chat to the app or page that embeds it. Without one, goes back. */
export function closeChat() {
  const message = { type: 'meiqia_close' }
  if (window.mobileApp) window.mobileApp.postMessage({ detail: message })
  else if (parent !== window) parent.postMessage(message, '*')
  else if (history.length > 1) history.back()
  else location.href = 'meiqia-chat-close.html'
}

function showLoadFailure() {
  document.body.textContent = '客服链接暂时无法打开'
}

/** Opens the chat with the company, visitor and agent that the URL names. */
export function startChat(onReady) {
  const scriptUrl = document.querySelector('[rel=preload]').href
  loadScript(scriptUrl, null, showLoadFailure)
  // Queues the commands until the script has loaded. The script expects the queue in `a`.
  function sendCommand() {
    sendCommand.a ??= []
    sendCommand.a.push(arguments)
  }
  window._MEIQIA = sendCommand

  const fallback = parseInt(queryValue('fallback'), 10)
  const visitorId = queryValue('clientid', 'clientId').trim()
  const isValidVisitor = visitorId.length >= 6 && visitorId.length <= 32
  const agentToken = queryValue('agent', 'agentid').trim()
  const metadata = queryValue('metadata')
  sendCommand('entId', queryValue('eid', 'entId') || defaultCompany)
  sendCommand('withoutBtn')
  sendCommand('manualInit')
  sendCommand('fallback', Number.isNaN(fallback) ? 3 : fallback)
  if (isValidVisitor) sendCommand('clientId', visitorId)
  if (agentToken) sendCommand('assign', { agentToken })
  if (metadata) sendCommand('metadata', JSON.parse(metadata))
  sendCommand('beforeCloseWindow', closeChat)
  sendCommand('allSet', isServed => {
    onReady(isServed)
    window._MEIQIA('showPanel')
  })
  sendCommand('init')
}
