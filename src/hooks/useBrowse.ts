import { addGoodsBrowse } from '@/api/goods'
import { isLoggedIn } from '@/utils/session'

/** Records that the member looked at a goods item; a failure never reaches the caller. */
export const useBrowse = () => ({
  async addBrowse(goods_id: number | string) {
    if (isLoggedIn()) await addGoodsBrowse(goods_id).catch(error => console.error('记录浏览失败', error))
  },
})
