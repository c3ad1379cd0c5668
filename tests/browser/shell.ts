// Runs the phone build with the native shell's own bridge script. The native side is simulated
// after the source code of the shell and its plug-ins.
import { getRequestListener } from '@hono/node-server'
import { Hono } from 'hono'
import { getMimeType } from 'hono/utils/mime'
import { execFile } from 'node:child_process'
import { createPublicKey, generateKeyPairSync, sign, verify } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { extname } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { promisify } from 'node:util'
import sharp from 'sharp'
import { afterAll, beforeAll, beforeEach, onTestFinished } from 'vitest'
import sandbox, { resetSandbox } from '../../sandbox'
import { uploads } from '../../sandbox/app/site'
import { accounts, signIn } from '../../sandbox/state/members'
import { packageManifest } from '../../src/config/phone'
import { newPhone } from './phone'

export type Platform = 'android' | 'ios'
const root = 'dist/test-phone'

// ---- server: the API on `localhost`, the app's files on `127.0.0.1` (refused by CORS) ----

const shell = new Hono()
// Requests that the page sends through the shell.
shell.get('/_capacitor_http_interceptor_', c =>
  sandbox.request(c.req.query('u')!, { headers: c.req.raw.headers }),
)
shell.get('*', c => {
  const file = root + (extname(c.req.path) ? c.req.path : '/index.html')
  return c.body(readFileSync(file), 200, { 'content-type': getMimeType(file)! })
})
const answer = (request: Request) =>
  (new URL(request.url).hostname === 'localhost' ? sandbox : shell).fetch(request)
const server = createServer(getRequestListener(answer, { overrideGlobalObjects: false }))
let origin = ''
const keys = generateKeyPairSync('rsa', { modulusLength: 2048 })
/** The configuration of the native project. */
let config: Awaited<typeof import('../../capacitor.config')>['default']
beforeAll(async () => {
  await new Promise<void>(ready => server.listen(0, ready))
  const { port } = server.address() as AddressInfo
  origin = `http://127.0.0.1:${port}`
  Object.assign(process.env, {
    VITE_API_HOST: `http://localhost:${port}`,
    VITE_UPDATE_KEY: keys.publicKey.export({ type: 'spki', format: 'der' }).toString('base64'),
    VITE_WECHAT_APP_ID: 'wx0123456789abcdef',
    VITE_WECHAT_UNIVERSAL_LINK: 'https://www.shop.test/',
  })
  config = (await import('../../capacitor.config')).default
  const env = { ...process.env, NODE_ENV: 'production' }
  await promisify(execFile)(
    'npx',
    ['vite', 'build', '--mode', 'phone', '--outDir', root, '--logLevel', 'error'],
    { env },
  )
})
afterAll(() => void server.close())
beforeEach(resetSandbox)

/** Puts an update bundle on the server, and signs it with the update key. */
export function publish(name: string) {
  const content = `bundle ${name}`
  const package_path = `upload/file/${name}.zip`
  uploads[package_path] = new File([content], name)
  return {
    package_path,
    signature: sign('sha256', Buffer.from(content), keys.privateKey).toString('base64'),
  }
}

// ---- requests that the shell sends for the page ----

interface Sent {
  url: string
  method: string
  headers: Record<string, string>
  data?: any
  dataType?: string
}
function bodyOf(platform: Platform, { data, dataType, headers }: Sent) {
  if (dataType !== 'formData') return typeof data === 'object' ? JSON.stringify(data) : data
  // Android encodes the headers of a part in Latin-1.
  const head = (text: string) => Buffer.from(text, platform === 'android' ? 'latin1' : 'utf8')
  const boundary = /boundary=(.+)/.exec(new Headers(headers).get('content-type')!)![1]
  const parts = data.flatMap(
    ({ type, key, value, fileName, contentType }: Record<string, string>) => [
      head(`--${boundary}\r\nContent-Disposition: form-data; name="${key}"`),
      ...(type === 'string'
        ? [Buffer.from(`\r\n\r\n${value}`)]
        : [
            head(`; filename="${fileName}"\r\nContent-Type: ${contentType}\r\n\r\n`),
            Buffer.from(value, 'base64'),
          ]),
      head('\r\n'),
    ],
  )
  return Buffer.concat([...parts, head(`--${boundary}--\r\n`)])
}
async function request(platform: Platform, sent: Sent) {
  const reply = await sandbox.request(sent.url, {
    method: sent.method,
    headers: sent.headers,
    body: bodyOf(platform, sent),
  })
  const text = await reply.text()
  const isJson = reply.headers.get('content-type')?.includes('json')
  return {
    status: reply.status,
    headers: Object.fromEntries(reply.headers),
    url: sent.url,
    data: isJson ? JSON.parse(text) : text,
  }
}

