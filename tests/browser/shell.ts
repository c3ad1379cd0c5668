// Runs the phone build of the app in a browser, with the real bridge script of the native shell.
// The native side of the bridge is simulated, and responds as the shell and its plug-ins do.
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
import { afterAll, beforeAll, beforeEach } from 'vitest'
import sandbox, { resetSandbox } from '../../sandbox'
import { uploads } from '../../sandbox/app/site'
import { accounts, signIn } from '../../sandbox/state/members'
import { packageManifest } from '../../src/config/phone'
import { newPhone } from './phone'

export type Platform = 'android' | 'ios'
const root = 'dist/test-phone'

// ---- server ----

// One server with two host names: `127.0.0.1` for the app's files, `localhost` for the API. These
// are different origins, so the browser blocks API requests of the page. The app must send them
// through the native shell, which this file simulates.
const shell = new Hono()
// Forward the requests that the bridge script has redirected to the shell.
shell.get('/_capacitor_http_interceptor_', c =>
  sandbox.request(c.req.query('u')!, { headers: c.req.raw.headers }),
)
shell.get('*', c => {
  const file = root + (extname(c.req.path) ? c.req.path : '/index.html')
  return c.body(readFileSync(file), 200, { 'content-type': getMimeType(file)! })
})
function handleRequest(request: Request) {
  const isApiRequest = new URL(request.url).hostname === 'localhost'
  return isApiRequest ? sandbox.fetch(request) : shell.fetch(request)
}
const server = createServer(getRequestListener(handleRequest, { overrideGlobalObjects: false }))
let origin = ''
const updateKeys = generateKeyPairSync('rsa', { modulusLength: 2048 })
/** The configuration of the native project. */
let config: Awaited<typeof import('../../capacitor.config')>['default']
beforeAll(async () => {
  await new Promise<void>(ready => server.listen(0, ready))
  const { port } = server.address() as AddressInfo
  origin = `http://127.0.0.1:${port}`
  Object.assign(process.env, {
    VITE_API_HOST: `http://localhost:${port}`,
    VITE_UPDATE_KEY: updateKeys.publicKey
      .export({ type: 'spki', format: 'der' })
      .toString('base64'),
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

/** Puts an update bundle on the server. Returns its path, and its signature with the update key. */
export function publishUpdate(name: string) {
  const content = `bundle ${name}`
  const package_path = `upload/file/${name}.zip`
  uploads[package_path] = new File([content], name)
  return {
    package_path,
    signature: sign('sha256', Buffer.from(content), updateKeys.privateKey).toString('base64'),
  }
}

// ---- requests through the shell ----

interface NativeRequest {
  url: string
  method: string
  headers: Record<string, string>
  data?: any
  dataType?: string
}
/** Encodes a request body as the native HTTP plug-in does. */
function encodeBody(platform: Platform, { data, dataType, headers }: NativeRequest) {
  if (dataType !== 'formData') return typeof data === 'object' ? JSON.stringify(data) : data
  // Android encodes the header of each form field in Latin-1.
  const encodeHeader = (text: string) =>
    Buffer.from(text, platform === 'android' ? 'latin1' : 'utf8')
  const boundary = /boundary=(.+)/.exec(new Headers(headers).get('content-type')!)![1]
  const chunks: Buffer[] = []
  for (const { type, key, value, fileName, contentType } of data) {
    chunks.push(encodeHeader(`--${boundary}\r\nContent-Disposition: form-data; name="${key}"`))
    if (type === 'string') {
      chunks.push(Buffer.from(`\r\n\r\n${value}`))
    } else {
      chunks.push(
        encodeHeader(`; filename="${fileName}"\r\nContent-Type: ${contentType}\r\n\r\n`),
        Buffer.from(value, 'base64'),
      )
    }
    chunks.push(encodeHeader('\r\n'))
  }
  return Buffer.concat([...chunks, encodeHeader(`--${boundary}--\r\n`)])
}
/** Sends a request to the sandbox. Returns the response like Capacitor's HTTP plug-in. */
async function sendNativeRequest(platform: Platform, request: NativeRequest) {
  const response = await sandbox.request(request.url, {
    method: request.method,
    headers: request.headers,
    body: encodeBody(platform, request),
  })
  const text = await response.text()
  const isJson = response.headers.get('content-type')?.includes('json')
  return {
    status: response.status,
    headers: Object.fromEntries(response.headers),
    url: request.url,
    data: isJson ? JSON.parse(text) : text,
  }
}

// ---- the bridge ----

/**
 * Prepares the page as the native shell does before its bridge script runs. `plugins` lists the
 * methods of each plug-in.
 */
function prepareBridge(platform: Platform, plugins: Record<string, string[]>, stored: object) {
  const { toNative } = window as any
  const nativeInterface =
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
  const listenerMethods = [{ name: 'addListener' }, { name: 'removeListener' }]
  const PluginHeaders = Object.entries(plugins).map(([name, methods]) => ({
    name,
    methods: [
      ...listenerMethods,
      ...['removeAllListeners', ...methods].map(name => ({ name, rtype: 'promise' })),
    ],
  }))
  Object.assign(window, nativeInterface, {
    Capacitor: { Plugins: { ...plugins }, PluginHeaders },
    WEBVIEW_SERVER_URL: location.origin,
    CapacitorNativeConfig: { httpEnabled: true },
  })
  for (const [key, value] of Object.entries(stored))
    localStorage[`app:${key}`] ??= JSON.stringify(value)
}
const bridgeScripts = { android: 'android/capacitor/src/main', ios: 'ios/Capacitor/Capacitor' }

// ---- the phone ----

function refuse(message: string): never {
  throw new Error(message)
}
/**
 * Error messages of the WeChat plug-in if the member cancels, or if a newer request replaces the
 * pending one.
 */
const wechatErrors = {
  android: { cancelled: 'User cancelled', replaced: 'Request superseded by new request' },
  ios: {
    cancelled: 'User cancelled the WeChat operation.',
    replaced: 'User cancelled the WeChat operation.',
  },
}

/** Largest size in bytes that WeChat accepts for the picture of a shared page. */
export const wechatPictureLimit = 32 * 1024

async function compressThumbnail(url: string) {
  const response = await fetch(url)
  const file = Buffer.from(await response.arrayBuffer())
  return sharp(file).jpeg({ quality: 90 }).toBuffer()
}

/**
 * Opens the app on a phone. The demo member is signed in unless the phone is new. `link` is the
 * deep link that starts the app.
 */
export async function openShell(platform: Platform, { path = '/', link = '', isNew = false } = {}) {
  const page = await newPhone()
  const phone = {
    page,
    /**
     * `agrees`: whether the member confirms the request in WeChat. `responds`: whether WeChat
     * reports the result. It does not if the member returns to the app without using WeChat's
     * button.
     */
    wechat: { agrees: true, responds: true },
    /** Messages shared through WeChat, each with the size of its picture in bytes. */
    shared: [] as { pictureSize: number }[],
    /** Options of the native web view that the app has opened above itself. */
    webView: undefined as object | undefined,
    pressWebViewArrow: () => {},
    pressBackKey: () => {},
    /** State of the system bars, as the app has requested it. */
    systemBars: { style: '', areVisible: true },
    /** The text size in the phone's settings; 1 is normal. */
    textSize: 1,
    /** Simulates that the phone ends the app in the background, and that the member reopens it. */
    async restart() {
      await setAppVisible(false)
      await page.evaluate(() => sessionStorage.clear())
      await page.goto(origin, { waitUntil: 'commit' })
    },
    /** ID of the running update bundle. Empty if the app runs the files of its package. */
    bundle: '',
    /** Whether the app has reported a successful start. */
    isReady: false,
  }

  // -- WeChat
  let isConfigured = false
  let rejectPendingRequest = () => {}
  /**
   * Simulates a visit to WeChat, where the member agrees or cancels. Calls `onAgree` before the app
   * is visible again.
   */
  async function requestWechat(onAgree: () => unknown) {
    if (!isConfigured)
      refuse('WeChat SDK is not configured. Call initialize() or set plugin config.')
    rejectPendingRequest()
    const { agrees, responds } = phone.wechat
    const errors = wechatErrors[platform]
    await setAppVisible(false)
    if (agrees) await onAgree()
    const returnToApp = pause(100).then(() => setAppVisible(true))
    // Android delivers WeChat's response before the return to the app, an iPhone shortly after it.
    if (platform === 'ios') {
      await returnToApp
      await pause(100)
    }
    if (!responds) await waitForNextRequest(errors.replaced)
    if (!agrees) refuse(errors.cancelled)
  }
  /** Simulates a request without a response from WeChat: rejects only when the next one is sent. */
  const waitForNextRequest = (message: string) =>
    new Promise<never>((_, reject) => {
      rejectPendingRequest = () => reject(new Error(message))
    })
  /** Simulates that the app enters the foreground or the background. */
  const setAppVisible = (isVisible: boolean) =>
    page
      .evaluate(isVisible => {
        Object.defineProperty(document, 'hidden', { value: !isVisible, configurable: true })
        document.dispatchEvent(new Event('visibilitychange'))
      }, isVisible)
      .catch(() => {})

  // -- updates
  const downloadedBundles: string[] = []
  let nextBundle = ''

  const plugins: Record<string, Record<string, (options: any) => unknown>> = {
    CapacitorHttp: { request: (request: NativeRequest) => sendNativeRequest(platform, request) },
    App: {
      addListener: ({ eventName }) =>
        new Promise<void>(resolve => {
          if (eventName === 'backButton') phone.pressBackKey = resolve
        }),
      getInfo: () => ({
        name: config.appName,
        id: config.appId,
        build: '113',
        version: packageManifest.versionName,
      }),
      // Respond after a delay, as a phone does while starting. If the app opened the link twice at
      // once, it would ignore the second time like a double tap, and the test would miss the fault.
      getLaunchUrl: () => pause(1000, link ? { url: link } : undefined),
    },
    Network: {},
    InAppBrowser: {
      addListener: ({ eventName }) =>
        new Promise<void>(resolve => {
          if (eventName === 'closeEvent') phone.pressWebViewArrow = resolve
        }),
      openWebView(options) {
        phone.webView = options
        return { id: 'view' }
      },
    },
    SystemBars: {
      setStyle({ style }) {
        phone.systemBars.style = style
      },
      hide() {
        phone.systemBars.areVisible = false
      },
      show() {
        phone.systemBars.areVisible = true
      },
    },
    TextZoom: { getPreferred: () => ({ value: phone.textSize }) },
    CapacitorWechat: {
      initialize({ appId, universalLink }) {
        isConfigured = appId && (universalLink || platform === 'android')
        if (!isConfigured) refuse('Missing appId parameter.')
      },
      async share({ thumbUrl, ...message }) {
        // The plug-in compresses the picture again, so its final size matters.
        const pictureSize = thumbUrl ? (await compressThumbnail(thumbUrl)).length : 0
        if (pictureSize > wechatPictureLimit) refuse('Failed to send request to WeChat.')
        await requestWechat(() => phone.shared.push({ ...message, pictureSize }))
      },
      async sendPaymentRequest(options) {
        const { prepayId } = options
        const required = ['partnerId', 'prepayId', 'nonceStr', 'timeStamp', 'package', 'sign']
        const isComplete = required.every(
          name => options[name] && typeof options[name] === 'string',
        )
        if (!isComplete) refuse('Invalid or missing arguments.')
        await requestWechat(() => sandbox.request(`/wechat/${prepayId}`, { method: 'POST' }))
      },
    },
    LiveUpdate: {
      getCurrentBundle: () => ({ bundleId: phone.bundle || null }),
      ready() {
        phone.isReady = true
        return { currentBundleId: phone.bundle || null, previousBundleId: null, rollback: false }
      },
      async downloadBundle({ bundleId, url, signature }) {
        if (downloadedBundles.includes(bundleId)) refuse('bundle already exists.')
        const response = await fetch(url)
        if (!response.ok) refuse('Bundle could not be downloaded.')
        const file = Buffer.from(await response.arrayBuffer())
        if (!signature) refuse('Bundle does not contain a signature.')
        const publicKey = createPublicKey({
          key: Buffer.from(config.plugins.LiveUpdate.publicKey, 'base64'),
          type: 'spki',
          format: 'der',
        })
        if (!verify('sha256', file, publicKey, Buffer.from(signature, 'base64')))
          refuse('Signature verification failed.')
        downloadedBundles.push(bundleId)
      },
      setNextBundle({ bundleId }) {
        if (!downloadedBundles.includes(bundleId)) refuse('bundle not found.')
        nextBundle = bundleId
      },
      reload() {
        Object.assign(phone, { bundle: nextBundle, isReady: false })
        void page.goto(origin)
      },
    },
  }

  // -- the bridge
  const respond = (result: object) =>
    page.evaluate(result => (window as any).Capacitor.fromNative(result), result).catch(() => {})
  /**
   * Whether the app has not received the deep link yet. The shell sends the link as an event when
   * the app registers a listener.
   */
  let isLinkPending = !!link
  await page.exposeFunction('toNative', async (call: string) => {
    const { callbackId, pluginId, methodName, options } = JSON.parse(call)
    const result = { callbackId, pluginId, methodName, save: false }
    if (options?.eventName === 'appUrlOpen' && isLinkPending) {
      isLinkPending = false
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
  const bridgeScript = readFileSync(
    `node_modules/@capacitor/${bridgeScripts[platform]}/assets/native-bridge.js`,
    'utf8',
  )
  const methods = Object.fromEntries(
    Object.entries(plugins).map(([name, plugin]) => [name, Object.keys(plugin)]),
  )
  const [member] = accounts.members
  const stored = isNew
    ? {}
    : { wapToken: signIn(member), auth_planet_id: member.planet_id, privacy_consent: '1' }
  const bridgeArguments = [platform, methods, stored].map(value => JSON.stringify(value))
  await page.context().addInitScript({
    content: `if (self === top) { (${prepareBridge})(${bridgeArguments}); ${bridgeScript} }`,
  })
  await page.goto(origin + path, { waitUntil: 'commit' })
  return phone
}
