import { live, openSignedIn, slowLine } from './phone.mjs'

/** Returns the script and style files that a page has requested, with their timing. */
const readFiles = () =>
  performance
    .getEntriesByType('resource')
    .filter(({ name }) => /assets.*\.(js|css)$/.test(name))
    // Skip duplicates: a script is fetched, and then loaded again from the browser's cache.
    .filter(({ name }, at, all) => all.findIndex(one => one.name === name) === at)
    .map(({ name, startTime, responseEnd }) => ({ name, startTime, responseEnd }))

/**
 * Counts the files that the shop's goods page needs in addition to the files of the home tab, and
 * the rounds of requests in which these files load.
 */
export default async function () {
  const page = await openSignedIn()
  await slowLine(page)
  // The data-saving mode disables preloading.
  await page.addInitScript(() =>
    Object.defineProperty(navigator, 'connection', { value: { saveData: true } }),
  )
  const filesOf = async path => {
    await page.goto(live + path, { waitUntil: 'networkidle' })
    return page.evaluate(readFiles)
  }
  const every = (await filesOf('')).map(({ name }) => name)
  const own = (await filesOf('addon/shop/pages/goods/detail?goods_id=101')).filter(
    ({ name }) => !every.includes(name),
  )
  let rounds = 0
  let end = 0
  for (const { startTime } of own) {
    if (startTime < end) continue
    rounds++
    end = Math.min(...own.filter(file => file.startTime >= startTime).map(file => file.responseEnd))
  }
  const home = await page.context().newPage()
  await home.goto(live)
  await home.waitForFunction(
    names => names.every(name => performance.getEntriesByName(name).length),
    own.map(({ name }) => name),
  )
  console.log(
    `The shop's goods page: ${own.length} files of its own in ${rounds} round(s), all there before the first tap`,
  )
  await page.context().close()
}
