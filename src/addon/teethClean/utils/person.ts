import type { CpsMember } from '@/api/cps'
import { getStorage, removeStorage, setStorage } from '@/platform/storage'

export const maskPhone = (phone?: string | null) =>
  String(phone ?? '').replace(/(\d{3})\d{4}(\d{4})/, '$1****$2')
export const maskIdCard = (idCard?: string | null) =>
  String(idCard ?? '').replace(/^(\d{4})\d+(\d\d[\dX])$/i, '$1** ******** *$2')

/** Passes the person selected in the list to the previous page. Null: nobody is selected. */
export const handOverPerson = (person: CpsMember | null) =>
  setStorage('teethCleanInfo', JSON.stringify(person))
/**
 * Returns the stored person with masked phone and ID numbers, and removes the person from the
 * storage. Returns null if the selected person has been deleted, and undefined if nothing was
 * stored.
 */
export function takePerson(): CpsMember | null | undefined {
  const text = getStorage('teethCleanInfo')
  if (!text) return
  removeStorage('teethCleanInfo')
  const person: CpsMember | null = JSON.parse(text)
  if (!person) return null
  return { ...person, phone: maskPhone(person.phone), id_card: maskIdCard(person.id_card) }
}
