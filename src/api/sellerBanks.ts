import type { PagedData } from '@/request/client'
import { merchantClient, partnerClient } from '@/request/partner'
import type { Area } from './area'

// Regions, banks and branches. Each payout service has its own lists, with its own codes.

/** A bank or a branch. */
export interface Bank {
  code: string
  name: string
}
export interface BankRegion {
  id: number
  areaname: string
}
/** Region whose subregions are requested. Empty codes return the provinces. */
export interface RegionCodes {
  provinceCode: number | string
  cityCode: number | string
}
export interface OpenBank {
  openBankName: string
  bankCode: string
}
interface BranchQuery {
  cityId: number | string
  bank_name: string
}

// ---- onboarding, merchant registration and settlement card ----

/** Lists the regions below `pid`; 0 returns the provinces. */
export const getAreaListByPid = (pid: number | string) =>
  merchantClient.get<Area[]>(`/area/list_by_pid/${encodeURIComponent(pid)}`)
/** Searches banks (`pid` 0), branches of a bank (`pid` is its code) or all branches (`pid` ""). */
export const getBankList = (pid: number | string, keyword: string) =>
  merchantClient.get<PagedData<Bank>>('/saas_merchant/getBankList', {
    pid,
    page: 1,
    limit: 20,
    keyword,
  })
export const getBankCodeList = (keyword: string) =>
  merchantClient.get<PagedData<Bank>>('/saas_merchant/getBankCodeList', {
    page: 1,
    limit: 20,
    keyword,
  })

// ---- a supplier's wallet and qualification ----

export const getBankRegionList = (codes: RegionCodes) =>
  partnerClient.get<BankRegion[]>('/pelor_merchant/address/list', codes)
export const queryOpenBank = (query: BranchQuery) =>
  partnerClient.get<OpenBank[]>('/pelor_merchant/merchant/openBankQuery', query, {
    showErrorMessage: false,
  })

// ---- registration of a local-life merchant ----

export const getLocalLifeRegionList = (codes: RegionCodes) =>
  merchantClient.get<BankRegion[]>('/saas_local_life/address/list', codes)
export const queryLocalLifeBanks = (query: { bankname: string; cityid: number | string }) =>
  merchantClient.get<{ bankname: string }[]>('/saas_local_life/merchant/bankNameQuery', query)
export const queryLocalLifeBranches = (query: BranchQuery) =>
  merchantClient.get<OpenBank[]>('/saas_local_life/merchant/openBankQuery', query)
