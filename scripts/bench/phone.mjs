/*
 * Sets up what the benchmarks share. Importing it already builds the app, starts two servers and
 * launches the browser, so the exports are ready to use. The server at `address` replays stored
 * responses, while the one at `live` runs the sandbox API for signed-in pages. Benchmarks open
 * contexts here and close them themselves, and `stop` has to come last.
 */
import { existsSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import { extname, join, resolve } from 'node:path'
import { brotliCompressSync } from 'node:zlib'
import { chromium } from 'playwright-core'
import { build, preview, runnerImport } from 'vite'
import { chromium as findChromium } from '../chromium.mjs'

export const outDir = 'dist/bench'
if (!process.argv.includes('--no-build'))
  await build({ logLevel: 'error', build: { outDir, emptyOutDir: true } })

export const { default: sandbox } = (
  await runnerImport('./sandbox/index.ts', { resolve: { alias: { '@': resolve('src') } } })
).module
export const { compressedSize } = (await runnerImport('./scripts/bench/compressed-size.ts')).module
const types = {
  '.html': 'text/html',
  '.js': 'text/javascript',
  '.css': 'text/css',
  '.png': 'image/png',
  '.woff2': 'font/woff2',
}

/**
 * Tries the bare page, then a built file, then the app's index.html for other paths under /wap/,
 * and leaves the rest to the sandbox.
 */
async function answer(url, folder, base) {
  const path = url.split('?')[0]
  if (path === '/wap/bare') return ['text/html', await readFile('scripts/bench/bare.html')]
  // With the base "/wap/", the path "/wap/assets/a.js" gives "assets/a.js" and "/wap/" gives
  // "index.html". A path outside the base gives false.
  const name = path.startsWith(base) && (path.slice(base.length) || 'index.html')
  if (name && existsSync(join(folder, name)))
    return [types[extname(name)], await readFile(join(folder, name))]
  if (path.startsWith('/wap/')) return ['text/html', await readFile(join(folder, 'index.html'))]
  const reply = await sandbox.request(url)
  return [reply.headers.get('content-type'), Buffer.from(await reply.arrayBuffer())]
}

const servers = []
/**
 * Serves a build under its base path. Each response is created only once, so that only the
 * browser's work affects the measurements.
 */
export async function serve(folder, base) {
  // The key includes the query, so each variant of an address has its own stored response.
  const answers = new Map()
  const server = createServer(async (request, response) => {
    if (!answers.has(request.url)) {
      const [type, body] = await answer(request.url, folder, base)
      const header = {
        'content-type': type,
        ...(/image|javascript|css|font/.test(type) && { 'cache-control': 'max-age=3600' }),
      }
      // Text and JSON are stored already compressed, so later requests cost no compression time.
      // Pictures and fonts are stored as they are.
      answers.set(
        request.url,
        /text|json/.test(type)
          ? [{ ...header, 'content-encoding': 'br' }, brotliCompressSync(body)]
          : [header, body],
      )
    }
    const [header, body] = answers.get(request.url)
    response.writeHead(200, { ...header, 'content-length': body.length }).end(body)
  })
  servers.push(server)
  // Port 0 lets the system pick a free port, which the returned address then contains.
  await new Promise(done => server.listen(0, done))
  return `http://localhost:${server.address().port}${base}`
}
/**
 * Without the final slash, since callers append paths such as "/bare".
 */
export const address = (await serve(outDir, '/wap/')).slice(0, -1)

const browser = await chromium.launch({
  executablePath: findChromium(),
  args: ['--disable-gpu', '--disable-background-networking'],
})
/** Creates a browser context with empty storage, except that the announcement is marked as read. */
export async function newPhone() {
  const context = await browser.newContext({
    viewport: { width: 375, height: 812 },
    deviceScaleFactor: 2,
    hasTouch: true,
    isMobile: true,
    locale: 'zh-CN',
  })
  await context.addInitScript(() => localStorage.setItem('app:announcementId', '11'))
  return context
}

/** Server that also runs the sandbox API, for pages that require a signed-in member. */
const previewServer = await preview({ logLevel: 'error', build: { outDir }, preview: { port: 0 } })
export const live = `http://localhost:${previewServer.httpServer.address().port}/wap/`
/**
 * Signs in on a page of its own and returns a new one from the same context, which shares the
 * stored token. The caller closes the context, not just the page.
 */
export async function openSignedIn() {
  const context = await newPhone()
  await context.grantPermissions(['geolocation'])
  await context.setGeolocation({ longitude: 120.13, latitude: 30.275 })
  const page = await context.newPage()
  await page.goto(`${live}app/pages/auth/login-account?mobile=13800138000`)
  await page.getByPlaceholder('请输入密码').fill('123456')
  await page.getByText('立即登录').tap()
  await page.waitForFunction(() => localStorage.getItem('app:wapToken'))
  await page.close()
  return context.newPage()
}

/** Slows the CPU down to the speed of an average phone. */
export async function slowDown(page) {
  await (
    await page.context().newCDPSession(page)
  ).send('Emulation.setCPUThrottlingRate', { rate: 4 })
}

export async function slowLine(page) {
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('Network.enable')
  // The protocol expects bytes per second: 9 Mbit/s are 1,125,000 bytes.
  const speed = 9e6 / 8
  await devtools.send('Network.emulateNetworkConditions', {
    offline: false,
    latency: 60,
    downloadThroughput: speed,
    uploadThroughput: speed,
  })
}

/**
 * The browser closes first, which ends its connections to the servers. A server left open would
 * keep the Node process running.
 */
export async function stop() {
  await browser.close()
  servers.forEach(server => server.close())
  await previewServer.close()
}
