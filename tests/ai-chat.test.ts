import { expect, it, vi } from 'vitest'
import { assistant } from '../sandbox/ai-chat'
import { articles } from '../sandbox/cms'
import {
  currentPage,
  goBack,
  waitForPage,
  openApp,
  refuseOnce,
  see,
  waitUntilGone,
  tap,
  type,
  sleep,
  delayRequest,
} from './app'

const conversation = '/addon/shop/pages/ai/newConversation/index'
/** Waits for the visible button with this label. */
const findButton = (label: string) =>
  vi.waitFor(
    () =>
      [...document.querySelectorAll(`[aria-label=${label}]`)].find(
        button => !button.closest('[style*="display: none"]'),
      ) ?? Promise.reject(label),
    12000,
  )
async function sendQuestion(question: string) {
  await type('请输入你的问题吧', question)
  await tap(await findButton('发送'))
}
const isQuestion = (url: string) => url.includes('chat_query')
/** The sandbox's answer to "你好". */
const greeting = '你好！想聊点什么？'

/** A response in chunks of five bytes, which split lines and characters anywhere. */
const streamInChunks = (text: string) =>
  new Response(
    new ReadableStream({
      async start(body) {
        const bytes = new TextEncoder().encode(text)
        for (let at = 0; at < bytes.length; at += 5) {
          body.enqueue(bytes.slice(at, at + 5))
          await new Promise(done => setTimeout(done))
        }
        body.close()
      },
    }),
  )
/**
 * Answers every question with this text, and the sandbox all other requests. Returns the mock that
 * receives the questions.
 */
function answerQuestionsWith(text: string) {
  const server = fetch
  const answerQuestion = vi.fn(async () => streamInChunks(text))
  vi.stubGlobal('fetch', (url: string, init?: RequestInit) =>
    isQuestion(url) ? answerQuestion() : server(url, init),
  )
  return answerQuestion
}

it('shows an answer while it is generated, stops the next answer on demand, and lists both in the history', async () => {
  // A question keeps its text while another tab is open.
  await openApp('/addon/shop/pages/ai/home/index')
  await tap(await findButton('关闭'))
  await tap('对话')
  await type('请输入你的问题吧', ' 你好 & 1=1 ')
  await tap(
    [...document.querySelectorAll('button')].find(button => button.textContent!.trim() === 'AI')!,
  )
  await see('AI创作')
  await tap('对话')
  await tap(await findButton('发送'))

  // The screen reader announces the answer only when it is complete.
  await see('思考中...')
  await see('你好！想聊')
  const firstAnnouncement = vi.waitUntil(
    () => document.querySelector('p[role=status]')!.textContent,
    12000,
  )
  await see(greeting)
  expect(await firstAnnouncement).toBe(greeting)

  // No further character may appear after "停止", even if the server takes long to stop.
  await sendQuestion('讲一个故事')
  await see('从前，森')
  const releaseStop = delayRequest('chat_pause')
  await tap(await findButton('停止'))
  const { textContent: textWhenStopped } = await see('从前，森')
  await sleep(200)
  expect((await see('从前，森')).textContent).toBe(textWhenStopped)
  releaseStop()
  await findButton('发送')
  const stoppedAnswer = assistant.talks[0].answer_markdown
  expect(stoppedAnswer).not.toContain('就是它自己')

  await goBack()
  await tap(await findButton('对话历史'))
  await tap('你好 & 1=1')
  await see(greeting)
  await see(stoppedAnswer.replace(/\s+/g, ' ').trim())
})

it.each([
  {
    response: 'an answer cut anywhere, whose last line has no end',
    text: 'data: {"content":"一<"}\n{"content":"b>**二**</b> "}\n\n{"content":"1 < 2 😀"}\ndata: {"other":1}\nx\n{"content":"完"}',
    shown: '一二 1 < 2 😀完',
    isAnswered: true,
  },
  {
    response: 'a refusal',
    text: '{\n"code": 0,\n"msg": "今日次数已用完",\n"data": null}',
    shown: '今日次数已用完',
    isAnswered: false,
  },
  {
    response: 'an error page',
    text: '<h1>502 Bad Gateway</h1>',
    shown: '出错了，请重试',
    isAnswered: false,
  },
])(
  'shows $response, and keeps the text of an unanswered question in the field',
  async ({ text, shown, isAnswered }) => {
    vi.spyOn(console, 'warn').mockImplementation(() => {})
    answerQuestionsWith(text)
    const question = '几点了'
    await openApp(`${conversation}?text=${question}`)
    await see(shown)
    await findButton('发送')
    expect(document.querySelector('textarea')!.value).toBe(isAnswered ? '' : question)
  },
)

