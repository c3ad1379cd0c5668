import { live, openSignedIn, slowDown } from './phone.mjs'

/**
 * Simulates the chat server: sends a long text with this number of `parts` at once, then one more
 * character every 50 ms.
 */
function answerSlowly(parts) {
  const server = window.fetch
  const say = content => new TextEncoder().encode(`data: ${JSON.stringify({ content })}\n\n`)
  const wait = time => new Promise(done => setTimeout(done, time))
  window.fetch = (url, init) => {
    if (!String(url).includes('chat_query')) return server(url, init)
    const body = new ReadableStream({
      async start(answer) {
        // Once the first word has been typed, the app shows the following text immediately.
        answer.enqueue(say('好'))
        await wait(500)
        for (let part = 0; part < parts; part++)
          answer.enqueue(
            say(
              `\n\n### 第${part + 1}步\n\n先看**坐高**，再看扶手，${'坐垫偏硬，久坐不塌。'.repeat(8)}\n\n1. 起身不费力\n2. 扶手比桌面低`,
            ),
          )
        answer.enqueue(say('\n\n最后'))
        while (true) {
          await wait(50)
          answer.enqueue(say('坐'))
        }
      },
    })
    return Promise.resolve(new Response(body))
  }
}

/** Counts the frames rendered in three seconds while an answer grows. */
async function countFrames(parts) {
  const page = await openSignedIn()
  await page.addInitScript(answerSlowly, parts)
  await page.goto(`${live}addon/shop/pages/ai/newConversation/index?text=x`)
  await page.getByText('最后坐').waitFor()
  await slowDown(page)
  await page.waitForTimeout(1000)
  const figures = await page.evaluate(async () => {
    const frame = () => new Promise(requestAnimationFrame)
    const start = await frame()
    let frames = 0
    while ((await frame()) < start + 3000) frames++
    return {
      frames,
      letters: document.querySelector('.rich-text').parentElement.textContent.length,
    }
  })
  await page.context().close()
  return figures
}

export default async function () {
  const [long, short] = [await countFrames(35), await countFrames(0)]
  console.log(
    `An answer of ${long.letters} letters that grows, against one of ${short.letters}: ${(long.frames / short.frames).toFixed(2)} of the frames (${long.frames} to ${short.frames} in three seconds)`,
  )
}
