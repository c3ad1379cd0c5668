import type { PageQuery } from './types'
import { endpoints } from '@/config/endpoints'
import { requestClient, videoRequestClient, type PagedData } from '@/request/client'

/** Points to buy, or codes that bring them to whoever redeems them. */
export interface CreditPackage {
  id: number
  name: string
  /** "card" brings codes; any other brings its points at once. */
  type: string
  /** How many codes, and for how many days they are good; 0 is for ever. */
  num?: number
  day?: number
  price: string
  point: number
  image: string
}
export interface PackageOrder {
  name: string
  type: string
  create_time: string
  order_money: string
  /** 10 is paid. */
  status: number
}
export interface CardCode {
  id: number
  /** The code itself: the first in the area of videos, the second in that of pictures. */
  num?: string
  card_num?: string
  point: number
  /** 0: never. */
  expire_time?: string | number
  /** 1: redeemed. */
  is_use: number
  /** 1: its buyer has given it to somebody. */
  is_export: number
}
/** What has to be paid now. */
interface Trade {
  trade_type: string
  trade_id: number
}

/** Both areas sell their points in the same way, each at paths of its own. */
const sales = (client: typeof requestClient, path: string, redeemPath: string) => ({
  listCreditPackages: () =>
    client.get<PagedData<CreditPackage>>(`${path}package`, { page: 1, limit: 100 }),
  createPackageOrder: (package_id: number) => client.post<Trade>(`${path}order`, { package_id }),
  listPackageOrders: (query: PageQuery & { status: number | '' }) =>
    client.get<PagedData<PackageOrder>>(`${path}order`, query),
  listCardCodes: (query: PageQuery) => client.get<PagedData<CardCode>>(`${path}card`, query),
  toggleCardCodeExport: (id: number) => client.put(`${path}card/${id}`),
  deleteCardCode: (id: number) => client.delete(`${path}card/${id}`),
  redeemCardCode: (code: string) => client.post(`${redeemPath}/${encodeURIComponent(code)}`),
})
export type AreaSales = ReturnType<typeof sales>
export const videoSales = sales(videoRequestClient, 'zv_sora/zvsora', 'zv_sora/sora/cardverify')
export const imageSales = sales(requestClient, 'ai_image/aiimage', 'ai_image/aiimagecard/verify')
/** The fee for which the area of videos is opened. */
export const createOpeningOrder = () => videoRequestClient.post<Trade>('zv_sora/zvsorasoft')

/** What the area of pictures charges for a polish, and what it calls its points. */
export interface ImageConfig {
  chat_point: number
  alias_name: string
}
export const getImageConfig = () => requestClient.get<ImageConfig>(endpoints.imageConfig)

export interface HelpArticle {
  id: number
  title: string
  desc: string
  image: string
  create_time: string
  view_num?: number
  /** HTML; only when the article is read by itself. */
  content?: string
}
type HelpPage = { page: number; page_size: number }
export const listVideoHelp = (query: HelpPage) =>
  requestClient.get<PagedData<HelpArticle>>('zv_sora/zvsorahelp', query)
export const getVideoHelp = (id: string) =>
  requestClient.get<HelpArticle>(`zv_sora/zvsorahelp/${id}`)
export const getImageHelpList = (query: HelpPage) =>
  requestClient.get<PagedData<HelpArticle>>('ai_image/aiimagehelp', query)
export const getImageHelp = (id: string) =>
  requestClient.get<HelpArticle>(`ai_image/aiimagehelp/${id}`)
