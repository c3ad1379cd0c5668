// Measures the production build: npm run bench (with --no-build the one that dist/bench already holds).
// Chromium's processor is slowed four times, the network has 60 ms of delay and 9 Mbit/s.
import { readFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import { extname, join, resolve } from 'node:path'
import { brotliCompressSync, gzipSync } from 'node:zlib'
import { chromium } from 'playwright-core'
import { build, preview, runnerImport } from 'vite'
import { chromium as findChromium } from './chromium.mjs'

const outDir = 'dist/bench'
if (!process.argv.includes('--no-build')) await build({ logLevel: 'error', build: { outDir, emptyOutDir: true } })

// ---- a server whose answers are made once, so that the browser's work is all that differs ----

const { default: sandbox } = (await runnerImport('./sandbox/index.ts', { resolve: { alias: { '@': resolve('src') } } })).module
const types = { '.html': 'text/html', '.js': 'text/javascript', '.css': 'text/css', '.png': 'image/png', '.woff2': 'font/woff2' }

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
    const header = { 'content-type': type, ...(/image|javascript|css|font/.test(type) && { 'cache-control': 'max-age=3600' }) }
    answers.set(request.url, /text|json/.test(type) ? [{ ...header, 'content-encoding': 'br' }, brotliCompressSync(body)] : [header, body])
  }
  const [header, body] = answers.get(request.url)
  response.writeHead(200, { ...header, 'content-length': body.length }).end(body)
})
await new Promise(done => server.listen(0, done))
const address = `http://localhost:${server.address().port}/wap`

