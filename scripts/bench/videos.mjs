import { address, newPhone, sandbox } from './phone.mjs'

/**
 * Swipes through 60 community videos, repeated from the existing ones, and compares memory and DOM
 * nodes after 5 and after 50 videos.
 */
async function countSwiped() {
  const context = await newPhone()
  const page = await context.newPage()
  const devtools = await context.newCDPSession(page)
  const { data } = await (
    await sandbox.request('/api/sow_community/content?page=1&limit=100&content_type=2')
  ).json()
  const posts = Array.from({ length: 60 }, (_, place) => ({
    ...data.data[place % data.data.length],
    content_id: place + 1,
  }))
  await context.addInitScript(
    list => localStorage.setItem('app:dataList', list),
    JSON.stringify(posts),
  )
  await page.goto(`${address}/addon/sow_community/pages/video/infoVideo`, {
    waitUntil: 'networkidle',
  })
  const touch = (type, ...ys) =>
    devtools.send('Input.dispatchTouchEvent', { type, touchPoints: ys.map(y => ({ x: 100, y })) })
  const swipe = async (count, from = 700, to = 150) => {
    for (let i = 0; i < count; i++) {
      await touch('touchStart', from)
      for (let step = 1; step <= 10; step++)
        await touch('touchMove', from + ((to - from) * step) / 10)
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
  // Warm up first, until the browser has compiled the frequently used code.
  await swipe(30)
  const { seen: _, ...before } = await swipe(25, 150, 700)
  const { seen, ...after } = await swipe(45)
  await context.close()
  if (seen !== 50) throw new Error(`${seen} videos instead of 50`)
  return Object.entries(after)
    .map(([name, count]) => `${count} ${name} (${before[name]})`)
    .join(', ')
}

export default async () =>
  console.log(
    `After fifty short videos there are, with those after five in brackets: ${await countSwiped()}`,
  )
