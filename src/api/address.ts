import { createRoad, mainRoad, session, type RequestOptions } from '@/request/client'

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

/** Whom only a partner's link has brought chooses an address for their orders, too. */
const addressClient = createRoad({
  ...mainRoad,
  token: () => session.token() || session.partnerToken(),
})

export const getAddressList = (options?: RequestOptions) =>
  addressClient.get<MemberAddress[]>('member/address', {}, { none: [], ...options })
export const getAddress = (id: number | string) =>
  addressClient.get<MemberAddress>(`member/address/${id}`)
/** The reply names the new address. */
export const addMemberAddress = (address: MemberAddress) =>
  addressClient.post<{ id: number }>('member/address', address)
export const updateMemberAddress = (address: MemberAddress) =>
  addressClient.put<{ id?: number } | null>(`member/address/${address.id}`, address)
export const deleteAddress = (id: number | string) => addressClient.delete(`member/address/${id}`)
