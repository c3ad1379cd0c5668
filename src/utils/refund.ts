import {
  addShopRefundDelivery,
  applyShopRefund,
  closeShopRefund,
  editShopRefund,
  editShopRefundDelivery,
  getShopRefundData,
  getShopRefundDataByNo,
  getShopRefundDetail,
  getShopRefundList,
  getShopRefundReasons,
  type RefundApplication,
  type RefundQuery,
  type RefundTerms,
  type ShopRefund,
} from '@/api/refund'
import type { PagePath } from '@/config/pages'
import { useLoad } from '@/hooks/useLoad'
import { onLoad, usePage } from '@/platform/page'
import { redirectWithMessage } from './navigation'

type Action = 'withdraw' | 'edit' | 'ship' | 'reship'
interface RefundState {
  /** What the detail's head shows. */
  picture?: 'payment' | 'close' | 'complete'
  /** What the member can do in the list, and on the detail. */
  list: Action[]
  detail: Action[]
}

const states: Record<string, RefundState> = {
  1: { picture: 'payment', list: ['withdraw'], detail: ['withdraw'] },
  2: { picture: 'payment', list: [], detail: ['withdraw', 'ship'] },
  3: { picture: 'close', list: [], detail: ['withdraw', 'edit'] },
  4: { picture: 'payment', list: ['withdraw'], detail: ['withdraw'] },
  5: { picture: 'close', list: [], detail: ['withdraw', 'reship'] },
  6: { picture: 'payment', list: [], detail: [] },
  7: { picture: 'payment', list: [], detail: [] },
  8: { picture: 'complete', list: [], detail: [] },
  '-1': { picture: 'close', list: [], detail: [] },
  '-3': { list: [], detail: [] },
}
const otherState: RefundState = { list: ['withdraw'], detail: ['withdraw'] }

/** A form of a refund: what it starts from, and where it goes. */
interface RefundForm {
  load(query: RefundQuery): Promise<{ data: RefundTerms }>
  send(application: RefundQuery & RefundApplication): Promise<unknown>
}

/** What the refund screens need to know of the area whose refunds they show. */
export interface RefundArea {
  /** Names a refund, in its record and in the queries of the pages. */
  key: 'order_refund_no'
  pages: Record<'list' | 'detail' | 'edit' | 'log' | 'goods', PagePath>
  stateOf(refund: ShopRefund): RefundState
  getList: typeof getShopRefundList
  getDetail: typeof getShopRefundDetail
  getLog(no: string): Promise<{ data: ShopRefund['refund_log'] }>
  getReasons: typeof getShopRefundReasons
  withdraw(no: string): Promise<unknown>
  ship: typeof addShopRefundDelivery
  reship: typeof editShopRefundDelivery
  apply: RefundForm
  edit: RefundForm
}

export const shopRefunds: RefundArea = {
  key: 'order_refund_no',
  pages: {
    list: '/addon/shop/pages/refund/list',
    detail: '/addon/shop/pages/refund/detail',
    edit: '/addon/shop/pages/refund/edit_apply',
    log: '/addon/shop/pages/refund/log',
    goods: '/addon/shop/pages/goods/detail',
  },
  stateOf: ({ status }) => states[status] ?? otherState,
  getList: getShopRefundList,
  getDetail: getShopRefundDetail,
  getLog: async no => ({ data: (await getShopRefundDetail(no)).data.refund_log }),
  getReasons: getShopRefundReasons,
  withdraw: closeShopRefund,
  ship: addShopRefundDelivery,
  reship: editShopRefundDelivery,
  apply: { load: getShopRefundData, send: applyShopRefund },
  edit: { load: getShopRefundDataByNo, send: editShopRefund },
}

/** The same refunds on the supply chain's own pages. */
export const supplyRefunds: RefundArea = {
  ...shopRefunds,
  pages: {
    ...shopRefunds.pages,
    detail: '/addon/saas_supply_chain/pages/refund/detail',
    edit: '/addon/saas_supply_chain/pages/refund/edit_apply',
    goods: '/addon/saas_supply_chain/pages/goods/detail',
  },
}

/** Asked for, until it has been paid back. */
export const refundMoney = ({ status, money, apply_money }: ShopRefund) => (Number(status) === 8 ? money : apply_money)

/** Loads what a page shows of the refund that its query names; without a number it gives way to the list. */
export function useRefund<Data>({ key, pages }: RefundArea, load: (no: string) => Promise<{ data: Data }>, onShow = false) {
  const no = usePage().query[key] ?? ''
  onLoad(() => no || redirectWithMessage({ title: '缺少订单号', url: pages.list, mode: 'redirectTo' }))
  return { no, loaded: useLoad(() => load(no), { onShow, immediate: !!no }) }
}
