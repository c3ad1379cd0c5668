// Measures the production build: npm run bench (with --no-build the one that dist/bench already holds).
// Chromium's processor is slowed four times, the network has 60 ms of delay and 9 Mbit/s.
import { readFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import { extname, join, resolve } from 'node:path'
import { brotliCompressSync } from 'node:zlib'
import { chromium } from 'playwright-core'
import { build, runnerImport } from 'vite'
import { chromium as findChromium } from './chromium.mjs'

const outDir = 'dist/bench'
if (!process.argv.includes('--no-build')) await build({ logLevel: 'error', build: { outDir, emptyOutDir: true } })

// ---- a server whose answers are made once, so that the browser's work is all that differs ----

const { default: sandbox } = (await runnerImport('./sandbox/index.ts', { resolve: { alias: { '@': resolve('src') } } })).module
const types = { '.html': 'text/html', '.js': 'text/javascript', '.css': 'text/css', '.png': 'image/png' }

async function answer(url) {
  const path = url.split('?')[0]
  if (path === '/wap/bare') return ['text/html', await readFile('scripts/bench-bare.html')]
  if (path.startsWith('/wap/')) {
    const file = extname(path) ? path.slice(5) : 'index.html'
    return [types[extname(file)], await readFile(join(outDir, file))]
  }
  const reply = await sandbox.request(url)
  return [reply.headers.get('content-type'), Buffer.from(await reply.arrayBuffer())]
}

const answers = new Map()
const server = createServer(async (request, response) => {
  if (!answers.has(request.url)) {
    const [type, body] = await answer(request.url)
    const header = { 'content-type': type }
    answers.set(request.url, /text|json/.test(type) ? [{ ...header, 'content-encoding': 'br' }, brotliCompressSync(body)] : [header, body])
  }
  const [header, body] = answers.get(request.url)
  response.writeHead(200, { ...header, 'content-length': body.length }).end(body)
})
await new Promise(done => server.listen(0, done))
const address = `http://localhost:${server.address().port}/wap`

const browser = await chromium.launch({ executablePath: findChromium(), args: ['--disable-gpu', '--disable-background-networking'] })
async function openPhone() {
  const context = await browser.newContext({ viewport: { width: 375, height: 812 }, deviceScaleFactor: 2, hasTouch: true, isMobile: true, locale: 'zh-CN' })
  const page = await context.newPage()
  return { page, devtools: await context.newCDPSession(page), close: () => context.close() }
}

// ---- what 150 pages leave behind ----

/** Keeps the timers that have neither run nor been cleared. */
function watchTimers() {
  window.timers = new Set()
  for (const [set, clear] of [['setTimeout', 'clearTimeout'], ['setInterval', 'clearInterval']]) {
    const [start, stop] = [window[set], window[clear]]
    window[set] = (run, ...rest) => {
      const id = start((...given) => {
        if (set === 'setTimeout') window.timers.delete(id)
        run(...given)
      }, ...rest)
      window.timers.add(id)
      return id
    }
    window[clear] = id => {
      window.timers.delete(id)
      stop(id)
    }
  }
}

async function countLeft() {
  const { page, devtools, close } = await openPhone()
  await page.addInitScript(watchTimers)
  await page.addInitScript(() => localStorage.setItem('app:announcementId', '1'))
  await page.goto(`${address}/`, { waitUntil: 'networkidle' })
  const home = page.url()
  const visit = async count => {
    const ways = ['搜索', '分类', '更多', '公告', '岚山高山云雾绿茶']
    for (let i = 0; i < count; i++) {
      await page.evaluate(words => document.evaluate(`//*[contains(text(), "${words}")]`, document.body).iterateNext().click(), ways[i % ways.length])
      await page.waitForURL(url => url.href !== home)
      await page.goBack()
      await page.waitForURL(home)
    }
    await page.waitForTimeout(3000)
    await devtools.send('HeapProfiler.collectGarbage')
    const { nodes, jsEventListeners: listeners } = await devtools.send('Memory.getDOMCounters')
    return { ...(await page.evaluate(() => ({ pages: document.querySelectorAll('[data-page]').length, timers: window.timers.size }))), nodes, listeners }
  }
  // What the first visits load stays for good.
  const before = await visit(10)
  const after = await visit(150)
  await close()
  return Object.entries(after).map(([name, count]) => `${count - before[name]} ${name}`).join(', ')
}
console.log(`Opening and leaving 150 pages leaves behind: ${await countLeft()}`)

// ---- the first goods ----

/** When the first picture of a goods item had been painted, and how much script had come by then. */
async function measure(path) {
  const { page, devtools, close } = await openPhone()
  await devtools.send('Network.enable')
  await devtools.send('Network.emulateNetworkConditions', { offline: false, latency: 60, downloadThroughput: 9e6 / 8, uploadThroughput: 9e6 / 8 })
  await devtools.send('Emulation.setCPUThrottlingRate', { rate: 4 })
  // Nothing is asked of the page before it is done: that would slow it.
  await page.goto(address + path, { waitUntil: 'networkidle' })
  const figures = await page.evaluate(async () => {
    const paints = await new Promise(done => new PerformanceObserver(list => done(list.getEntries())).observe({ type: 'largest-contentful-paint', buffered: true }))
    const time = paints.find(({ url }) => url.includes('/goods/')).startTime
    const scripts = performance.getEntriesByType('resource').filter(({ name, responseStart }) => name.endsWith('.js') && responseStart < time)
    return { time, script: scripts.reduce((sum, { encodedBodySize }) => sum + encodedBodySize, 0) }
  })
  await close()
  return figures
}

const app = []
const bare = []
for (let run = 0; run < 15; run++) {
  bare.push(await measure('/bare'))
  app.push(await measure('/'))
}
const median = (all, figure) => all.map(one => one[figure]).sort((a, b) => a - b)[7]
const [appTime, bareTime] = [app, bare].map(all => median(all, 'time'))
console.log(`First goods on the home tab: ${(appTime / bareTime).toFixed(2)} times a bare page's time (${Math.round(appTime)} to ${Math.round(bareTime)} ms)`)
console.log(`Script that comes before them: ${(median(app, 'script') / 1000).toFixed(1)} KB compressed`)

await browser.close()
server.close()
