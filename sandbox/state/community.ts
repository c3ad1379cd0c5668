import type { CommunityTopic } from '../../src/api/community'
import type { SupplyGoods } from '../../src/api/goods'
import { fromFen, toFen } from '../../src/utils/money'
import { daysAgo, parseTable, seeded } from '../basics'
import { picture } from '../pictures'
import { type Clip, clipPath, clipScene } from '../video'
import { catalogue } from './goods'
import { accounts, type Member } from './members'

export interface Author {
  member_id: number
  nickname: string
  headimg: string
  sex?: number
  birthday?: string
  city?: string
  intro?: string
  planet_id?: string
  back_img?: string
}

// Columns: nickname, avatar, sex (1 male, 2 female), birthday, city, introduction.
export const authors: Author[] = parseTable(`
  青禾|👩|2|1995-04-12|杭州市|喝茶，种花，慢慢生活
  阿远|🧔|1|1988-11-02|成都市|走路去看山的人
  小满|👧|2|2001-05-21|苏州市|每天一点小甜
  林间|👨|1|1992-08-30|昆明市|
  茶茶爱做饭|👩‍🍳|2|1990-01-15|广州市|一口锅，三道菜，十五分钟
  跑者老周|🏃|1|1979-06-08|北京市|第 1200 天晨跑
  大橘的铲屎官|🐱|2|1998-09-17|上海市|家有橘猫一只，体重保密
  木木妈妈|👩‍🍼|2|1991-12-25|南京市|和六岁的木木一起长大
  数码阿杰|🧑‍💻|1|1996-03-03|深圳市|只说真实体验
  南风知我意|👱‍♀️|2|1999-07-07|厦门市|把普通日子穿得好看
  手作研究所|🧑‍🎨|||西安市|蜡烛、陶土和木头
  山月|🦊||||
`).map(([nickname, face, sex, birthday, city, intro], index) => {
  return {
    member_id: 2001 + index,
    nickname,
    headimg: picture('avatar', face),
    sex: Number(sex),
    birthday,
    city,
    intro,
    // The last author has no cloud account.
    planet_id: index === 11 ? '' : String(92001 + index),
  }
})
/** Returns the author of a post or comment, or undefined if the account was deleted. */
export const authorOf = (member_id: unknown): Author | undefined =>
  [...accounts.members, ...authors].find(author => author.member_id === Number(member_id))

export const postCategories = ['美食', '穿搭', '运动', '居家', '数码', '户外', '亲子', '萌宠'].map(
  (category_name, index) => ({
    category_id: index + 1,
    category_name,
  }),
)

export interface Post {
  content_id: number
  member_id: number
  content_type: number
  content_title: string
  content: string
  content_image: string
  content_video: string
  content_cover: string
  content_cover_width: number | ''
  content_cover_height: number | ''
  category_id: number
  topic_ids: number[]
  treasure_ids: number[]
  /** 0 published, 1 in review, -1 rejected, -2 taken down. */
  status: number
  refuse_reason: string
  /** Unix time. */
  time: number
  views: number
  shares: number
  /** Whether comments are closed. */
  is_closed?: boolean
  /** Whether new comments must be reviewed first. */
  is_moderated?: boolean
}

