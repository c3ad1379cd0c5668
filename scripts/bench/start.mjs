import { build } from 'vite'
import { newPhone, serve, slowDown } from './phone.mjs'

const outDir = 'dist/bench-phone'
const shell = 'node_modules/@capacitor/android/capacitor/src/main/assets/native-bridge.js'

/**
 * Simulates the phone's shell for a member who has accepted the privacy prompt, and marks the time
 * when the first picture from the server is rendered.
 */
function startShell() {
  Object.assign(window, {
    androidBridge: { postMessage() {} },
    WEBVIEW_SERVER_URL: location.origin,
  })
  localStorage.setItem('app:privacy_consent', '"1"')
  const watch = new MutationObserver(() => {
    if (!document.querySelector('#app img[src*="/upload/"]')) return
    performance.mark('drawn')
    watch.disconnect()
  })
  watch.observe(document, { childList: true, subtree: true })
}

/** Returns the size of all scripts requested before the mark "drawn". */
function readSize() {
  const [{ startTime: drawn }] = performance.getEntriesByName('drawn')
  const scripts = performance
    .getEntriesByType('resource')
    .filter(({ name, startTime }) => name.endsWith('.js') && startTime < drawn)
  return scripts.reduce((sum, { decodedBodySize }) => sum + decodedBodySize, 0)
}

export default async function () {
  if (!process.argv.includes('--no-build'))
    await build({ mode: 'phone', logLevel: 'error', build: { outDir, emptyOutDir: true } })
  const context = await newPhone()
  await context.addInitScript(startShell)
  await context.addInitScript({ path: shell })
  const page = await context.newPage()
  await slowDown(page)
  await page.goto(await serve(outDir, '/'))
  await page.waitForFunction(() => performance.getEntriesByName('drawn').length)
  await page.waitForTimeout(3000)
  const size = await page.evaluate(readSize)
  console.log(
    `A phone's start: ${Math.round(size / 1000)} KB of script before the first screen, uncompressed`,
  )
  await context.close()
}
