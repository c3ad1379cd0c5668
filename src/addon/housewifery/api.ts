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
  /** The id to book with. */
  goodsBid: number | string
  goodsName: string
  goodsDesc: string
  details: {
    /** The id to open the service with. */
    id: number | string
    iconUrl: string
    goodsName?: string
    goodsDesc?: string
    goodsBannerList?: { imageUrl: string }[]
    /** HTML, both. */
    serveDetailInfo?: string
    serviceDescription?: string
    /** The first one gives a card its prices. */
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

/** `planStatus` says that it cannot be booked. */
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

/** The `productList` of an order. */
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
