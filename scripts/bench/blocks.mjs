import { live, openSignedIn, slowDown, slowLine } from './phone.mjs'

const pages = {
  全部服务: 'app/pages/index/diy?id=111',
  'the flash sale': 'addon/seckill/pages/index',
  AI生图: 'addon/ai_image/pages/index',
  AI视频: 'addon/zv_sora/pages/index',
  数字人: 'addon/cjszr/pages/home/index',
}

function watchShift() {
  window.shift = 0
  const add = list => list.getEntries().forEach(({ value }) => (window.shift += value))
  new PerformanceObserver(add).observe({ type: 'layout-shift', buffered: true })
}

/** Measures the layout shift while a page opens. `wait` delays the server's responses, in ms. */
export async function shiftOf(path, wait = 0) {
  const page = await openSignedIn()
  await page.addInitScript(watchShift)
  await slowLine(page)
  await slowDown(page)
  if (wait)
    await page.route('**/api/**', route => setTimeout(() => route.continue().catch(() => {}), wait))
  await page.goto(live + path, { waitUntil: 'networkidle' })
  // The network is already idle while the slow CPU is still rendering.
  await page.waitForTimeout(4000)
  const shift = await page.evaluate(() => window.shift)
  await page.context().close()
  return shift.toFixed(3)
}

export default async function () {
  for (const [name, path] of Object.entries(pages))
    console.log(`Layout shift while ${name} opens: ${await shiftOf(path)}`)
}
