import type * as api from '../src/addon/housewifery/api'
import { answer } from './answer'
import { picture } from './pictures'

// Picture, category, name, what is done, and the sizes with their prices.
const table = `
  🧹|1|日常清洁|地面、桌面和厨卫表面，自带工具|2 小时:99 3 小时:139 4 小时:179
  🧽|1|深度清洁|厨房油污和卫生间水垢一次清走|60㎡ 以内:299 100㎡ 以内:429
  🪟|1|玻璃清洁|内外双面，含窗框和纱窗|10㎡:129 20㎡:229
  🍳|2|上门做饭|家常菜，做完收拾灶台|四菜一汤:88 六菜一汤:128
  🥘|2|家宴做饭|提前商定菜单，可代买食材|八人桌:368
  ❄️|3|空调清洁|拆洗滤网，高温蒸汽除菌|挂机:89 柜机:129
  🧺|3|洗衣机清洁|拆洗内筒，除垢除味|波轮:109 滚筒:169
  👕|4|衣橱整理|按季节分类收纳|3 小时:199
  🔧|5|管道疏通|马桶、地漏和水槽|一处:79
`
export const services = table
  .trim()
  .split('\n')
  .map((row, at) => {
    const [emoji, category_id, goodsName, goodsDesc, sizes] = row.trim().split('|')
    const id = 2301 + at
    const goodsAttributeVOList = [...sizes.matchAll(/ ?(.+?):(\d+)/g)].map(([, specDesc, price], size) => ({
      goodsAttributeId: id * 10 + size,
      specDesc,
      salePrice: Number(price),
      marketPrice: Number(price) + 30,
    }))
    return {
      goodsBid: `JZ${id}`,
      category_id,
      goodsName,
      goodsDesc,
      details: { id, iconUrl: picture('goods', emoji), goodsAttributeVOList },
    }
  })

answer<typeof api.getHousekeepingGoodsPage>(
  'GET /cps/housekeeping/get_base_goods_page',
  ({ params: { category_id, goods_name = '' }, page }) => {
    const { data, total } = page(
      services.filter(one => (!category_id || one.category_id === category_id) && one.goodsName.includes(goods_name)),
    )
    return { records: data, total }
  },
  { visitor: true },
)
