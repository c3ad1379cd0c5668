/*
 * Opens and leaves a tour of the app's pages twice in one browser page and prints how many page
 * elements, timers, DOM nodes and listeners the second round added. The tour is chosen in Node
 * from the sandbox's list of screens, while the timer count comes from a script that wraps the
 * timer functions before the app loads.
 */
import { runnerImport } from 'vite'
import { live, openSignedIn } from './phone.mjs'

/** Records the timers that have neither run nor been cleared. */
function watchTimers() {
  // Browsers number timeouts and intervals from one pool, so a single set can hold both.
  window.timers = new Set()
  for (const [set, clear] of [
    ['setTimeout', 'clearTimeout'],
    ['setInterval', 'clearInterval'],
  ]) {
    const [start, stop] = [window[set], window[clear]]
    window[set] = (run, ...rest) => {
      const id = start(
        (...given) => {
          // A timeout is done once it fires, but an interval stays in the set until it is cleared.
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

/** The first two pages of each business area, and all pages that poll or count down. */
const { screenGroups } = (await runnerImport('./sandbox/designs/screens.ts')).module
const timed =
  /newcomer.list|seckill.*(list|detail)|turntable|zv_sora.pages.list|pay.result|examine|submitOrder|payCode|pay_code/
/**
 * The position counts within a group: a third link stays only if `timed` matches it. The last
 * filter drops even a first link.
 */
const tour = screenGroups
  .flatMap(({ links }) =>
    links.map(({ url }) => url).filter((url, at) => at < 2 || timed.test(url)),
  )
  .filter(url => !/goods.cart|nearby.index|sow_community.pages.index|entryPage|region/.test(url))

async function countLeft() {
  const page = await openSignedIn()
  const devtools = await page.context().newCDPSession(page)
  await page.addInitScript(watchTimers)
  await page.goto(live, { waitUntil: 'networkidle' })
  const visit = async () => {
    for (const url of tour) {
      // Navigate like the browser's forward and back buttons.
      await page.evaluate(async url => {
        const show = (...pages) =>
          dispatchEvent(
            new PopStateEvent('popstate', { state: { depth: history.state.depth, pages } }),
          )
        const home = { key: 'home', url: '/addon/shop/pages/goods/cart' }
        // The time in the key makes the same url a new entry in the second round.
        show(home, { key: url + Date.now(), url })
        await new Promise(done => setTimeout(done, 400))
        show(home)
      }, url)
    }
    // Lets short timers run out, then collects garbage, so that only nodes still referenced are
    // counted.
    await page.waitForTimeout(4000)
    await devtools.send('HeapProfiler.collectGarbage')
    const { nodes, jsEventListeners: listeners } = await devtools.send('Memory.getDOMCounters')
    return {
      ...(await page.evaluate(() => ({
        pages: document.querySelectorAll('[data-page]').length,
        timers: window.timers.size,
      }))),
      nodes,
      listeners,
    }
  }
  // The first round also loads data that stays in memory, so compare the second round with it.
  const before = await visit()
  const after = await visit()
  await page.context().close()
  return Object.entries(after)
    .map(([name, count]) => `${count - before[name]} ${name}`)
    .join(', ')
}

export default async () =>
  console.log(
    `Opening and leaving ${tour.length} pages of every area leaves behind: ${await countLeft()}`,
  )
