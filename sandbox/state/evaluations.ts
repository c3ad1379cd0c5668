import type { GoodsEvaluation } from '../../src/api/goods'
import { dateText, daysAgo, seeded } from '../basics'
import { picture } from '../pictures'
import { findGoods } from './goods'
import { orders } from './orders'

interface Evaluation extends GoodsEvaluation {
  goods_id: number
  /** Order line that was reviewed. Missing in reviews by made-up buyers. */
  order_goods_id?: number
}

const buyers: [member_name: string, face: string][] = [
  ['青**茶', '👩'],
  ['阿**禾', '👨'],
  ['L**n', '🧔'],
  ['小**鱼', '👧'],
  ['匿名用户', ''],
  ['山**客', '👵'],
]
/** Scores, text, number of pictures, and the merchant's answer. */
const texts: [scores: number, content: string, pictures?: number, explain_first?: string][] = [
  [5, '和描述的一样，包装精致，送长辈很合适。', 2, '感谢喜欢，欢迎再来！'],
  [4, '质量不错，物流快，第二天就到了。'],
  [5, '用了一周来评价：很满意，已经推荐给朋友。', 5],
  [2, '盒子有点磕碰，好在东西没坏。', 1, '很抱歉给您带来不便，客服已与您联系补偿。'],
  [5, '第二次回购了，一如既往地好。', 3],
  [3, '中规中矩，对得起这个价格。'],
  [5, '客服耐心，细节到位。', 4],
  [1, '等了五天才发货，体验不好。', 0, '最近订单较多，给您添麻烦了，已为您补发优惠券。'],
]
function seedEvaluation(goods_id: number, number: number, days: number): Evaluation {
  const [scores, content, pictureCount = 0, explain_first = ''] = texts[number % texts.length]
  const [member_name, face] = buyers[number % buyers.length]
  const { emoji } = findGoods(goods_id)!
  const images = Array.from({ length: pictureCount }, (_, index) =>
    picture('goods', emoji, (index % 3) + 1),
  )
  return {
    goods_id,
    scores,
    member_name,
    content,
    explain_first,
    image_mid: images,
    images,
    member_head: face && picture('avatar', face),
    create_time: dateText(daysAgo(days)),
  }
}

/** Newest first. */
export const evaluations = seeded(() => ({
  list: [
    ...Array.from({ length: 26 }, (_, index) => seedEvaluation(101, index, 1 + index * 3)),
    ...[102, 108, 109, 114, 122, 133].flatMap((goods_id, index) =>
      [0, 1, 2, 3].map(number => seedEvaluation(goods_id, index + number * 5, 2 + number * 9)),
    ),
    ...orders.list
      .filter(({ more }) => more.is_evaluate)
      .flatMap(({ goods }, orderIndex) =>
        goods.map((line, index) => ({
          ...seedEvaluation(line.goods_id, orderIndex * 2 + index, 20 + orderIndex * 4),
          member_name: '岚**栖',
          order_goods_id: line.order_goods_id,
        })),
      ),
  ],
}))
