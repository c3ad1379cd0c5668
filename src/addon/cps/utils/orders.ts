import { cancelDryCleaningOrder, cancelFlowerOrder, type CpsOrderItem } from '@/api/cps'
import { laundryPictures } from '@/components/basket/basket'
import type { CpsChannelId, PartnerService } from '@/config/partner-services'

/**
 * Dry cleaning and flowers share their order pages. The query parameter `channel` selects the entry
 * of this table.
 */
export const shops: Record<
  string,
  { channelId: CpsChannelId; mold: PartnerService; cancel: typeof cancelFlowerOrder } | undefined
> = {
  'dry-cleaned': { channelId: 14, mold: 'dryCleaningShop', cancel: cancelDryCleaningOrder },
  'fresh-flower': { channelId: 15, mold: 'freshFlower', cancel: cancelFlowerOrder },
}

export const defaultItemPicture = '/static/dryCleaningShop/myOrder/default.png'

export function orderItemPicture(item: CpsOrderItem | undefined, channel: string) {
  if (!item?.categoryName) return defaultItemPicture
  return channel === 'dry-cleaned' ? (laundryPictures[item.categoryName] ?? item.image) : item.url
}
