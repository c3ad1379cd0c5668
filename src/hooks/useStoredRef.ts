import { computed, shallowRef, type Ref } from 'vue'
import type { Held } from '@/config/storage-keys'
import { getStorage, setStorage, type StorageKey } from '@/platform/storage'

/**
 * Value that is also saved in the storage, so that the next visit can show it before the server has
 * responded.
 */
export function useStoredRef<Key extends StorageKey, First extends Held[Key] | null | undefined>(
  key: Key,
  atFirst: First,
): Ref<Held[Key] | First> {
  const value = shallowRef(getStorage(key) || atFirst)
  return computed({
    get: () => value.value,
    set(now) {
      // The server usually sends the value that is already shown: do not render and store it again.
      if (JSON.stringify(now) === JSON.stringify(value.value)) return
      value.value = now
      setStorage(key, now)
    },
  })
}
