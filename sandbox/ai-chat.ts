import { streamSSE } from 'hono/streaming'
import type * as api from '../src/api/ai'
import { answer, readParams, server } from './answer'
import { dateInDays, demand, parseTable, seeded } from './basics'
import { memberByToken } from './state/members'

// Columns: days ago, question, answer.
const talks = `
  0|上班路上带什么早餐不会凉？|保温焖烧罐最省心：前一晚放进热粥，早上出门还烫口。\\n想吃干的，就把饭团用锡纸包好，放进保温袋，一小时内都是温的。
  0|给外婆选一把舒服的椅子|看三点：\\n1. 坐高 42 到 45 厘米，起身不费力；\\n2. 有扶手，而且扶手比桌面低；\\n3. 坐垫偏硬，久坐不塌。
  1|茶叶受潮了还能喝吗|没有霉味就可以。用干净的锅小火烘三分钟，放凉后密封。有霉味的请不要再喝。
  2|周末两天去杭州怎么玩|第一天西湖：断桥、苏堤、龙井村喝茶。第二天良渚博物院，下午在运河边走走。
  4|帮我写一段耳机的短视频文案|地铁很吵，世界可以很安静。戴上它，轻点一下，只剩喜欢的那首歌。
  6|阳台朝北，能种什么|绿萝、虎皮兰和蕨类都行，它们不喜欢直晒。浇水等土干透再浇。
  9|孩子怕黑怎么办|留一盏暖色小夜灯，睡前一起检查一遍房间，让他自己关灯。不要笑他胆小。
  12|退货地址在哪里看|在“我的订单”里打开那张订单，点“申请售后”，审核通过后会显示退货地址。
`
interface Talk extends api.ChatRecord {
  member_id: number
  group_id: string
  answer_markdown: string
  date: string
}
export const assistant = seeded(() => {
  const today = parseTable(talks).map(([days, question, answerText], index): Talk => ({
    id: 900 - index,
    member_id: 1001,
    group_id: `demoTalk${index}`,
    question,
    answer_markdown: answerText.replaceAll('\\n', '\n'),
    date: dateInDays(-Number(days)),
  }))
  // `lessons` is a conversation with several pages of messages. `older` has conversations on enough
  // days to fill a second page of the chat history.
  const lessons = Array.from({ length: 24 }, (_, index): Talk => ({
    ...today[0],
    id: 100 + index,
    group_id: 'demoWords',
    question: `每天一个成语，第${index + 1}天`,
    answer_markdown: `第${index + 1}天：日积月累。意思是一天一天慢慢积攒，最后变得很多。`,
    date: dateInDays(-14),
  }))
  const older = Array.from({ length: 22 }, (_, index): Talk => ({
    ...today[3],
    id: 99 - index,
    group_id: `demoOld${index}`,
    question: `${['早餐', '晚餐', '出门', '收纳'][index % 4]}小贴士（${index + 1}）`,
    date: dateInDays(-15 - index),
  }))
  return {
    talks: [...today, ...lessons, ...older],
    /** The answer being written, by conversation ID. */
    running: {} as Record<string, Talk | undefined>,
  }
})

const replies: [about: RegExp, words: string][] = [
  [/你好|您好/, '你好！想聊点什么？'],
  [
    /故事/,
    '从前，森林里住着一只怕黑的小萤火虫，名叫豆豆。\n\n每到晚上，别的萤火虫都点亮灯笼出去玩，只有豆豆躲在叶子下面。直到有一天，一只迷路的小蚂蚁哭着问：“谁能照一照回家的路？”\n\n豆豆深吸一口气，亮起了自己的小灯。原来，黑夜里最亮的那一点光，就是它自己。✨',
  ],
  [
    /视频|文案/,
    '### 先抓住前三秒\n\n1. **开头给结果**：先让人看到成品或反差；\n2. **一条只讲一件事**：卖点越少，记得越牢；\n3. **字幕要大**：很多人是静音刷到的；\n4. **结尾给动作**：告诉观众下一步点哪里。\n\n| 时段 | 内容 |\n|---|---|\n| 前 3 秒 | 成品或反差 |\n| 中段 | 一个卖点 |\n\n```\n投产比 = 成交额 / 投放花费\n```\n\n想提高投产比，就把表现最好的那条换三个开头再投一次。🎬',
  ],
  [
    /^/,
    '这是个好问题。我先说结论：从最小的一步开始，先试一周，再决定要不要继续。\n\n您可以告诉我更多细节，比如预算、时间和喜好，我来帮您列一份清单。',
  ],
]

const pause = (time: number) =>
  new Promise(resolve => setTimeout(resolve, process.env.VITEST ? time / 5 : time))

/** Streams the answer in pieces. If the member stops it, the part written so far is kept. */
server.post('/api/qelt_ai/chat_query', async c => {
  const member = memberByToken(c.req.header('token') ?? '')
  const { message, group_id } = await readParams(c)
  demand(member, '请先登录', 401)
  demand(message && group_id, '请输入问题')
  demand(!message.includes('密码'), '这个问题不能回答，请换一个')
  const talk: Talk = {
    id: Math.max(...assistant.talks.map(({ id }) => id)) + 1,
    member_id: member.member_id,
    group_id,
    question: message,
    answer_markdown: '',
    date: dateInDays(0),
  }
  assistant.talks.unshift(talk)
  assistant.running[group_id] = talk
  return streamSSE(c, async answering => {
    await pause(900)
    for (const content of replies.find(([about]) => about.test(message))![1].match(/[^]{1,4}/gu)!) {
      if (assistant.running[group_id] !== talk) break
      talk.answer_markdown += content
      await answering.writeSSE({ data: JSON.stringify({ content }) })
      await pause(120)
    }
    await answering.writeSSE({ data: '[DONE]' })
  })
})
answer<typeof api.pauseAssistant>('POST /qelt_ai/chat_pause', ({ params }) => {
  delete assistant.running[params.group_id]
})

const talksOf = ({ member_id }: { member_id: number }) =>
  assistant.talks.filter(talk => talk.member_id === member_id)
answer<typeof api.getChatHistory>('GET /qelt_ai/chat_history', ({ member, params, page }) =>
  page(
    talksOf(member)
      .filter(({ group_id }) => group_id === params.group_id)
      .sort((a, b) => b.id - a.id),
  ),
)
answer<typeof api.getChatGroups>('GET /qelt_ai/chat_groups', ({ member, page }) => {
  const chats = new Map<string, api.ChatDay['items'][0] & { date: string }>()
  // List each conversation under the day of its latest question. Its title is its first question.
  for (const { id, group_id, question: title, date } of talksOf(member))
    chats.set(group_id, { id, group_id, title, date: chats.get(group_id)?.date ?? date })
  const dates = [...new Set([...chats.values()].map(({ date }) => date))]
  return page(
    dates.map(date => ({ date, items: [...chats.values()].filter(chat => chat.date === date) })),
  )
})
