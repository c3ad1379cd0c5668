import type { OrderGoods } from './order'
import type { Id } from './types'
import { endpoints } from '@/config/endpoints'
import { getStorage } from '@/platform/storage'
import { isAndroid, isPhone } from '@/platform/system'
import { optionalTimeout, requestClient, type RequestOptions } from '@/request/client'
import { partnerClient } from '@/request/partner'
import { ownPlanetId } from '@/stores/auth'

/** A payment due, such as an order or a package of points. */
export interface PayInfo {
  trade_type: string
  trade_id: number | string
  /** Amount due in yuan. It may change when the member selects a payment method. */
  money: string
  /** Description of the order. */
  body: string
  /** 1: awaiting confirmation of the payment; 2: paid. */
  status: number
  /** Payment methods for `createPay`. */
  pay_type_list?: { key: string; name: string; icon: string }[]
}

/** A payment method that the server offers for an order. */
export interface PayTypeItem {
  /** Code of the payment method in later requests. */
  type: string
  name: string
  img: string
  balance?: string
  /** 0: the payment method needs a bank card, and the member has not saved one yet. */
  is_bind?: number
  /**
   * 1: requires the payment password; 2: the server returns a URL to open outside the app; 3:
   * requires a voucher code.
   */
  pwdpay?: number
  /** "mix_pay": can be combined with another payment method. */
  pay_type: 'pay' | 'mix_pay'
}

export const getPayInfo = (trade_type: string, trade_id: Id, options?: RequestOptions) =>
  requestClient.get<PayInfo | null>(`pay/info/${trade_type}/${trade_id}`, {}, options)
/** `PayInfo.status` of a paid trade. */
const paidStatus = 2
/**
 * Whether the server has recorded a trade as paid. Used if a payment request got no response, or if
 * the server refuses to accept the payment again.
 */
export async function isTradePaid(trade_type: string, trade_id: Id): Promise<boolean> {
  try {
    const { data } = await getPayInfo(trade_type, trade_id, { silent: true })
    return Number(data?.status) === paidStatus
  } catch {
    return false
  }
}
export const getSupplyPayInfo = (trade_type: string, trade_id: Id, scene?: string) =>
  partnerClient.get<PayInfo | null>(
    `/pay/info/${trade_type}/${trade_id}`,
    { scene },
    { header: { channel: 'supply' } },
  )
/**
 * Pays with a method from `pay_type_list`. The reply may contain the URL of a page where the
 * payment continues.
 */
export const createPay = <T = { url?: string; param?: Record<string, unknown> } | null>(form: {
  trade_type: string
  trade_id: Id
  type: string
  openid: string
}) => requestClient.post<T>('pay', form, { showErrorMessage: true })

function payChannel() {
  const storedChannel = getStorage('pay_trade_type')
  if (storedChannel) return storedChannel
  if (!isPhone) return 'h5'
  return isAndroid ? 'android' : 'ios'
}
export const getPayType = (
  form: {
    order_no: string
    /**
     * For supply chain goods, the ID of their sales zone. For other orders, the kind of order:
     * "cps" (partner services), "h5_cps" (utility bills) or "locallife" (local merchants).
     */
    trade_type: Id
  },
  options?: RequestOptions,
) =>
  partnerClient.read<PayTypeItem[]>(
    '/v2/aggregate_payment/pay/getPayType',
    { channel: payChannel(), ...form },
    options,
  )
/**
 * Loads the amount due in yuan, which may depend on the payment method. If the request fails, the
 * member can still pay.
 */
export const getOrderPayMoney = (query: {
  order_no: string
  pay_type: string
  channel_type?: number
}) =>
  partnerClient.get<number | string>('/saas_supply_chain/order/getOrderPayMoney', query, {
    timeout: optionalTimeout,
  })
export interface PaidTrade {
  /**
   * Kind of order: "supply", "cps" or "locallife". The query parameter `payOrderChannel` of the
   * checkstand can override it.
   */
  trade_type: string
  money?: number | string
  /** Code of a second payment method, which is combined with the selected one. */
  mix_type?: string
}
/**
 * Pays with a method from `getPayType`. If the payment needs a further step, `data` depends on the
 * method: a URL, the number of a bank payment, JSON with a link to WeChat, or the keys of an SMS
 * code.
 */
export const aggregatePay = (
  form: PaidTrade & { type: string; order_no: string; pay_password: string; authCode?: string },
) => partnerClient.post<string | QuickPayKeys | null>('/aggregate_payment/pay', form)
/** Sends the member a code that confirms a payment with vouchers. */
export const sendVoucherCode = (order: { order_no?: string } = {}) =>
  partnerClient.post('/aggregate_payment/voucher/sendVerificationCode', {
    planet_id: ownPlanetId(),
    ...order,
  })

/** Looks up whether the member has a payment password. If so, `data` is 1. */
export const checkPayPassword = () =>
  partnerClient.get<number>('/aggregate_payment/validatePwd', {}, { silent: true })
/** Whether the member has no payment password yet; undefined if the request failed. */
export async function lacksPayPassword(): Promise<boolean | undefined> {
  try {
    const { data } = await checkPayPassword()
    const hasPassword = Number(data) === 1
    return !hasPassword
  } catch {
    return undefined
  }
}
/** Sets the member's first payment password. */
export const setPayPassword = (password: string) =>
  partnerClient.post('/aggregate_payment/setPwd', { password })

export const resendProtocolPaySms = (form: { paygateBizSn: string }) =>
  partnerClient.post('/voskshop/protocol/resendpaySms', form, { showErrorMessage: false })
export const confirmProtocolPay = (form: { paygateBizSn: string; smsCode: string }) =>
  partnerClient.post('/voskshop/protocol/protocolpayconfirm', form)

/** Identifies a bank payment that awaits its SMS code. */
export interface QuickPayKeys {
  req_date: string
  req_seq_id: string
}
export const confirmQuickPay = (form: QuickPayKeys & { sms_code: string }) =>
  partnerClient.post('/aggregate_payment/quickPay', form)
export const confirmCommonQuickPay = (form: QuickPayKeys & { sms_code: string; type: string }) =>
  partnerClient.post('/aggregate_payment/common/quickPay', form)

/** An order that a member has asked a friend to pay for. */
export interface FriendsPay {
  /** ID of the payment request, which anybody can pay. Its `trade_type` is "friendspay". */
  id: string
  money: string
  /** 1: awaiting payment; 2: paid; -1: closed. */
  status: number
  member: { nickname: string; headimg: string }
  /** Empty if the friend pays for something else than goods, such as a package of points. */
  goods: (Pick<OrderGoods, 'goods_name' | 'sku_name' | 'sku_image' | 'price' | 'num' | 'extend'> & {
    goods_money?: string
  })[]
}
export const shareForFriendsPay = (trade: { trade_type: string; trade_id: Id }) =>
  requestClient.post<FriendsPay>(endpoints.friendsPay, trade)
export const getFriendsPay = (id: string) =>
  requestClient.get<FriendsPay>(`${endpoints.friendsPay}/${id}`)
