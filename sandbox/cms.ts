import type * as api from '../src/api/article'
import { answer } from './answer'
import { dateText, daysAgo, parseTable, refuse, seeded } from './basics'
import { picture } from './pictures'
import { demoVideo } from './video'

const categories = [
  { category_id: 4, name: '好物指南' },
  { category_id: 2, name: '生活方式' },
  { category_id: 3, name: '平台动态' },
]

// Columns: category ID, emoji, title, summary.
const rows = parseTable(`
  4|🍵🫖|一杯好茶的三个细节：水温、时间与器皿|好茶不难泡，记住八十度、三分钟和一把白瓷壶。
  4|🎧🎶|降噪耳机怎么选？通勤、办公、运动各有答案|
  2|🪴☀️|阳台不大，也能有一片绿|从三盆不怕忘浇水的植物开始。
  4|🥾⛰️|第一次徒步，这些装备够用了|鞋、水、外套，其余都是锦上添花。
  3|🚚📦|偏远地区包邮范围扩大到三十个城市|
  2|🍳🥗|十五分钟晚餐：一口锅做三道菜|
  4|☂️🌧️|一把好伞要看骨架，不只看伞面|
  3|🎁🧧|新人礼包升级：首单最高减三十元|注册后三天内有效。
  2|🛏️🌙|睡得好一点：床垫、枕头和一盏暖灯|
  4|👟🏃|跑步鞋穿多久该换？看鞋底就知道|
  2|🧺🌳|周末野餐清单，照着装就行|
  3|🛡️✅|七天无理由退货，这样申请最快|
  4|⌨️💻|机械键盘的青轴、红轴到底差在哪|
`)

const table = `<table><tbody>
  <tr><th>茶类</th><th>水温</th><th>时间</th></tr>
  <tr><td>绿茶</td><td>80℃</td><td>2～3 分钟</td></tr>
  <tr><td>乌龙茶</td><td>95℃</td><td>1 分钟，可续水</td></tr>
  <tr><td>红茶</td><td>90℃</td><td>3 分钟</td></tr>
</tbody></table>`
const firstArticlePart = `<h2>水温与时间</h2>${table}<h2>看一遍就会</h2><p><video src="${demoVideo}" controls></video></p><p><img src="${picture('goods', '🍵', 2)}"></p>`
/** Returns the text of an article. Only the first one has a table, a video and a second picture. */
const articleBody = (emoji: string, title: string, index: number) => `
  <p>很多人问过我们这个问题。编辑部用了两周时间，把手边的东西都试了一遍，得到的答案比想象中简单。</p>
  <p><img src="${picture('banner', emoji, title.slice(0, 7), '岚栖编辑部')}"></p>
  <h2>先看最常用的场景</h2>
  <p>每天都会用到的东西，值得多花一点时间挑选。<strong>用得顺手</strong>比参数好看更重要。</p>
  ${index ? '' : firstArticlePart}
  <h2>写在最后</h2>
  <p>好物不必贵，合适就好。想看看实物？<a href="/addon/shop/pages/goods/detail?goods_id=101">到商城逛逛</a>。</p>`

// Lessons of the academy. Columns: emoji, subject, teacher.
const subjects = parseTable(`
  🎬|短视频前三秒怎么拍|林夏
  📦|开店第一周要做的七件事|周明远
  💡|一盏灯拍出好商品图|林夏
  📈|看懂店铺数据，只要三个数字|陈可
  🎤|直播间里怎么介绍一件商品|周明远
  💬|客服回复模板，照着用就行|沈小满
  🧧|活动怎么定价才不亏|陈可
  🚚|发货、退货与运费险|沈小满
`)
const levels = ['入门', '进阶', '实战', '答疑']
const lessons = () =>
  levels.flatMap((level, round) =>
    subjects.map(([emoji, subject, author], index) => {
      const position = round * subjects.length + index
      return {
        id: 101 + position,
        type: 1,
        // Most lessons are in the first category, so that its list has a second page.
        category_id: position < 22 ? 4 : 2 + (position % 2),
        recommend_type: position < 5 ? 1 : 0,
        title: `${subject}（${level}）`,
        intro: author,
        author,
        summary: '',
        image: picture('frame', emoji),
        content: '',
        video_url: demoVideo,
        create_time: dateText(daysAgo(position * 2 + 1)),
        visit: 86 + position,
        visit_virtual: 26000 - position * 800,
      }
    }),
  )

export const articles = seeded(() => ({
  list: [
    ...rows.map(([category, emoji, title, summary], index) => ({
      id: index + 11,
      type: 0,
      recommend_type: 0,
      category_id: Number(category),
      title,
      intro: summary || '岚栖编辑部',
      summary,
      image: picture('goods', [...new Intl.Segmenter().segment(emoji)][0].segment),
      content: articleBody(emoji, title, index),
      create_time: dateText(daysAgo(index * 3 + 1)),
      visit: 12 + index,
      visit_virtual: 600 - index * 37,
    })),
    ...lessons(),
  ],
}))

// Articles for merchants: the rules (article 1) and tutorial videos (category 1). Merchants' pages
// request them by ID or category; all other article lists omit them.
const rules = `
  <h2>一、入驻</h2><p>商家应提供真实、有效的营业执照、身份证明和门店照片，资料变更后应及时更新。</p>
  <h2>二、经营</h2><p>商品和服务应明码标价，不得对使用平台付款的顾客加价或区别对待。</p>
  <h2>三、结算</h2><p>顾客的付款按约定比例计入商家流水。提款经审核后打入结算卡，对私每笔手续费 1 元，对公每笔 8 元。</p>
  <h2>四、违规处理</h2><p>对虚构交易、出借收款码等行为，平台有权暂停收款与提款，情节严重的终止合作。</p>`
const forMerchants = [
  { category_id: 0, title: '数字店铺商家规则', content: rules },
  ...['个体工商户认证教程', '企业认证教程', '小微商户认证教程', '认证常见问题'].map(title => ({
    category_id: 1,
    title,
    content: demoVideo,
  })),
].map((article, index) => ({
  ...articles.list[0],
  ...article,
  id: index + 1,
  intro: '',
  summary: '',
}))

const find = (id: unknown) =>
  [...articles.list, ...forMerchants].find(article => article.id === Number(id)) ??
  refuse('文章不存在')

answer<typeof api.getArticleCategoryList>('GET /cms/category', () => ({ data: categories }), {
  visitor: true,
})
answer<typeof api.getArticleList>(
  'GET /cms/article',
  ({ params: { category_id, title = '', type = 0, recommend_type, article_id }, page }) =>
    page(
      (Number(category_id) === 1 ? forMerchants : articles.list).filter(
        article =>
          article.type === Number(type) &&
          (!Number(category_id) || article.category_id === Number(category_id)) &&
          (!Number(recommend_type) || article.recommend_type === Number(recommend_type)) &&
          article.id !== Number(article_id) &&
          article.title.includes(title.trim()),
      ),
    ),
  { visitor: true },
)
answer<typeof api.getArticleDetail>('GET /cms/article/:id', ({ params }) => find(params.id), {
  visitor: true,
})
answer<typeof api.addArticleVisit>(
  'PUT /cms/article/visit/:id',
  ({ params }) => {
    find(params.id).visit++
  },
  { visitor: true },
)
