import { requestClient, type RequestOptions } from '@/request/client'

export interface MemberAddress {
  id: number
  name: string
  mobile: string
  province_id: number
  city_id: number
  district_id: number
  /** Street and number. */
  address: string
  /** Area and address. */
  full_address: string
  /** The names of province, city and district. */
  area?: string
  /** Where a place picked on the map lies. */
  address_name?: string
  lng?: string
  lat?: string
  is_default: number
  /** Only in lists: "address" can be reached by express, any other kind by local delivery. */
  type?: string
}

export const getAddressList = (options?: RequestOptions) =>
  requestClient.get<MemberAddress[]>('member/address', {}, { none: [], ...options })
export const getAddress = (id: number | string) => requestClient.get<MemberAddress>(`member/address/${id}`)
/** The reply names the new address. */
export const addMemberAddress = (address: MemberAddress) => requestClient.post<{ id: number }>('member/address', address)
export const updateMemberAddress = (address: MemberAddress) =>
  requestClient.put<{ id?: number } | null>(`member/address/${address.id}`, address)
export const deleteAddress = (id: number | string) => requestClient.delete(`member/address/${id}`)
