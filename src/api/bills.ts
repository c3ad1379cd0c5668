import type { ReadOptions } from '@/request/client'
import { partnerClient } from '@/request/partner'
import type { Flag, Id } from './types'

/** A kind of utility bill; `type` is ELECTRIC, WATER or GAS. */
export interface BillKind {
  type: string
  name: string
  sort: number | string
  /** Whether these bills can be paid. A missing flag means that they cannot. */
  is_open?: Flag | null
}
export type BillKindMap = Record<string, Omit<BillKind, 'type'>>
export const getBillKindMap = (options?: ReadOptions<BillKindMap>) =>
  partnerClient.get<BillKindMap>('/cps/gas/weg_map', {}, options)

/** Utility account of a household, which the member has added. */
export interface BillAccount {
  id: Id
  bind_id?: Id
  weg_type: string
  cons_no: string
  /** ID of the utility company; empty until the member has selected one. */
  inst_id?: string
  /** Name of the utility company, not its code. */
  pubms_code?: string
  create_time: string
}
export const getBillAccounts = () =>
  partnerClient.get<BillAccount[]>('/cps/gas/bind_list', {}, { fallback: [] })

export interface BillBinding {
  weg_type: string
  cons_no: string
  phone: string
}
/**
 * Adds a utility account. On the page for bills by city, the phone number is confirmed by an SMS
 * code. On the page for bills by province, it is the member's own number.
 */
export const bindBillAccount = (
  form: BillBinding & { mobile_code?: string; mobile_key?: string; bind_id?: '' },
) => partnerClient.post<{ bind_id: Id }>('/cps/gas/bind_member', form)

export interface BillPayeeUnit {
  instId: string
  instName: string
}
export const getBillPayeeUnits = (
  where: { weg_type: string; city: string } | { province: string },
) => partnerClient.get<BillPayeeUnit[]>('/cps/gas/query_dept_list', where)
export const getBillProvinces = () => partnerClient.get<string[]>('/cps/gas/province_list')

/** Amount due on an account, in yuan. */
export interface BillArrears {
  bind_id: Id
  consNo: string
  instName: string
  consAddr: string
  subBizType: string
  /** "5": the member chooses the amount. */
  chargeMode: string
  instBills: { amount?: number | string; balance?: number | string }[]
}
/** Loads the amount due. The server also stores `instId` as the account's utility company. */
export const queryBillArrears = (form: { bind_id: Id; instId: string }) =>
  partnerClient.read<BillArrears>('/cps/gas/query_arrears', form)
export const createBillOrder = (form: { bind_id: Id; amount: number | string }) =>
  partnerClient.post<{ orderNo: string }>('/cps/gas/order_create', form)

/** Fields in `productList` of a utility bill order. */
export type BillFacts = Pick<BillArrears, 'consNo' | 'subBizType'> & { instId: string }