// Columns: clip, category, topics, emoji of the linked goods, more emoji for covers, post titles.
const themes = parseTable(`
  tea|美食|下午茶 慢生活|🍵|🫖 🍋 🧋|周末的下午茶，从一壶绿茶开始；冷泡茶配方，夏天喝这个就够了；八十度、三分钟，别再用开水；办公室也能好好喝茶；一个人的茶席，三件东西；奶茶自己煮，少糖更香；爸爸喝了三十年的茶
  cupcake|美食|家庭烘焙 下午茶|🍓|🍰 🍪 🥐|零失败草莓纸杯蛋糕；第一次做戚风就成功了；草莓季，一定要做的三样甜品；低糖曲奇，孩子抢着吃；周日早晨的可颂香；给妈妈做的生日蛋糕；烤箱新手先买这几样
  noodles|美食|一人食|🍜|🥟 🍲 🍳|十五分钟，一碗葱油拌面；下班后的深夜食堂；一人食也要有仪式感；冰箱剩菜变身指南；汤底的秘密是一勺虾皮；不粘锅到底怎么养；外婆教我的手擀面
  dress|穿搭|今日穿搭|👗|👜 🕶️ 🧣|梨形身材的碎花裙，闭眼入；一条裙子，五种穿法；通勤和约会都能穿；小个子显高的三个细节；草帽是夏天的灵魂；旅行拍照就带这三件；衣橱减法，只留下二十件
  running|运动|晨跑打卡|👟|🏅 🚲 💪|晨跑一百天，变化都在这里；跑鞋穿多久该换，看鞋底；五公里不喘的呼吸法；雨天也想出门跑一圈；第一次半马，完赛就是胜利；膝盖保护，从热身开始；和朋友一起跑，快乐加倍
  plants|居家|阳台花园 慢生活|🪴|🌵 🌻 🌷|三盆不怕忘浇水的植物；朝北的阳台也能有绿意；多肉度夏，记住这一点；一百块改造小阳台；换盆全过程，手残也会；早晨给植物浇水的十分钟；种了一年的向日葵开了
  candle|居家|我的小窝 慢生活|🕯️|🛋️ 🛏️ 🖼️|睡前点一支雪松香薰；租房改造，花小钱大变样；沙发角落，我的充电站；好睡的卧室只需要一盏暖灯；自己做蜡烛，比想象中简单；收纳的尽头是少买；周末在家，哪也不去
  headphones|数码|桌面好物|🎧|⌨️ 💻 📱|降噪耳机用了一个月，说说真实感受；我的桌面，三件就够；青轴还是红轴，听声音再选；通勤路上的安静半小时；平板能不能代替电脑；手机拍出电影感的三个设置；开箱：比图片还好看
  hiking|户外|周末去哪儿|🥾|⛰️ 🏕️ 🧭|第一次徒步，这些装备够用了；离城一小时的山顶日出；露营新手别踩的坑；下山比上山更需要好鞋；在山里听了一夜的雨；背包怎么装才不累；一个人走完的二十公里
  picnic|户外|周末去哪儿 一人食|🧺|🥪 🍇 🎸|周末野餐清单，照着装就行；公园里最好的那棵树；三明治这样包，不散不漏；带着吉他去草地；野餐垫要选防水的；秋天的草地是金色的；十个人的野餐，一个篮子
  kite|亲子|陪娃日常|🪁|🧩 🎨 📚|风筝飞起来的那一刻，他笑了；周末陪娃，不看屏幕的半天；六岁孩子的第一幅画；拼图两百片，我们拼了三天；睡前故事，今天讲哪本；带娃出门，包里装什么；爸爸带娃的名场面
  cat|萌宠|云吸猫||🐾 🐶 🐟|大橘今天又胖了；猫咪为什么总推杯子；新手养猫，第一周做这些；毛线球保卫战；下班回家，有人在等；洗澡现场，请开声音；两只小家伙第一次见面
`)

export const topics: CommunityTopic[] = [
  ...new Set(themes.flatMap(([, , names]) => names.split(' '))),
].map((topic_name, index) => ({
  topic_id: index + 1,
  topic_name,
}))

const texts = [
  '真心推荐，用过都说好。',
  '试了三次，终于找到最顺手的办法。\n\n先别急着买贵的，把手边的东西用好。需要清单的朋友，评论区告诉我，我整理好发出来。',
  '周末的阳光刚刚好，记录一下。想一起的朋友，下周见！',
  '很多人问我具体怎么做，这里一次说清楚：\n第一步，准备好所有材料；\n第二步，慢一点，不着急；\n第三步，拍张照片留念。\n<strong>最重要的是享受过程。</strong>',
  '分享给需要的你。',
  '用了一个月才来写，优点是省心、好看、不占地方；缺点也有，颜色选择少了些。总的来说值得。',
]
/** Width and height of each kind of cover picture. */
const coverSizes = {
  cover: [600, 800],
  goods: [600, 600],
  tile: [495, 608],
  frame: [960, 540],
  poster: [600, 960],
} as const

