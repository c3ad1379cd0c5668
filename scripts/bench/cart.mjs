import { live, openSignedIn, slowDown } from './phone.mjs'

/**
 * Returns the median of 9 measurements, each from the tap on the cart until its lines are visible.
 */
async function timeToOpen(length) {
  const page = await openSignedIn()
  await page.addInitScript(length => {
    const { fetch } = window
    let cart
    window.fetch = async (...call) => {
      const reply = await fetch(...call)
      if (!String(call[0]).includes('cart/list')) return reply
      const { data, ...rest } = await reply.json()
      // Repeat the first three lines, which are available for purchase.
      cart ??= JSON.stringify({
        ...rest,
        data: Array.from({ length }, (_, at) => ({ ...data[at % 3], id: 1000 + at })),
      })
      return new Response(cart)
    }
  }, length)
  await page.goto(`${live}addon/shop/pages/goods/cart`, { waitUntil: 'networkidle' })
  await slowDown(page)
  const times = []
  for (let run = 0; run < 9; run++) {
    const time = await page.evaluate(
      () =>
        new Promise(done => {
          const start = performance.now()
          new MutationObserver((_, observer) => {
            if (!document.querySelector('[data-page$="goods/shopping"] .van-stepper')) return
            observer.disconnect()
            requestAnimationFrame(() => setTimeout(() => done(performance.now() - start)))
          }).observe(document, { childList: true, subtree: true })
          document.querySelector('[aria-label=购物车]').click()
        }),
    )
    times.push(time)
    await page.waitForTimeout(1000)
    await page.goBack()
    // Wait until the page transition has ended and taps work again.
    await page.waitForTimeout(1000)
  }
  await page.context().close()
  return times.sort((a, b) => a - b)[4]
}

export default async function () {
  const [large, small] = [await timeToOpen(500), await timeToOpen(30)]
  console.log(
    `A cart of 500 lines, against one of 30: ${(large / small).toFixed(2)} times (${Math.round(large)} to ${Math.round(small)} ms)`,
  )
}
