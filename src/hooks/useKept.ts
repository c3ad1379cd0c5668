import { shallowRef, watch, type ShallowRef } from 'vue'
import { getStorage, setStorage, type StorageKey } from '@/platform/storage'

/** A value that the next visit begins with, so that the screen stands before the server has answered. */
export function useKept<Value>(key: StorageKey, atFirst: Value): ShallowRef<Value> {
  const value = shallowRef<Value>(getStorage(key) || atFirst)
  watch(value, now => setStorage(key, now), { flush: 'sync' })
  return value
}
