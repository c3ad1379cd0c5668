import { shallowRef, watch } from 'vue'
import type { MemberAddress } from '@/api/address'
import { amapGeocode } from '@/api/map'
import { useChosenAddresses } from './useChosenAddresses'

interface Coordinates {
  lng: string
  lat: string
}

/**
 * Address that the member has chosen in the address book for an order form, with its coordinates.
 */
export function useLocatedAddress() {
  const address = shallowRef<MemberAddress>()
  let coordinates: Promise<Coordinates | undefined> | undefined
  function requestCoordinates() {
    coordinates = address.value && amapGeocode(address.value.full_address).catch(() => undefined)
    return coordinates
  }
  watch(address, requestCoordinates, { flush: 'sync' })
  const awaitAddressUpdate = useChosenAddresses(address)

  /**
   * Returns the coordinates of the displayed address, or undefined if the map service does not find
   * it.
   */
  async function findCoordinates(): Promise<Coordinates | undefined> {
    await awaitAddressUpdate()
    const requestedAddress = address.value
    // If nothing was found, try once more: the map service may have been unreachable.
    const found = (await coordinates) ?? (await requestCoordinates())
    // If the address has changed since, look up the new one.
    const isStale = address.value !== requestedAddress
    return isStale ? findCoordinates() : found
  }
  return { address, findCoordinates }
}