const browser = await chromium.launch({ executablePath: findChromium(), args: ['--disable-gpu', '--disable-background-networking'] })
/** Nothing stored but that the announcement has been read. */
async function newPhone() {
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

/** What needs a member is measured against the working sandbox. */
const previewServer = await preview({ logLevel: 'error', build: { outDir }, preview: { port: 0 } })
const live = `http://localhost:${previewServer.httpServer.address().port}/wap/`
async function openSignedIn() {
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

// ---- what pages leave behind ----

/** Keeps the timers that have neither run nor been cleared. */
function watchTimers() {
  window.timers = new Set()
  for (const [set, clear] of [
    ['setTimeout', 'clearTimeout'],
    ['setInterval', 'clearInterval'],
  ]) {
    const [start, stop] = [window[set], window[clear]]
    window[set] = (run, ...rest) => {
      const id = start(
        (...given) => {
          if (set === 'setTimeout') window.timers.delete(id)
          run(...given)
        },
        ...rest,
      )
      window.timers.add(id)
      return id
    }
    window[clear] = id => {
      window.timers.delete(id)
      stop(id)
    }
  }
}

/** Of every area its first pages, and those that poll or count down. */
const { screenGroups } = (await runnerImport('./sandbox/designs/screens.ts')).module
const timed = /newcomer.list|seckill.*(list|detail)|turntable|zv_sora.pages.list|pay.result|examine|submitOrder|payCode|pay_code/
const tour = screenGroups
  .flatMap(({ links }) => links.map(({ url }) => url).filter((url, at) => at < 2 || timed.test(url)))
  .filter(url => !/goods.cart|nearby.index|sow_community.pages.index|entryPage|region/.test(url))

async function countLeft() {
  const page = await openSignedIn()
  const devtools = await page.context().newCDPSession(page)
  await page.addInitScript(watchTimers)
  await page.goto(live, { waitUntil: 'networkidle' })
  const visit = async () => {
    for (const url of tour) {
      // As the browser's forward and back keys do it.
      await page.evaluate(async url => {
        const show = (...pages) => dispatchEvent(new PopStateEvent('popstate', { state: { depth: history.state.depth, pages } }))
        const home = { key: 'home', url: '/addon/shop/pages/goods/cart' }
        show(home, { key: url + Date.now(), url })
        await new Promise(done => setTimeout(done, 400))
        show(home)
      }, url)
    }
    await page.waitForTimeout(4000)
    await devtools.send('HeapProfiler.collectGarbage')
    const { nodes, jsEventListeners: listeners } = await devtools.send('Memory.getDOMCounters')
    return {
      ...(await page.evaluate(() => ({ pages: document.querySelectorAll('[data-page]').length, timers: window.timers.size }))),
      nodes,
      listeners,
    }
  }
  // What the first visits load stays for good.
  const before = await visit()
  const after = await visit()
  await page.context().close()
  return Object.entries(after)
    .map(([name, count]) => `${count - before[name]} ${name}`)
    .join(', ')
}
console.log(`Opening and leaving ${tour.length} pages of every area leaves behind: ${await countLeft()}`)

// ---- a page that a link opens ----

for (const path of ['addon/shop/pages/order/list', 'addon/pay/pages/checkstand/checkstand?orderNo=CPS6001&mold=freshFlower']) {
  const page = await openSignedIn()
  const files = new Set()
  page.on('request', request => files.add(request.url().match(/assets.*\.(js|css)$/)?.[0]))
  await page.goto(live + path, { waitUntil: 'networkidle' })
  files.delete(undefined)
  const sizes = await Promise.all([...files].map(async file => gzipSync(await readFile(join(outDir, file))).length))
  const size = Math.round(sizes.reduce((sum, one) => sum + one) / 1000)
  console.log(`${path.split('?')[0]} opened by a link: ${files.size} files, ${size} KB of script and style, gzipped`)
  await page.context().close()
}

// ---- a tap on a seat, a letter in a long form ----

/** The middle one of 41 times, from the event until script and layout are done. */
async function timeOf(path, selector) {
  const page = await openSignedIn()
  await page.goto(live + path, { waitUntil: 'networkidle' })
  await (await page.context().newCDPSession(page)).send('Emulation.setCPUThrottlingRate', { rate: 4 })
  const time = await page
    .locator(selector)
    .locator('visible=true')
    .first()
    .evaluate(async target => {
      const times = []
      for (let run = 0; run < 41; run++) {
        const start = performance.now()
        if (target.matches('input')) {
          target.value = '1'.repeat((run % 5) + 1)
          target.dispatchEvent(new Event('input', { bubbles: true }))
        } else target.click()
        // The app draws in a microtask of its own.
        await Promise.resolve()
        document.body.getBoundingClientRect()
        times.push(performance.now() - start)
        await new Promise(done => requestAnimationFrame(() => setTimeout(done)))
      }
      return times.sort((a, b) => a - b)[20]
    })
  await page.context().close()
  return time
}
const hall = session => [`addon/movie/pages/chooseSeat/index?cinemaId=301&movieId=1&sessionId=${session}`, 'button[aria-pressed]:enabled']
const field = 'input:not([readonly], [disabled])'
for (const [what, large, small] of [
  ['A seat in a hall of 600, against one of 60', hall('1-2'), hall('1-1')],
  [
    'A letter in the intake form, against the sign-in',
    ['addon/merchantEnter/pages/enter/enter', field],
    ['app/pages/auth/verification', field],
  ],
]) {
  // A few milliseconds differ much from one opening to the next: five each, in turns, and the middle one counts.
  const rounds = []
  for (let round = 0; round < 5; round++) rounds.push([await timeOf(...large), await timeOf(...small)])
  const times = [0, 1].map(side => rounds.map(pair => pair[side]).sort((a, b) => a - b)[2])
  console.log(`${what}: ${(times[0] / times[1]).toFixed(2)} times (${times.map(time => time.toFixed(1)).join(' to ')} ms)`)
}

// ---- what fifty short videos leave behind ----

/** Swipes through the community's videos, as often as there are any, and counts what is there after five and after fifty. */
async function countSwiped() {
  const context = await newPhone()
  const page = await context.newPage()
  const devtools = await context.newCDPSession(page)
  const { data } = await (await sandbox.request('/api/sow_community/content?page=1&limit=100&content_type=2')).json()
  const posts = Array.from({ length: 60 }, (_, place) => ({ ...data.data[place % data.data.length], content_id: place + 1 }))
  await context.addInitScript(list => localStorage.setItem('app:dataList', list), JSON.stringify(posts))
  await page.goto(`${address}/addon/sow_community/pages/video/infoVideo`, { waitUntil: 'networkidle' })
  const touch = (type, ...ys) => devtools.send('Input.dispatchTouchEvent', { type, touchPoints: ys.map(y => ({ x: 100, y })) })
  const swipe = async (count, from = 700, to = 150) => {
    for (let i = 0; i < count; i++) {
      await touch('touchStart', from)
      for (let step = 1; step <= 10; step++) await touch('touchMove', from + ((to - from) * step) / 10)
      await touch('touchEnd')
      await page.waitForTimeout(500)
    }
    await devtools.send('HeapProfiler.collectGarbage')
    const { nodes } = await devtools.send('Memory.getDOMCounters')
    const { usedSize } = await devtools.send('Runtime.getHeapUsage')
    const [seen, players] = await page.evaluate(() => [
      Math.round(document.querySelector('.snap-y').scrollTop / innerHeight),
      document.querySelectorAll('video').length,
    ])
    return { seen, players, nodes, 'KB of memory': Math.round(usedSize / 1000) }
  }
  // The browser compiles what runs often: that is done by then.
  await swipe(30)
  const { seen: _, ...before } = await swipe(25, 150, 700)
  const { seen, ...after } = await swipe(45)
  await context.close()
  if (seen !== 50) throw new Error(`${seen} videos instead of 50`)
  return Object.entries(after)
    .map(([name, count]) => `${count} ${name} (${before[name]})`)
    .join(', ')
}
console.log(`After fifty short videos there are, with those after five in brackets: ${await countSwiped()}`)

// ---- the home tab's first screen ----

/** Lets the browser tell when each part of the screen has been painted. */
function watchPaints() {
  const label = () => document.querySelectorAll(':not([elementtiming])').forEach(element => element.setAttribute('elementtiming', ''))
  new MutationObserver(label).observe(document, { childList: true, subtree: true })
}

/** When the last part of the first screen had been painted, how far parts of it moved, and how much script came before. */
async function readFigures() {
  const read = type =>
    new Promise(done => {
      new PerformanceObserver(list => done(list.getEntries())).observe({ type, buffered: true })
      setTimeout(done, 200, [])
    })
  const parts = new Map()
  for (const { intersectionRect, url, element, renderTime } of await read('element')) {
    // A picture that is drawn anew in its place has been there since its first time.
    if (intersectionRect.width && !parts.has(url || element)) parts.set(url || element, renderTime)
  }
  const time = Math.max(...parts.values())
  const scripts = performance.getEntriesByType('resource').filter(({ name, responseStart }) => name.endsWith('.js') && responseStart < time)
  return {
    time,
    shift: (await read('layout-shift')).reduce((sum, { value }) => sum + value, 0),
    script: scripts.reduce((sum, { encodedBodySize }) => sum + encodedBodySize, 0),
  }
}

async function visit(context, path) {
  const page = await context.newPage()
  const devtools = await context.newCDPSession(page)
  await devtools.send('Network.enable')
  await devtools.send('Network.emulateNetworkConditions', {
    offline: false,
    latency: 60,
    downloadThroughput: 9e6 / 8,
    uploadThroughput: 9e6 / 8,
  })
  await devtools.send('Emulation.setCPUThrottlingRate', { rate: 4 })
  // Nothing is asked of the page before it is done: that would slow it.
  await page.goto(address + path, { waitUntil: 'networkidle' })
  const figures = await page.evaluate(readFigures)
  await page.close()
  return figures
}

const runs = 15
const visits = { first: { app: [], bare: [] }, repeated: { app: [], bare: [] } }
for (let run = 0; run < runs; run++) {
  for (const [name, path] of [
    ['bare', '/bare'],
    ['app', '/'],
  ]) {
    const context = await newPhone()
    await context.addInitScript(watchPaints)
    visits.first[name].push(await visit(context, path))
    visits.repeated[name].push(await visit(context, path))
    await context.close()
  }
}
const median = (all, figure) => all.map(one => one[figure]).sort((a, b) => a - b)[(runs - 1) / 2]
for (const [kind, { app, bare }] of Object.entries(visits)) {
  const [appTime, bareTime] = [app, bare].map(all => median(all, 'time'))
  console.log(
    `The home tab's first screen, ${kind} visit: ${(appTime / bareTime).toFixed(2)} times a bare page's time (${Math.round(appTime)} to ${Math.round(bareTime)} ms), layout shift ${Math.max(...app.map(({ shift }) => shift)).toFixed(3)}`,
  )
}
console.log(`Script that comes before it: ${(median(visits.first.app, 'script') / 1000).toFixed(1)} KB compressed`)

await browser.close()
server.close()
await previewServer.close()