// ---- the bridge ----

/**
 * Prepares the page as the native shell does before its bridge script runs. `plugins` lists the
 * methods of each plug-in.
 */
function startBridge(platform: Platform, plugins: Record<string, string[]>, stored: object) {
  const { toNative } = window as any
  const native =
    platform === 'android'
      ? {
          androidBridge: { postMessage: toNative },
          CapacitorHttpAndroidInterface: { isEnabled: () => true },
        }
      : {
          webkit: {
            messageHandlers: {
              bridge: { postMessage: (call: object) => toNative(JSON.stringify(call)) },
            },
          },
        }
  const listening = [{ name: 'addListener' }, { name: 'removeListener' }]
  const PluginHeaders = Object.entries(plugins).map(([name, methods]) => ({
    name,
    methods: [
      ...listening,
      ...['removeAllListeners', ...methods].map(name => ({ name, rtype: 'promise' })),
    ],
  }))
  Object.assign(window, native, {
    Capacitor: { Plugins: { ...plugins }, PluginHeaders },
    WEBVIEW_SERVER_URL: location.origin,
    CapacitorNativeConfig: { httpEnabled: true },
  })
  for (const [key, value] of Object.entries(stored))
    localStorage[`app:${key}`] ??= JSON.stringify(value)
}
const bridgeScripts = { android: 'android/capacitor/src/main', ios: 'ios/Capacitor/Capacitor' }

// ---- the phone ----

const refuse = (message: string): never => {
  throw new Error(message)
}
/**
 * Error messages of the WeChat plug-in after a cancellation, and for a request that a newer one has
 * replaced.
 */
const wechatWords = {
  android: { cancelled: 'User cancelled', replaced: 'Request superseded by new request' },
  ios: {
    cancelled: 'User cancelled the WeChat operation.',
    replaced: 'User cancelled the WeChat operation.',
  },
}

/**
 * Opens the app on a phone. The demo member is signed in unless the phone is new. `link` is the
 * deep link that starts the app.
 */
