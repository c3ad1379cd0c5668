import { merchantClient } from '@/request/partner'

/** Operator's settings for the list of local merchants. */
export interface LocalLifeHome {
  /** Background picture at the top of the page. */
  theme_bj?: string
  /** 1: the category list has a transparent background instead of a card. */
  theme?: number
  banner?: { image: string }
  category?: { id: number; name: string; classify_icon: string }[]
  /** Placeholder of the search field. */
  search_text?: string
}
export const getLocalLifeHome = () =>
  merchantClient.get<LocalLifeHome>('/saas_local_life/getMerchantIndex', {}, { silent: true })

/** Merchant who receives a payment. */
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