interface PostPlan {
  clip: Clip
  isLandscape?: boolean
  category_id: number
  topic_ids: number[]
  linkedGoods?: number
  content_title: string
  /** Position among the posts of the theme. */
  number: number
  /** Emoji of the cover (`scene`) and of the further pictures (`otherScenes`). */
  scene: string
  otherScenes: string[]
}
function planPosts([clip, category, topicNames, goodsEmoji, emojis, titles]: string[]): PostPlan[] {
  const { things, wide } = clipScene(clip as Clip)
  const scenes = [things, ...emojis.split(' ')]
  const goods = catalogue.goods.find(({ emoji }) => emoji === goodsEmoji)
  const { category_id } = postCategories.find(({ category_name }) => category_name === category)!
  const topic_ids = topicNames
    .split(' ')
    .map(name => topics.find(({ topic_name }) => topic_name === name)!.topic_id)
  return titles.split('；').map((content_title, number) => {
    const scene = scenes[number % scenes.length]
    return {
      clip: clip as Clip,
      isLandscape: wide,
      category_id,
      topic_ids,
      linkedGoods: goods?.detail.goods.goods_id,
      content_title,
      number,
      scene,
      otherScenes: scenes.filter(emoji => emoji !== scene),
    }
  })
}
function makePost(plan: PostPlan, index: number, plans: PostPlan[]): Post {
  const { clip, isLandscape, linkedGoods, number, scene } = plan
  const isVideo = (index + number) % 2 === 0
  const pictureKind = (['cover', 'goods', 'tile', 'cover'] as const)[index % 4]
  const videoKind = isLandscape ? 'frame' : 'poster'
  const coverKind = isVideo ? videoKind : pictureKind
  const [width, height] = coverSizes[coverKind]
  const cover = picture(coverKind, scene)
  const otherPictures = plan.otherScenes.slice(0, index % 4).map(emoji => picture('cover', emoji))
  return {
    content_id: plans.length - index,
    member_id: 2001 + ((index * 5 + number) % authors.length),
    content_type: isVideo ? 2 : 1,
    content_title: plan.content_title,
    content: texts[(index + number) % texts.length],
    content_image: isVideo ? '' : [cover, ...otherPictures].join(','),
    content_video: isVideo ? clipPath(clip) : '',
    content_cover: cover,
    content_cover_width: width,
    content_cover_height: height,
    category_id: plan.category_id,
    topic_ids: plan.topic_ids,
    treasure_ids: linkedGoods && index % 3 !== 2 ? [linkedGoods] : [],
    status: 0,
    refuse_reason: '',
    time: daysAgo(0) - index * 9100 - 600,
    views: 4200 - index * 37,
    shares: 60 - (index % 50),
  }
}
/** Alternates the themes, as if different members had written the posts. */
const seedPosts = () =>
  themes
    .flatMap(planPosts)
    .sort((a, b) => a.number - b.number)
    .map(makePost)

/** Special cases, by position of the post. The first five entries belong to the demo member. */
const specialPosts: Record<number, Partial<Post>> = {
  3: { member_id: 1001, is_moderated: true },
  6: { member_id: 1001, status: 1 },
  11: { member_id: 1001, status: -1, refuse_reason: '图片不清晰，请重新上传' },
  17: { member_id: 1001, status: -2, refuse_reason: '内容含有广告信息' },
  22: { member_id: 1001 },
  // The author's account was deleted.
  9: { member_id: 2099 },
  4: { is_closed: true },
  // The size of the cover picture is unknown.
  40: { content_cover_width: '', content_cover_height: '' },
}

/**
 * Posts (newest first), likes and follows. The numbers of likes and followers are calculated from
 * these records.
 */
export const community = seeded(() => {
  const posts = seedPosts().map((post, index) => ({ ...post, ...specialPosts[index] }))
  const memberIds = [1001, 1002, ...authors.map(({ member_id }) => member_id)]
  return {
    posts,
    likes: posts.flatMap(({ content_id }) =>
      memberIds
        .filter(id => (id * 7 + content_id * 13) % 11 < 2 + (content_id % 7))
        .map(member_id => ({ member_id, content_id })),
    ),
    /** Goods that members have chosen to promote. */
    collected: [] as { member_id: number; goods_id: number }[],
    follows: memberIds.flatMap(member_id =>
      memberIds
        .filter(id => id !== member_id && (member_id * 3 + id * 7) % 9 < 4)
        .map(follow_member_id => ({ member_id, follow_member_id })),
    ),
  }
})

export const isPublished = ({ status }: Post) => status === 0 || status === 2
export const likesOf = (content_id: number) =>
  community.likes.filter(like => like.content_id === content_id)
export const isFollowed = (member_id: number | undefined, follow_member_id: number) =>
  community.follows.some(
    follow => follow.member_id === member_id && follow.follow_member_id === follow_member_id,
  )
/**
 * Returns an entry for the list of goods that members can promote. Every sixth goods item pays no
 * commission.
 */
export function promotedGoods(goods: SupplyGoods, member?: Member): SupplyGoods {
  const isCollected = community.collected.some(
    entry => entry.member_id === member?.member_id && entry.goods_id === goods.goods_id,
  )
  return {
    ...goods,
    commission: goods.goods_id % 6 ? fromFen(toFen(goods.price) * 0.08) : '0.00',
    is_collect: Number(isCollected),
  }
}
