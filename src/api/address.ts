import { createApiClient, mainClientSettings, session, type RequestOptions } from '@/request/client'

export interface MemberAddress {
  id: number
  name: string
  mobile: string
  province_id: number
  city_id: number
  district_id: number
  /** Street and house number. */
  address: string
  /** Region, street and house number. */
  full_address: string
  /** Names of province, city and district. */
  area?: string
  /** Name and coordinates of a place selected on the map. */
  address_name?: string
  lng?: string
  lat?: string
  is_default: number
  /** Only in lists. "address": delivered by express; any other value: by local delivery. */
  type?: string
}

/**
 * Falls back to the partner token: visitors who came through a partner's link need addresses for
 * their orders, too.
 */
const addressClient = createApiClient({
  ...mainClientSettings,
  token: () => session.token() || session.partnerToken(),
})

export const getAddressList = (options?: RequestOptions) =>
  addressClient.get<MemberAddress[]>('member/address', {}, { fallback: [], ...options })
export const getAddress = (id: number | string) =>
  addressClient.get<MemberAddress>(`member/address/${id}`)
/** Adds an address and returns its id. */
export const addMemberAddress = (address: MemberAddress) =>
  addressClient.post<{ id: number }>('member/address', address)
export const updateMemberAddress = (address: MemberAddress) =>
  addressClient.put<{ id?: number } | null>(`member/address/${address.id}`, address)
export const deleteAddress = (id: number | string) => addressClient.delete(`member/address/${id}`)
