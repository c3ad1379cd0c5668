/*
 * Opens each page twice and prints both layout shifts, the second with every API request held back
 * by 400 ms.
 */
import { shiftOf } from './blocks.mjs'

/** Pages with a banner, notice, balance or pictures above the main content. */
const pages = {
  附近: 'addon/shop/pages/nearby/index',
  门票说明: 'addon/scenic_area/pages/explain/index?product_id=11&scenic_id=1&longitude=&latitude=',
  我的足迹: 'addon/shop/pages/goods/browse',
  视频创作: 'addon/zv_sora/pages/create',
  AI视频: 'addon/zv_sora/pages/video/index',
  供应链管理: 'addon/saas_supply_chain/pages/manage/manage',
  AI生图: 'addon/ai_image/pages/picture/index?isShow=0&model_id=10&key=zv_txxg',
}

export default async function () {
  // The two measurements run one after the other, so neither takes CPU time from the other.
  for (const [name, path] of Object.entries(pages))
    console.log(
      `Layout shift while ${name} opens: ${await shiftOf(path)}, with answers 0.4 s later: ${await shiftOf(path, 400)}`,
    )
}
