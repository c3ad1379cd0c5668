import type { CpsOrder } from '@/api/cps'
import type { Flag, Id } from '@/api/types'
import { partnerClient } from '@/request/partner'

export interface HomeServiceSpec {
  goodsAttributeId: number | string
  specDesc: string
  salePrice: number | string
  marketPrice: number | string
}
export interface HomeServiceGoods {
  /** ID for booking the service. */
  goodsBid: number | string
  goodsName: string
  goodsDesc: string
  details: {
    /** ID for opening the service's page. */
    id: number | string
    iconUrl: string
    goodsName?: string
    goodsDesc?: string
    goodsBannerList?: { imageUrl: string }[]
    /** HTML, like `serviceDescription`. */
    serveDetailInfo?: string
    serviceDescription?: string
    /** Variants of the service. Lists show the prices of the first one. */
    goodsAttributeVOList: HomeServiceSpec[] | null
  }
}
interface GoodsQuery {
  page: number
  size: number
  longitude: string
  latitude: string
  category_id: number | string
  goods_name: string
}
export const getHousekeepingGoodsPage = (query: GoodsQuery) =>
  partnerClient.get<{ records: HomeServiceGoods[]; total: number }>(
    '/cps/housekeeping/get_base_goods_page',
    query,
  )
export const getHousekeepingGoodsInfo = (goodsId: string) =>
  partnerClient.get<HomeServiceGoods>('/cps/housekeeping/get_goods_info', { goodsId })
export const getHotServices = () =>
  partnerClient.get<{ hotList?: HomeServiceGoods[] }>('/cps/housekeeping/get_hot_list')

export interface HomeServiceCategory {
  id: Id
  name: string
  icon: string
}
export const getHousekeepingCategoryTree = () =>
  partnerClient.get<HomeServiceCategory[]>('/cps/housekeeping/category_tree')

// ---- booking ----

/** Time slot for a booking. `planStatus` is 1 or true if the slot cannot be booked. */
export interface BookingSlot {
  startTime: string
  endTime: string
  type: Id
  planStatus: Flag | boolean
}
export interface BookingDay {
  dateText: string
  planStatus: Flag | boolean
  planList?: BookingSlot[]
}
interface Where {
  recAddressId: Id
  longitude: string
  latitude: string
}
export const getBookingDays = (query: Where & { goodsBid: string; goodsAttributeBids: string }) =>
  partnerClient.get<BookingDay[]>('/cps/housekeeping/get_month_list', query)

export interface HomeServiceOrderForm extends Where {
  goodsId: string
  attributeBid: string
  buyerRemark: string
  timeSources: [{ count: Id; day: string; dayPeriodCode: Id; startHour: string; endHour: string }]
}
export const createHomeServiceOrder = (form: HomeServiceOrderForm) =>
  partnerClient.post<{ orderNo: string }>('/cps/housekeeping/order_create', form)

/** Service data in the `productList` of an order. */
export interface HomeServiceFacts {
  imageUrl: string
  goodsName: string
  goodsDesc: string
  salePrice: number | string
}
export interface HomeServiceOrder extends CpsOrder<HomeServiceFacts> {
  order_product_count?: number | string
  receiverName?: string
  receiverTel?: string
  receiverAddress?: string
  buyerRemark?: string
}
export const getHomeServiceOrder = (orderId: string) =>
  partnerClient.get<HomeServiceOrder>('/cps/housekeeping/order_info', { orderId })
export const cancelHomeServiceOrder = (order_id: Id) =>
  partnerClient.post('/cps/housekeeping/cancelOrder', { order_id })
