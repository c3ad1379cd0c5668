import type { ReadOptions } from '@/request/client'
import { partnerClient } from '@/request/partner'
import type { Flag, Id } from './types'

/** Electricity, water or gas; `type` is ELECTRIC, WATER or GAS. */
export interface BillKind {
  type: string
  name: string
  sort: number | string
  is_open: Flag
}
export type BillKindMap = Record<string, Omit<BillKind, 'type'>>
export const getBillKindMap = (options?: ReadOptions<BillKindMap>) =>
  partnerClient.get<BillKindMap>('/cps/gas/weg_map', {}, options)

/** A household's account that the member has bound. */
export interface BillAccount {
  id: Id
  bind_id?: Id
  weg_type: string
  cons_no: string
  /** Who is paid, and their name; empty until a unit has been chosen. */
  inst_id?: string
  pubms_code?: string
  create_time: string
}
export const getBillAccounts = () =>
  partnerClient.get<BillAccount[]>('/cps/gas/bind_list', {}, { none: [] })

export interface BillBinding {
  weg_type: string
  cons_no: string
  phone: string
}
/** By city a code proves the number; by province it is the member's own. */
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

/** What an account owes, in yuan. */
export interface BillArrears {
  bind_id: Id
  consNo: string
  instName: string
  consAddr: string
  subBizType: string
  /** The text "5": the member chooses the amount. */
  chargeMode: string
  instBills: { amount?: number | string; balance?: number | string }[]
}
/** It also makes the unit the account's own. */
export const queryBillArrears = (form: { bind_id: Id; instId: string }) =>
  partnerClient.read<BillArrears>('/cps/gas/query_arrears', form)
export const createBillOrder = (form: { bind_id: Id; amount: number | string }) =>
  partnerClient.post<{ orderNo: string }>('/cps/gas/order_create', form)

/** The `productList` of a bill's order. */
export type BillFacts = Pick<BillArrears, 'consNo' | 'subBizType'> & { instId: string }
