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

export const readAddressHandOff = () => getStorage<AddressHandOff | ''>(key) || undefined
export const writeAddressHandOff = (handOff: AddressHandOff) => setStorage(key, handOff)
export const removeAddressHandOff = () => removeStorage(key)
