import { computed, shallowRef, type Ref } from 'vue'
import type { Held } from '@/config/storage-keys'
import { getStorage, setStorage, type StorageKey } from '@/platform/storage'

/** A value that the next visit begins with, so that the screen stands before the server has answered. */
export function useKept<Key extends StorageKey, First extends Held[Key] | null | undefined>(
  key: Key,
  atFirst: First,
): Ref<Held[Key] | First> {
  const value = shallowRef(getStorage(key) || atFirst)
  return computed({
    get: () => value.value,
    set(now) {
      // Mostly the server answers what is shown already: nothing is drawn or stored anew for that.
      if (JSON.stringify(now) === JSON.stringify(value.value)) return
      value.value = now
      setStorage(key, now)
    },
  })
}
