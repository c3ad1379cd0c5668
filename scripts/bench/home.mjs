import { brotliCompressSync } from 'node:zlib'
import { address, compressedSize, newPhone, outDir, slowDown, slowLine } from './phone.mjs'

/** Marks every element, so that the browser reports when it has been painted. */
function watchPaints() {
  const label = () =>
    document
      .querySelectorAll(':not([elementtiming])')
      .forEach(element => element.setAttribute('elementtiming', ''))
  new MutationObserver(label).observe(document, { childList: true, subtree: true })
}

/**
 * Returns when the last part of the first screen was painted, its layout shift, and the paths of the
 * scripts loaded before.
 */
async function readFigures() {
  const read = type =>
    new Promise(done => {
      new PerformanceObserver(list => done(list.getEntries())).observe({ type, buffered: true })
      setTimeout(done, 200, [])
    })
  const parts = new Map()
  for (const { intersectionRect, url, element, renderTime } of await read('element')) {
    // Only the first paint counts: a picture repainted in the same place was already visible.
    if (intersectionRect.width && !parts.has(url || element)) parts.set(url || element, renderTime)
  }
  const time = Math.max(...parts.values())
  const scripts = performance
    .getEntriesByType('resource')
    .filter(({ name, responseStart }) => name.endsWith('.js') && responseStart < time)
  return {
    time,
    shift: (await read('layout-shift')).reduce((sum, { value }) => sum + value, 0),
    scripts: scripts.map(({ name }) => name.slice(name.indexOf('assets/'))),
  }
}

async function visit(context, path) {
  const page = await context.newPage()
  await slowLine(page)
  await slowDown(page)
  // Do not query the page until it has loaded: that would slow it down.
  await page.goto(address + path, { waitUntil: 'networkidle' })
  const figures = await page.evaluate(readFigures)
  await page.close()
  const scriptSize = await compressedSize(outDir, figures.scripts, brotliCompressSync)
  return { ...figures, scriptSize }
}

export default async function () {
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
  console.log(
    `Script that comes before it: ${median(visits.first.app, 'scriptSize').toFixed(1)} KB compressed`,
  )
}
