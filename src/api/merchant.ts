import type { PageQuery } from './types'
import { requestClient, type PagedData, type ReadOptions } from '@/request/client'
import { legacyPayClient, merchantClient } from '@/request/partner'

/** A merchant as lists of local life show it. */
export interface LocalLifeMerchant {
  id: number
  name: string
  merchant_name: string
  pic: string
  images?: string[]
  category_name: string
  address: string
  desc?: string
  work_time_start?: string
  work_time_end?: string
  /** How far away, in `unit`. */
  range: number | string
  unit: string
  points_ratio?: number | string
  /** Not 0: open. */
  merchant_status: number
  /** The text of a corner tag. */
  new_store?: string
  phone?: string
  lng: string
  lat: string
}
export interface LocalLifeMerchants {
  list: LocalLifeMerchant[]
  total: number
  location_name: string
  location_address: string
  points_bj: string
  empty_text?: string
  warning?: string
  show_img?: number
}
export const getLocalLifeMerchantList = (query: {
  lnglat: string
  keywords: string
  category_id: number | string
  sort: number
  page: number
}) => merchantClient.get<LocalLifeMerchants>('/saas_local_life/getMerchantList', query)
/** Around "longitude,latitude", the nearest alone. */
export const getNearestStores = (lnglat: string) =>
  requestClient.get<{ list: { name: string }[] }>(
    'saas_local_life/getMerchantList',
    { lnglat, page: 1, page_size: 1 },
    { silent: true },
  )

// ---- a merchant's own shop ----

export const getMerchantCategoryList = () =>
  merchantClient.get<{ id: number; name: string }[]>(
    '/saas_local_life/merchant/categoryList',
    {},
    { none: [] },
  )
/** What the intake form has sent, and how its review stands. */
export interface LocalLifeMerchantDetail extends Record<string, unknown> {
  id: number
  name: string
  merchant_name: string
  doorFrontPic: string
  /** 1 under review, 3 rejected; any other has passed. */
  status: number | string
  reason: string
  create_time: string
  update_time: string
  /** Where the signing SMS goes. */
  phone: string
  /** 1 ready to sign, 2 the SMS is sent, 3 it has expired. */
  expirationStatus: number | string
}
/** The member's own shop. */
export const getLocalLifeMerchantDetail = (options?: ReadOptions<LocalLifeMerchantDetail | null>) =>
  merchantClient.get<LocalLifeMerchantDetail | null>(
    '/saas_local_life/merchant/detail',
    {},
    options,
  )
/** Kinds of trade, by the kind of merchant. */
export const queryMerchantMcc = (merchantType: string) =>
  merchantClient.get<{ mccName: string; children: { mccName: string; mccCode: string }[] }[]>(
    '/saas_local_life/merchant/mccQuery',
    {
      merchantType,
    },
  )
/** `status` 1: what can be drawn; 2: what has been paid. */
export const getMerchantDrawInfoList = (query: PageQuery & { type: string; status: 1 | 2 }) =>
  merchantClient.get<{ list: PagedData<any>; info: { flowing_water: string } }>(
    '/saas_local_life/merchant/getDrawInfoList',
    query,
  )
export const getMerchantJoinArticle = () =>
  merchantClient.get<{ data: { title: string; content: string } }>(
    '/saas_local_life/merchant/joinArticle',
  )

// ---- what members pay a merchant through the older payment service ----

export const createLocalLifeOrder = <T>(form: {
  userId: string
  /** The way to pay. */
  orderType: number
  tradeAmount: string
  merchantMemberId: string
  merchantName: string
  password?: string
  source?: string
}) => legacyPayClient.post<T>('v1/local-life/create-order', form)
