import { live, openSignedIn, slowDown } from './phone.mjs'

/** Returns the median of 9 measurements of the time needed to return to a list of goods. */
async function timeToReturn(length) {
  const page = await openSignedIn()
  await page.route('**/api/shop/goods?*', async route => {
    const reply = await (await route.fetch()).json()
    const rows = reply.data.data
    reply.data.data = Array.from(
      { length },
      (_, at) => rows[at] ?? { ...rows[at % rows.length], goods_id: 10000 + at },
    )
    await route.fulfill({ json: { ...reply, data: { ...reply.data, total: length } } })
  })
  await page.goto(`${live}addon/shop/pages/goods/list`, { waitUntil: 'networkidle' })
  await slowDown(page)
  const times = []
  for (let run = 0; run < 9; run++) {
    await page.locator('article button').first().tap()
    await page.waitForURL('**/goods/detail*')
    await page.waitForLoadState('networkidle')
    const time = await page.evaluate(
      () =>
        new Promise(done => {
          // The first `popstate` may come from the additional history entry of `interceptBack`:
          // listen until the list appears on the screen.
          addEventListener(
            'popstate',
            function measure() {
              const start = performance.now()
              requestAnimationFrame(() => {
                if (document.querySelector('[data-page$="goods/list"]').style.display === 'none')
                  return
                removeEventListener('popstate', measure, true)
                setTimeout(() => done(performance.now() - start))
              })
            },
            true,
          )
          history.back()
        }),
    )
    times.push(time)
    // Wait until the page transition has ended and taps work again.
    await page.waitForTimeout(1000)
  }
  await page.context().close()
  return times.sort((a, b) => a - b)[4]
}

export default async function () {
  const [long, short] = [await timeToReturn(500), await timeToReturn(50)]
  console.log(
    `Coming back to a list of 500 goods, against one of 50: ${(long / short).toFixed(2)} times (${Math.round(long)} to ${Math.round(short)} ms)`,
  )
}