it('restores the conversation after a reload without sending the question again', async () => {
  const { length: talksBefore } = assistant.talks
  await openApp(`${conversation}?text=你好`)
  await see(greeting)
  const reload = () => openApp(currentPage())
  await reload()
  await see(greeting)
  expect(assistant.talks).toHaveLength(talksBefore + 1)
})

it('loads the rest of an answer that was still being generated when the member left', async () => {
  await openApp(`${conversation}?text=早餐`)
  const [talk] = await vi.waitUntil(() => assistant.talks[0].question === '早餐' && assistant.talks)
  // The test writes the answer from here on, instead of the sandbox.
  delete assistant.running[talk.group_id]
  await openApp(currentPage())
  await see('思考中...')
  talk.answer_markdown = '一小时内都是温的。'
  await see('一小时内都是温的。')
  await waitUntilGone('思考中...')
  talk.answer_markdown += '热豆浆也行。'
  await see('热豆浆也行。')
})

it.each([
  { moment: 'after its first words', lost: 'answer', chunksBeforeLoss: 1, shown: greeting },
  { moment: 'before its first words', lost: 'answer', chunksBeforeLoss: 0, shown: greeting },
  { moment: 'to a gateway timeout', lost: 'answer to the gateway', shown: greeting },
  {
    moment: 'before the server has received the question',
    lost: 'question',
    shown: '出错了，请重试',
  },
  { moment: 'before the phone has sent the question', lost: 'network', shown: '出错了，请重试' },
])(
  'shows the final state of an answer whose connection is lost $moment',
  async ({ lost, chunksBeforeLoss = 0, shown }) => {
    vi.spyOn(console, 'error').mockImplementation(() => {})
    const server = fetch
    vi.stubGlobal('fetch', async (url: string, init?: RequestInit) => {
      if (lost === 'network') throw new TypeError('lost')
      if (!isQuestion(url)) return server(url, init)
      if (lost === 'question') throw new TypeError('lost')
      const answer = (await server(url, init)).body!.getReader()
      if (lost === 'answer to the gateway') {
        await answer.cancel()
        return Response.json({ code: 504, msg: '服务繁忙' })
      }
      let chunksLeft = chunksBeforeLoss
      return new Response(
        new ReadableStream({
          async pull(output) {
            if (chunksLeft-- > 0) return output.enqueue((await answer.read()).value)
            answer.cancel()
            output.error(new TypeError('lost'))
          },
        }),
      )
    })
    vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(lost !== 'network')
    await openApp(`${conversation}?text=你好`)
    await see(shown)
  },
)

it.each([
  {
    place: 'in this conversation',
    query: '?text=你好',
    visibleAtFirst: greeting,
    question: '你好',
    answer: greeting,
    answersBefore: 1,
  },
  {
    place: 'in a conversation of an earlier visit',
    query: '?group_id=demoTalk1',
    visibleAtFirst: '坐高 42',
    question: '给外婆选一把舒服的椅子',
    answer: '这是个好问题',
    answersBefore: 0,
  },
])(
  'does not mistake an earlier answer for a lost one if the same question was asked $place',
  async ({ query, visibleAtFirst, question, answer, answersBefore }) => {
    vi.spyOn(console, 'error').mockImplementation(() => {})
    const countAnswers = () =>
      [...document.querySelectorAll('.rich-text')].filter(text =>
        text.textContent!.includes(answer),
      ).length
    await openApp(conversation + query)
    await see(visibleAtFirst)
    await findButton('发送')

    const server = fetch
    let isQuestionReceived = false
    vi.stubGlobal('fetch', async (url: string, init?: RequestInit) => {
      if (!isQuestion(url)) return server(url, init)
      if (isQuestionReceived) (await server(url, init)).body!.cancel()
      throw new TypeError('lost')
    })
    // The question never reached the server, so there is no new answer.
    await sendQuestion(question)
    await see('出错了，请重试')
    expect(countAnswers()).toBe(answersBefore)

    // Only the answer got lost: the app loads it from the server.
    isQuestionReceived = true
    await tap(await findButton('发送'))
    await vi.waitFor(() => expect(countAnswers()).toBe(answersBefore + 1), 12000)
  },
)

it('shows a question as interrupted if it was stopped, or left without an answer on another phone', async () => {
  await openApp(`${conversation}?text=晚餐`)
  await see('思考中...')
  await tap(await findButton('停止'))
  await see('思考中断！')
  await openApp(currentPage())
  await see('思考中断！')

  const questionOfOtherPhone = assistant.talks.find(({ group_id }) => group_id === 'demoTalk0')!
  questionOfOtherPhone.answer_markdown = ''
  await openApp(`${conversation}?group_id=demoTalk0`)
  await see('思考中断！')
})

