import { cancelDryCleaningOrder, cancelFlowerOrder, type CpsChannelId, type CpsOrderItem } from '@/api/cps'

/** The two shops that share these pages, by the `channel` of a page's query. */
export const shops: Record<string, { channelId: CpsChannelId; cancel: typeof cancelFlowerOrder } | undefined> = {
  'dry-cleaned': { channelId: 14, cancel: cancelDryCleaningOrder },
  'fresh-flower': { channelId: 15, cancel: cancelFlowerOrder },
}

export const defaultItemPicture = '/static/dryCleaningShop/myOrder/default.png'
const laundry: Record<string, string | undefined> = { 衣服: '/static/dryCleaningShop/yf.png', 鞋子: '/static/dryCleaningShop/xz.png' }

export function orderItemPicture(item: CpsOrderItem | undefined, channel: string) {
  if (!item?.categoryName) return defaultItemPicture
  return channel === 'dry-cleaned' ? (laundry[item.categoryName] ?? item.image) : item.url
}
