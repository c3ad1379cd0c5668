import type { Id } from '@/api/types'
import type { CpsBasketItem } from '@/components/basket/basket'
import { optionalTimeout } from '@/request/client'
import { cpsGet, partnerClient } from '@/request/partner'

type Coordinates = { longitude?: number | string; latitude?: number | string }

// The next three calls return the URL of a partner's website.
/**
 * Returns the URL for business travel. The server refuses with code 1002 if the member's identity
 * has not been verified.
 */
export const getTravelUrl = () =>
  partnerClient.read<string>('/cps/sl/xAccess', {}, { showErrorMessage: false })
export const getChannelUrl = (query: { id?: string; mobile: string } & Coordinates) =>
  partnerClient.get<string>('/cps/ht/channelUrl', query)
export const getCpsLoginUrl = (query: { type?: string } & Coordinates) =>
  partnerClient.get<{ url: string }>('/cps/hdz/get_login_url', query, { successStatus: 0 })
/**
 * Returns the operator's publisher id in the partners' affiliate programme. The request has the
 * query parameter `config`, without a value.
 */
export const getCpsPublisher = () =>
  cpsGet<{ jutuike_pub_id?: string }>('/cps/hdz/get_login_url?config')

// ---- dry cleaning and flowers ----

/**
 * Period in which a shop accepts orders: days as `YYYY-MM-DD` (`end` is empty if there is none),
 * and full hours.
 */
export interface ServiceWindow {
  date: { start: string; end?: string }
  time: { start: number | string; end: number | string }
}
export const getServiceWindow = (name: 'gx' | 'flower') =>
  partnerClient.get<ServiceWindow | null>(
    '/cps/timeBox',
    { name },
    { fallback: null, silent: true, timeout: optionalTimeout },
  )

// Orders contain the number of pieces twice: as `count` and as `quantity`.
interface LaundryItem extends CpsBasketItem {
  quantity: number
  totalPrice: number
}
interface FlowerItem extends Omit<CpsBasketItem, 'id' | 'categoryId' | 'image'> {
  quantity: number
  url: string
  isPart: string
}
export const createDryCleaningOrder = (form: {
  reservationDate: string
  reservationStartTime: string
  reservationEndTime: string
  sendAddressId: Id
  recAddressId: Id
  orderItems: LaundryItem[]
}) => partnerClient.post<{ orderNo: string }>('/cps/dry_cleaning/createOrder', form)
export const createFlowerOrder = (form: {
  arriveTime: string
  buyerRemark?: string
  cardInfo: string
  recAddressId: Id
  orderItems: FlowerItem[]
  location: string
}) => partnerClient.post<{ orderNo: string }>('/cps/flower/createOrder', form)

export const getParcelTrace = (
  shop: 'dry_cleaning' | 'flower',
  parcel: { logistic_no: string; logistic_name: string; mobile: string },
) =>
  partnerClient.read<{ traces?: { list?: { remark: string; time: string }[] } }>(
    `/cps/${shop}/order_logistics`,
    parcel,
    {
      showErrorMessage: false,
    },
  )
