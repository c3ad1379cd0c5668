import { live, openSignedIn, slowLine } from './phone.mjs'

/** The app's script and style files that a page asks for, with the time that each took. */
const readFiles = () =>
  performance
    .getEntriesByType('resource')
    .filter(({ name }) => /assets.*\.(js|css)$/.test(name))
    // A script is fetched, and then taken from the browser's cache.
    .filter(({ name }, at, all) => all.findIndex(one => one.name === name) === at)
    .map(({ name, startTime, responseEnd }) => ({ name, startTime, responseEnd }))

/** The files of the shop's goods page beyond those that the home tab takes, and how many wait for others of them. */
export default async function () {
  const page = await openSignedIn()
  await slowLine(page)
  // Nothing is fetched ahead.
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
