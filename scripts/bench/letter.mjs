import { live, openSignedIn, slowDown } from './phone.mjs'

/**
 * Returns the median of 41 measurements. Each one lasts from a click or input event until the
 * page's scripts and layout have finished.
 */
async function timeOf(path, selector) {
  const page = await openSignedIn()
  await page.goto(live + path, { waitUntil: 'networkidle' })
  await slowDown(page)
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
        // The app updates the DOM in a microtask.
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
const hall = session => [
  `addon/movie/pages/chooseSeat/index?cinemaId=301&movieId=1&sessionId=${session}`,
  'button[aria-pressed]:enabled',
]
const field = 'input:not([readonly], [disabled])'

export default async function () {
  for (const [what, large, small] of [
    ['A seat in a hall of 600, against one of 60', hall('1-2'), hall('1-1')],
    [
      'A letter in the intake form, against the sign-in',
      ['addon/merchantEnter/pages/enter/enter', field],
      ['app/pages/auth/verification', field],
    ],
  ]) {
    // Times of a few milliseconds vary with each page load: measure both pages five times,
    // alternately, and compare the medians.
    const rounds = []
    for (let round = 0; round < 5; round++)
      rounds.push([await timeOf(...large), await timeOf(...small)])
    const times = [0, 1].map(side => rounds.map(pair => pair[side]).sort((a, b) => a - b)[2])
    console.log(
      `${what}: ${(times[0] / times[1]).toFixed(2)} times (${times.map(time => time.toFixed(1)).join(' to ')} ms)`,
    )
  }
}
