import type { MemberAddress } from '@/api/address'
import { getStorage, removeStorage, setStorage } from '@/platform/storage'

/** What an order form leaves before it opens an address editor; the editor adds the address that it saved. */
export interface AddressHandOff {
  /** The order form's page. */
  back: string
  /** "express" takes an area; any other kind a place on the map. */
  delivery: string
  address_id?: number
}
const key = 'selectAddressCallback'

export const readAddressHandOff = () => getStorage(key) || undefined
export const writeAddressHandOff = (handOff: AddressHandOff) => setStorage(key, handOff)
export const removeAddressHandOff = () => removeStorage(key)

/** Whose address the address book is asked for: "1" is the sender's or the only one, "2" the receiver's. */
export type AddressPart = '1' | '2'

/** Hands a chosen address to the order form below the address book. */
export const giveAddress = (part: AddressPart, address: MemberAddress) =>
  setStorage(`addressInfo${part}`, JSON.stringify(address))
/** What the address book has handed over; it counts once. */
export function takeAddress(part: AddressPart): MemberAddress | undefined {
  const text = getStorage(`addressInfo${part}`)
  removeStorage(`addressInfo${part}`)
  return text ? JSON.parse(text) : undefined
}
