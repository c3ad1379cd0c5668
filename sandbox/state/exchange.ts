import { refuse } from '../basics'
import { catalogue } from './goods'

/** What points can be exchanged for: every other item costs money on top. */
export const exchangeGoods = () =>
  catalogue.goods.filter(({ detail: { goods } }) => goods.status === 1 && goods.goods_id % 5 === 1).map((goods, at) => ({
    id: at + 1,
    goods,
    point: Math.ceil(Number(goods.detail.skuList[0].price)) * 10,
    price: at % 2 ? '9.90' : '0.00',
  }))
export const findExchange = (id: unknown) => exchangeGoods().find(one => one.id === Number(id)) ?? refuse('积分商品不存在')