it.each([
  ['loads late', () => delayRequest('chat_history')],
  [
    'fails at first',
    () => {
      refuseOnce('chat_history', '服务繁忙')
      return () => tap('重试')
    },
  ],
])('shows each question only once if the history %s', async (_, obstructHistory) => {
  const loadHistory = obstructHistory()
  await openApp(`${conversation}?group_id=demoTalk1`)
  await sendQuestion('你好')
  await see(greeting)

  // The history contains the new question, too.
  await loadHistory()
  await see('给外婆选一把舒服的椅子')
  const questions = [...document.querySelectorAll('p')].map(text => text.textContent.trim())
  expect(questions.filter(question => question === '你好')).toHaveLength(1)
})

it.each([
  { reaction: 'accepts', isAccepted: true },
  { reaction: 'refuses', isAccepted: false },
])(
  "sends a question only once if the server $reaction requests from the phone's web view",
  async ({ isAccepted }) => {
    // Only the web view can show an answer while it arrives, so the app tries it first. The native
    // shell is the fallback.
    const webViewQuestions: string[] = []
    vi.stubGlobal('CapacitorWebXMLHttpRequest', {})
    vi.stubGlobal('CapacitorWebFetch', async (url: string) => {
      if (!isAccepted) throw new TypeError('CORS')
      if (!isQuestion(url)) return Response.json({})
      webViewQuestions.push(url)
      return streamInChunks('{"content":"来自网页"}')
    })
    const answerThroughShell = answerQuestionsWith('{"content":"来自外壳"}')

    await openApp(`${conversation}?text=你好`)
    await see(isAccepted ? '来自网页' : '来自外壳')
    expect(webViewQuestions).toHaveLength(isAccepted ? 1 : 0)
    expect(answerThroughShell).toHaveBeenCalledTimes(isAccepted ? 0 : 1)
  },
)

it('shows the free uses again on the next visit, but not on the way back from a page opened from the tab', async () => {
  const aiTab = '/addon/shop/pages/ai/home/index'
  await openApp(aiTab)
  await see('剩余3次')
  await tap(await findButton('关闭'))
  await tap('海报设计')
  await see('暂未开通')

  await tap('文生图')
  await waitForPage('/addon/ai_image/pages/picture/index?isShow=0&model_id=10&key=zv_txxg')
  await goBack()
  await waitForPage(aiTab)
  await waitUntilGone('剩余3次')

  const { switchTab } = await import('@/platform/pages')
  for (const tab of ['/addon/shop/pages/member/index', aiTab]) {
    // Click first. Without a click, the app could take the page change for an effect of an old
    // response, and ignore it.
    dispatchEvent(new MouseEvent('click'))
    await switchTab(tab)
  }
  await see('剩余3次')
})

it('plays one lesson after another, counts each visit, and retries a failed video once', async () => {
  const lessonPage = '/addon/shop/pages/academy/detail'
  await openApp('/addon/shop/pages/academy/index')
  await see('2.6万人看过')
  const [first, second] = articles.list.filter(({ type: kind }) => kind === 1)
  const { visit: visitsBefore } = second
  await tap(document.querySelector('.card')!)
  await waitForPage(`${lessonPage}?id=${first.id}`)
  const video = await vi.waitFor(
    () => document.querySelector('video') ?? Promise.reject('no video'),
    12000,
  )

  // A full-screen video may rotate.
  const allowRotation = vi.spyOn(await import('@/platform/orientation'), 'allowRotation')
  video.dispatchEvent(new Event('webkitbeginfullscreen'))
  expect(allowRotation).toHaveBeenLastCalledWith(true)

  // Only the second failure is shown.
  const load = vi.spyOn(video, 'load')
  video.dispatchEvent(new Event('error'))
  await waitUntilGone('Video Error')
  expect(load).toHaveBeenCalledOnce()
  video.dispatchEvent(new Event('error'))
  await see('Video Error')

  // The next lesson starts without the failure and the rotation of the first one.
  await tap(second.title)
  await waitForPage(`${lessonPage}?id=${second.id}`)
  await vi.waitFor(() => expect(second.visit).toBe(visitsBefore + 1))
  expect(allowRotation).toHaveBeenLastCalledWith(false)
  await waitUntilGone('Video Error')
  await goBack()
  await waitForPage('/addon/shop/pages/academy/index')
})
