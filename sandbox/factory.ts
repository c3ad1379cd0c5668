/*
 * Answers the factory list and the page of a single factory, both with the visitor option set.
 * Each reply takes the stored factory, leaves out its emoji and sends a picture made from it
 * instead. The list adds a few of the factory's goods, the single page a description and company
 * details.
 */
import type * as api from '../src/addon/factory/api'
import { answer } from './answer'
import { refuse } from './basics'
import { picture } from './pictures'
import { factories, isMadeBy } from './state/factories'
import { goodsEntry, onSale } from './state/goods'

// An empty name matches each factory, because every string includes the empty one. Goods belong to
// a factory through its member_id, not its id, and at most four that are on sale are shown.
answer<typeof api.getFactoryList>(
  'GET /saas_supply_chain/factory/list',
  ({ params: { name = '' }, page }) =>
    page(
      factories
        .filter(factory => factory.name.includes(name))
        .map(({ emoji, ...factory }) => ({
          ...factory,
          image: picture('icon', emoji),
          hot_goods_list: onSale()
            .filter(isMadeBy(factory.member_id))
            .slice(0, 4)
            .map(goodsEntry)
            .map(({ goods_id, goods_cover }) => ({
              goods_id,
              goods_cover,
              goods_image: goods_cover,
            })),
        })),
    ),
  { visitor: true },
)
answer<typeof api.getFactoryInfo>(
  'GET /saas_supply_chain/factory/info',
  ({ params }) => {
    // The ID is converted before comparing, since query values arrive as text.
    const { emoji, ...factory } =
      factories.find(({ id }) => id === Number(params.id)) ?? refuse('工厂不存在')
    // The company details are composed from these fields and the ID, so a new factory needs no
    // licence data of its own. The dates and the idName are the same for each factory.
    const { name, city_name, goods_category, business_duration } = factory
    return {
      ...factory,
      image: picture('icon', emoji),
      desc: `<p>${name}位于${city_name}，专注${goods_category}${business_duration}，自有生产线，源头直供。</p><img src="${picture('banner', '🏭', name, '源头工厂')}">`,
      merchant: {
        business_name: `${city_name}${name}有限公司`,
        businessCode: `91330100MA2DEMO00${factory.id}`,
        authAgent: `${city_name}市场监督管理局`,
        businessBegin: '2014-03-18',
        businessEnd: '2044-03-17',
        businessLimit: String(factory.id),
        businessContent: `${goods_category}的生产与销售`,
        businessAddress: `浙江省${city_name}工业园区 ${factory.id} 号`,
        business_establish_date: '2014-03-18',
        idName: '林远山',
        businessPic: picture('banner', '📜', '营业执照', name),
      },
    }
  },
  { visitor: true },
)
