import { computed, shallowRef, type Ref } from 'vue'
import type { StoredValues } from '@/config/storage-keys'
import { getStorage, setStorage, type StorageKey } from '@/platform/storage'

/**
 * Value that is also saved in the storage, so that the next visit can show it before the server has
 * responded.
 */
export function useStoredRef<
  Key extends StorageKey,
  Initial extends StoredValues[Key] | null | undefined,
>(key: Key, initialValue: Initial): Ref<StoredValues[Key] | Initial> {
  const current = shallowRef(getStorage(key) || initialValue)
  return computed({
    get: () => current.value,
    set(newValue) {
      // The server usually sends the value that is already shown: do not render and store it again.
      const isUnchanged = JSON.stringify(newValue) === JSON.stringify(current.value)
      if (isUnchanged) return
      current.value = newValue
      setStorage(key, newValue)
    },
  })
}
