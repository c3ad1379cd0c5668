import type { OrderGoods } from './order'
import type { Id } from './types'
import { endpoints } from '@/config/endpoints'
import { getStorage } from '@/platform/storage'
import { isAndroid, isPhone } from '@/platform/system'
import { requestClient, type RequestOptions } from '@/request/client'
import { partnerClient } from '@/request/partner'
import { ownPlanetId } from '@/stores/auth'

/** A trade to pay. */
export interface PayInfo {
  trade_type: string
  trade_id: number | string
  /** Yuan due before a pay way is chosen. */
  money: string
  /** The order in words. */
  body: string
  /** 1 awaits the payment's confirmation, 2 is paid. */
  status: number
  /** The ways of `createPay`. */
  pay_type_list?: { key: string; name: string; icon: string }[]
}

/** A way to pay that the server offers for an order. */
export interface PayTypeItem {
  /** The code of the way in every later call. */
  type: string
  name: string
  img: string
  balance?: string
  /** 0: the card that the way needs has not been bound yet. */
  is_bind?: number
  /** 1 asks for the pay password first, 3 for a voucher code; 2 answers with an address to open outside. */
  pwdpay?: number
  /** "mix_pay" can be combined with another way. */
  pay_type: 'pay' | 'mix_pay'
}

export const getPayInfo = (trade_type: string, trade_id: Id, options?: RequestOptions) =>
  requestClient.get<PayInfo | null>(`pay/info/${trade_type}/${trade_id}`, {}, options)
/** Whether the server counts a trade as paid: asked when the answer to a payment was lost, or refuses to take it again. */
export const isTradePaid = (trade_type: string, trade_id: Id) =>
  getPayInfo(trade_type, trade_id, { silent: true }).then(
    ({ data }) => Number(data?.status) === 2,
    () => false,
  )
export const getSupplyPayInfo = (trade_type: string, trade_id: Id, scene?: string) =>
  partnerClient.get<PayInfo | null>(
    `/pay/info/${trade_type}/${trade_id}`,
    { scene },
    { header: { channel: 'supply' } },
  )
/** Pays with one of the trade's `pay_type_list`. The reply may name a page that goes on with the payment. */
export const createPay = <T = { url?: string; param?: Record<string, unknown> } | null>(form: {
  trade_type: string
  trade_id: Id
  type: string
  openid: string
}) => requestClient.post<T>('pay', form, { showErrorMessage: true })

const payChannel = () =>
  getStorage('pay_trade_type') || (isAndroid ? 'android' : isPhone ? 'ios' : 'h5')
export const getPayType = (form: { order_no: string; trade_type: Id }, options?: RequestOptions) =>
  partnerClient.read<PayTypeItem[]>(
    '/v2/aggregate_payment/pay/getPayType',
    { channel: payChannel(), ...form },
    options,
  )
/** Yuan due with one of the ways. */
export const getOrderPayMoney = (query: {
  order_no: string
  pay_type: string
  channel_type?: number
}) => partnerClient.get<Id>('/saas_supply_chain/order/getOrderPayMoney', query)
/** What goes along with a payment: `mix_type` is a way that is combined with the chosen one. */
export interface PaidTrade {
  trade_type: string
  money?: Id
  mix_type?: string
}
export const aggregatePay = (
  form: PaidTrade & { type: string; order_no: string; pay_password: string; authCode?: string },
) => partnerClient.post('/aggregate_payment/pay', form)
/** The code goes to the member's planet account. */
export const sendVoucherCode = (order: { order_no?: string } = {}) =>
  partnerClient.post('/aggregate_payment/voucher/sendVerificationCode', {
    planet_id: ownPlanetId(),
    ...order,
  })

/** 1 in `data`: the member has a pay password. */
export const checkPayPassword = () =>
  partnerClient.get<number>('/aggregate_payment/validatePwd', {}, { silent: true })
/** Whether the member surely has none yet; without an answer nobody knows. */
export const lacksPayPassword = () =>
  checkPayPassword().then(
    ({ data }) => Number(data) !== 1,
    () => undefined,
  )
/** The first one. */
export const setPayPassword = (password: string) =>
  partnerClient.post('/aggregate_payment/setPwd', { password })

export const resendProtocolPaySms = (form: { paygateBizSn: string }) =>
  partnerClient.post('/voskshop/protocol/resendpaySms', form, { showErrorMessage: false })
export const confirmProtocolPay = (form: { paygateBizSn: string; smsCode: string }) =>
  partnerClient.post('/voskshop/protocol/protocolpayconfirm', form)

/** What a quick bank payment is confirmed by. */
export interface QuickPayKeys {
  req_date: string
  req_seq_id: string
}
export const confirmQuickPay = (form: QuickPayKeys & { sms_code: string }) =>
  partnerClient.post('/aggregate_payment/quickPay', form)
export const confirmCommonQuickPay = (form: QuickPayKeys & { sms_code: string; type: string }) =>
  partnerClient.post('/aggregate_payment/common/quickPay', form)

/** An order that a member asks a friend to pay. */
export interface FriendsPay {
  /** The share's own id: with the trade type "friendspay" it is a trade that anybody may pay. */
  id: string
  money: string
  /** 1 awaits payment, 2 is paid, -1 closed. */
  status: number
  member: { nickname: string; headimg: string }
  /** Empty for what is no goods, such as a package of points. */
  goods: Pick<OrderGoods, 'goods_name' | 'sku_name' | 'sku_image' | 'price' | 'num' | 'extend'>[]
}
export const shareForFriendsPay = (trade: { trade_type: string; trade_id: Id }) =>
  requestClient.post<FriendsPay>(endpoints.friendsPay, trade)
export const getFriendsPay = (id: string) =>
  requestClient.get<FriendsPay>(`${endpoints.friendsPay}/${id}`)
