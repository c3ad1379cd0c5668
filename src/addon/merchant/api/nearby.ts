import { merchantClient } from '@/request/partner'

/** What the operator sets for the list of local merchants. */
export interface LocalLifeHome {
  /** The picture behind the top of the page. */
  theme_bj?: string
  /** 1: the categories lie on the page's ground. */
  theme?: number
  banner?: { image: string }
  category?: { id: number; name: string; classify_icon: string }[]
  /** Stands in the empty search field. */
  search_text?: string
}
export const getLocalLifeHome = () =>
  merchantClient.get<LocalLifeHome>('/saas_local_life/getMerchantIndex', {}, { silent: true })

/** Whom a member pays. Code 20001: this merchant takes no payments. */
export interface Payee {
  name: string
  def_logo: string
}
export const getLocalLifeMerchantInfo = (member_id: string) =>
  merchantClient.get<Payee>(
    '/saas_local_life/merchant/info',
    { member_id },
    { showErrorMessage: false },
  )
export const createLocalLifePreOrder = (order: {
  goods_money: string
  merchant_memberId: string
}) =>
  merchantClient.post<{ order_no: string }>('/saas_local_life/pre_order', {
    goods_name: '本地生活支付',
    order_type: 'locallife',
    ...order,
  })