export async function openShell(platform: Platform, { path = '/', link = '', isNew = false } = {}) {
  const page = await newPhone()
  onTestFinished(() => page.context().close())
  const phone = {
    page,
    /**
     * Whether the member agrees in WeChat, and whether WeChat responds: it never does if the member
     * leaves it without its own button.
     */
    wechat: { agrees: true, answers: true },
    shared: [] as object[],
    /** The native web view above the app, and its back arrow. */
    view: undefined as object | undefined,
    pressArrow: () => {},
    pressBackKey: () => {},
    /** The system bars: requested icon style, and whether they are visible. */
    bars: { style: '', areShown: true },
    /** The text size in the phone's settings; 1 is normal. */
    textSize: 1,
    /** Simulates that the phone ends the app in the background, and the member starts it again. */
    async restart() {
      await showApp(false)
      await page.evaluate(() => sessionStorage.clear())
      await page.goto(origin, { waitUntil: 'commit' })
    },
    /**
     * The running update bundle; empty for the package's own files. `isReady`: the app has reported
     * a successful start.
     */
    bundle: '',
    isReady: false,
  }

  // -- WeChat
  let isConfigured = false
  let endFormer = () => {}
  async function askWechat(agree: () => unknown) {
    if (!isConfigured)
      refuse('WeChat SDK is not configured. Call initialize() or set plugin config.')
    endFormer()
    const { agrees, answers } = phone.wechat
    const words = wechatWords[platform]
    await showApp(false)
    if (agrees) await agree()
    const back = pause(100).then(() => showApp(true))
    // Android delivers the response before the app is visible again, an iPhone shortly after.
    if (platform === 'ios') await back.then(() => pause(100))
    if (!answers)
      await new Promise((_, reject) => (endFormer = () => reject(new Error(words.replaced))))
    if (!agrees) refuse(words.cancelled)
  }
  const showApp = (isShown: boolean) =>
    page
      .evaluate(isShown => {
        Object.defineProperty(document, 'hidden', { value: !isShown, configurable: true })
        document.dispatchEvent(new Event('visibilitychange'))
      }, isShown)
      .catch(() => {})

  // -- updates
  const bundles: string[] = []
  let next = ''

  const plugins: Record<string, Record<string, (options: any) => unknown>> = {
    CapacitorHttp: { request: (sent: Sent) => request(platform, sent) },
    App: {
      addListener: ({ eventName }) =>
        new Promise<void>(tell => eventName === 'backButton' && (phone.pressBackKey = tell)),
      getInfo: () => ({
        name: config.appName,
        id: config.appId,
        build: '113',
        version: packageManifest.versionName,
      }),
      // Respond late, as a phone does while starting: the protection against double taps would hide
      // a link that opens twice at once.
      getLaunchUrl: () => pause(1000, link ? { url: link } : undefined),
    },
    Network: {},
    InAppBrowser: {
      addListener: ({ eventName }) =>
        new Promise<void>(tell => eventName === 'closeEvent' && (phone.pressArrow = tell)),
      openWebView: options => ((phone.view = options), { id: 'view' }),
    },
    SystemBars: {
      setStyle: ({ style }) => void (phone.bars.style = style),
      hide: () => void (phone.bars.areShown = false),
      show: () => void (phone.bars.areShown = true),
    },
    TextZoom: { getPreferred: () => ({ value: phone.textSize }) },
    CapacitorWechat: {
      initialize({ appId, universalLink }) {
        isConfigured = appId && (universalLink || platform === 'android')
        if (!isConfigured) refuse('Missing appId parameter.')
      },
      async share({ thumbUrl, ...message }) {
        // The plug-in compresses the picture again, and WeChat refuses one of more than 32 KB.
        const file = thumbUrl && Buffer.from(await (await fetch(thumbUrl)).arrayBuffer())
        const picture = file && (await sharp(file).jpeg({ quality: 90 }).toBuffer())
        if (picture?.length > 32 * 1024) refuse('Failed to send request to WeChat.')
        await askWechat(() => phone.shared.push({ ...message, hasPicture: !!picture }))
      },
      async sendPaymentRequest(given) {
        const { partnerId, prepayId, nonceStr, timeStamp, package: kind, sign } = given
        const isWhole = [partnerId, prepayId, nonceStr, timeStamp, kind, sign].every(
          value => value && typeof value === 'string',
        )
        if (!isWhole) refuse('Invalid or missing arguments.')
        await askWechat(() => sandbox.request(`/wechat/${prepayId}`, { method: 'POST' }))
      },
    },
    LiveUpdate: {
      getCurrentBundle: () => ({ bundleId: phone.bundle || null }),
      ready() {
        phone.isReady = true
        return { currentBundleId: phone.bundle || null, previousBundleId: null, rollback: false }
      },
      async downloadBundle({ bundleId, url, signature }) {
        if (bundles.includes(bundleId)) refuse('bundle already exists.')
        const reply = await fetch(url)
        if (!reply.ok) refuse('Bundle could not be downloaded.')
        const file = Buffer.from(await reply.arrayBuffer())
        if (!signature) refuse('Bundle does not contain a signature.')
        const key = createPublicKey({
          key: Buffer.from(config.plugins.LiveUpdate.publicKey, 'base64'),
          type: 'spki',
          format: 'der',
        })
        if (!verify('sha256', file, key, Buffer.from(signature, 'base64')))
          refuse('Signature verification failed.')
        bundles.push(bundleId)
      },
      setNextBundle({ bundleId }) {
        if (!bundles.includes(bundleId)) refuse('bundle not found.')
        next = bundleId
      },
      reload() {
        Object.assign(phone, { bundle: next, isReady: false })
        void page.goto(origin)
      },
    },
  }

  // -- the bridge
  const respond = (result: object) =>
    page.evaluate(given => (window as any).Capacitor.fromNative(given), result).catch(() => {})
  /**
   * Whether the link has been delivered as an event, which the shell holds back until there is a
   * listener.
   */
  let isTold = !link
  await page.exposeFunction('toNative', async (text: string) => {
    const { callbackId, pluginId, methodName, options } = JSON.parse(text)
    const result = { callbackId, pluginId, methodName, save: false }
    if (options?.eventName === 'appUrlOpen' && !isTold) {
      isTold = true
      return respond({ ...result, save: true, success: true, data: { url: link } })
    }
    const method = plugins[pluginId]?.[methodName]
    if (!method) return
    try {
      await respond({ ...result, success: true, data: await method(options) })
    } catch (error) {
      await respond({ ...result, success: false, error: { message: (error as Error).message } })
    }
  })
  const script = readFileSync(
    `node_modules/@capacitor/${bridgeScripts[platform]}/assets/native-bridge.js`,
    'utf8',
  )
  const methods = Object.fromEntries(
    Object.entries(plugins).map(([name, played]) => [name, Object.keys(played)]),
  )
  const [member] = accounts.members
  const stored = isNew
    ? {}
    : { wapToken: signIn(member), auth_planet_id: member.planet_id, privacy_consent: '1' }
  const given = [platform, methods, stored].map(value => JSON.stringify(value))
  await page
    .context()
    .addInitScript({ content: `if (self === top) { (${startBridge})(${given}); ${script} }` })
  await page.goto(origin + path, { waitUntil: 'commit' })
  return phone
}
