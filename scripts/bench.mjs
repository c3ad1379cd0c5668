// Measures the production build: npm run bench (with --no-build the one that dist/bench already holds).
// Chromium's processor is slowed four times, the network has 60 ms of delay and 9 Mbit/s.
import { readFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import { extname, join, resolve } from 'node:path'
import { gzipSync } from 'node:zlib'
import { chromium } from 'playwright-core'
import { build, runnerImport } from 'vite'
import { chromium as findChromium } from './chromium.mjs'

const runs = 15
const outDir = 'dist/bench'
if (!process.argv.includes('--no-build')) await build({ logLevel: 'error', build: { outDir, emptyOutDir: true } })

const barePage = await readFile(new URL('bench-bare.html', import.meta.url))
const { default: sandbox } = (await runnerImport('./sandbox/index.ts', { resolve: { alias: { '@': resolve('src') } } })).module
const types = { '.html': 'text/html', '.js': 'text/javascript', '.css': 'text/css', '.png': 'image/png', '.woff2': 'font/woff2' }

async function answer(url) {
  const path = url.split('?')[0]
  if (path === '/wap/bare') return { type: 'text/html', body: barePage }
  if (path.startsWith('/wap/')) {
    const name = extname(path) ? path.slice(5) : 'index.html'
    return { type: types[extname(name)], body: await readFile(join(outDir, name)) }
  }
  const reply = await sandbox.request(url)
  return { type: reply.headers.get('content-type'), body: Buffer.from(await reply.arrayBuffer()) }
}

// Answers are made once and compressed as a real server would, so that the browser's work is all that differs.
const answers = new Map()
const server = createServer(async (request, response) => {
  const key = request.url
  if (!answers.has(key)) {
    const { type, body } = await answer(key)
    answers.set(key, /text|json/.test(type) ? { type, body: gzipSync(body), encoding: 'gzip' } : { type, body })
  }
  const { type, body, encoding } = answers.get(key)
  response.writeHead(200, { 'content-type': type, 'content-length': body.length, ...(encoding && { 'content-encoding': encoding }) })
  response.end(body)
})
await new Promise(done => server.listen(0, done))
const address = `http://localhost:${server.address().port}/wap`

const browser = await chromium.launch({ executablePath: findChromium(), args: ['--disable-gpu', '--disable-background-networking'] })
const openPhone = async () => (await browser.newContext({ viewport: { width: 375, height: 812 }, deviceScaleFactor: 2, hasTouch: true, isMobile: true, locale: 'zh-CN' })).newPage()

/** When the first picture of a goods item had been painted, and how much script had come by then. */
async function measure(path) {
  const page = await openPhone()
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('Network.enable')
  await devtools.send('Network.emulateNetworkConditions', { offline: false, latency: 60, downloadThroughput: 9e6 / 8, uploadThroughput: 9e6 / 8 })
  await devtools.send('Emulation.setCPUThrottlingRate', { rate: 4 })
  // Nothing is asked of the page before it is done: that would slow it.
  await page.goto(address + path, { waitUntil: 'networkidle' })
  const figures = await page.evaluate(async () => {
    const paints = await new Promise(done => new PerformanceObserver(list => done(list.getEntries())).observe({ type: 'largest-contentful-paint', buffered: true }))
    const time = paints.find(({ url }) => url.includes('/goods/'))?.startTime
    const scripts = performance.getEntriesByType('resource').filter(({ name, responseEnd }) => name.endsWith('.js') && responseEnd < time)
    return { time, script: scripts.reduce((sum, { encodedBodySize }) => sum + encodedBodySize, 0) }
  })
  await page.context().close()
  return figures
}

const median = values => values.sort((a, b) => a - b)[Math.floor(values.length / 2)]

const app = []
const bare = []
for (let run = 0; run < runs; run++) {
  bare.push(await measure('/bare'))
  app.push(await measure('/'))
}
const times = [app, bare].map(all => median(all.map(({ time }) => time)))
console.log(`First goods on the home tab: ${(times[0] / times[1]).toFixed(2)} times a bare page's time (${times.map(Math.round).join(' ms, ')} ms)`)
console.log(`Script before that: ${(median(app.map(({ script }) => script)) / 1000).toFixed(1)} KB compressed`)

await browser.close()
server.close()
