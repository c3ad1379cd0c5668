import { addGoodsBrowse } from '@/api/goods'
import { openPage } from '@/utils/navigation'
import { isLoggedIn } from '@/utils/session'

/** Records that the member looked at a goods item; a failure never reaches the caller. */
async function addBrowse(goods_id: number | string) {
  if (isLoggedIn())
    await addGoodsBrowse(goods_id).catch(error => console.error('记录浏览失败', error))
}

/** Opens goods of the supply chain, whose page does not record it itself. */
function openGoods({ goods_id }: { goods_id: number }) {
  addBrowse(goods_id)
  return openPage({ url: '/addon/saas_supply_chain/pages/goods/detail', param: { goods_id } })
}

export const useBrowse = () => ({ addBrowse, openGoods })
