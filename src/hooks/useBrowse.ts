import { addGoodsBrowse } from '@/api/goods'
import { openPage } from '@/utils/navigation'
import { isLoggedIn } from '@/utils/session'

/** Records that the member has viewed a goods item. Never rejects. */
async function addBrowse(goods_id: number | string) {
  if (!isLoggedIn()) return
  await addGoodsBrowse(goods_id).catch(error => console.error('记录浏览失败', error))
}

/**
 * Opens a goods item of the supply chain. Records the view here, because the goods page does not.
 */
function openGoods({ goods_id }: { goods_id: number }) {
  addBrowse(goods_id)
  return openPage({ url: '/addon/saas_supply_chain/pages/goods/detail', param: { goods_id } })
}

export const useBrowse = () => ({ addBrowse, openGoods })
