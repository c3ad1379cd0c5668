import type { PageQuery } from './types'
import { endpoints } from '@/config/endpoints'
import { requestClient, videoRequestClient, type PagedData } from '@/request/client'

/** A package of points, or of codes that can be redeemed for points. */
export interface CreditPackage {
  id: number
  name: string
  /** "card": codes; any other type: the points are credited at once. */
  type: string
  /** Number of codes, and their validity in days; 0 days: unlimited. */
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
  /** 10: paid. */
  status: number
}
export interface CardCode {
  id: number
  /** The code: `num` in the AI videos area, `card_num` in the AI pictures area. */
  num?: string
  card_num?: string
  point: number
  /** 0: never expires. */
  expire_time?: string | number
  /** 1: already redeemed. */
  is_use: number
  /** 1: the buyer has marked the code as given away. */
  is_export: number
}
/** Trade of a new order, which the member must pay next. */
interface Trade {
  trade_type: string
  trade_id: number
}

/**
 * Creates the functions for selling points. The two AI areas use the same endpoints under different
 * paths.
 */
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
/** Creates the order for the opening fee of the AI videos area. */
export const createOpeningOrder = () => videoRequestClient.post<Trade>('zv_sora/zvsorasoft')

/** Settings of the AI pictures area: price of improving a prompt, and name of the points. */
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
  /** HTML; only present in the reply for a single article. */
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
