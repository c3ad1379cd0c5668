import { goesFor, tabKeys, type Held, type StorageKey } from '@/config/storage-keys'
import { isPhone } from './system'

export type { StorageKey }

/** The app's own keys stand apart from whatever else lives on the same address. */
const prefix = 'app:'
export const rewriteStorageKey = (key: string) => (key.startsWith(prefix) ? key : prefix + key)

/** What the phone had no room for, by its stored key: it lasts until the app closes. */
const homeless = new Map<string, string>()

/** In a browser each tab has its own. The copy that all tabs share is for one that the phone has ended: Chrome on Android empties its storage. */
const isTabs = (key: StorageKey) => !isPhone && tabKeys.includes(key)

/** `tabOwner` is the end of the token of whoever the tab belongs to: another tab may sign them out, or somebody else in. */
export function followOwner() {
  const { tabOwner } = sessionStorage
  const owner = `${localStorage['app:wapToken']}`.slice(-9)
  if (isPhone || tabOwner === owner) return
  sessionStorage.tabOwner = owner
  if (tabOwner) for (const key of goesFor.unknown) sessionStorage.removeItem(rewriteStorageKey(key))
  else if (history.state)
    for (const key of tabKeys.map(rewriteStorageKey))
      if (localStorage[key]) sessionStorage[key] = localStorage[key]
}
followOwner()

/** Keeps the kind of a value (text, number, flag, record, list); a missing key reads as an empty text. */
export function getStorage<Key extends StorageKey>(key: Key): Held[Key] | '' {
  const stored = rewriteStorageKey(key)
  const text = homeless.get(stored) ?? (isTabs(key) ? sessionStorage : localStorage).getItem(stored)
  if (text === null) return ''
  try {
    return JSON.parse(text)
  } catch {
    return text as Held[Key]
  }
}

export const remove = (stored: string) => {
  homeless.delete(stored)
  localStorage.removeItem(stored)
  sessionStorage.removeItem(stored)
}

/** On a full phone the value counts until the app closes; the former one never comes back. */
export function setStorage<Key extends StorageKey>(key: Key, value: Held[Key] | null | undefined) {
  const stored = rewriteStorageKey(key)
  const text = JSON.stringify(value ?? '')
  try {
    if (isTabs(key)) sessionStorage.setItem(stored, text)
    localStorage.setItem(stored, text)
    homeless.delete(stored)
    if (key === 'wapToken') followOwner()
  } catch (error) {
    console.warn(`storage: ${key}`, error)
    localStorage.removeItem(stored)
    // The tab's own copy outlasts a reload where there was room for it.
    if (sessionStorage[stored] !== text) sessionStorage.removeItem(stored)
    homeless.set(stored, text)
  }
}

export const storedKeys = () => [
  ...Object.keys(localStorage),
  ...Object.keys(sessionStorage),
  ...homeless.keys(),
]

/** A name that ends in "_" takes along all that begin with it. */
export function removeStorage(...keys: StorageKey[]) {
  const names = keys.map(rewriteStorageKey)
  for (const stored of storedKeys())
    if (names.some(key => stored === key || (key.endsWith('_') && stored.startsWith(key))))
      remove(stored)
}
