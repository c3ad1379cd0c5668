import type { CpsMember } from '@/api/cps'
import { getStorage, removeStorage, setStorage } from '@/platform/storage'

export const maskPhone = (phone?: string | null) =>
  String(phone ?? '').replace(/(\d{3})\d{4}(\d{4})/, '$1****$2')
export const maskIdCard = (idCard?: string | null) =>
  String(idCard ?? '').replace(/^(\d{4})\d+(\d\d[\dX])$/i, '$1** ******** *$2')

/** Hands the selected person (null for none) to the store's page below the list of persons. */
export const handOverPerson = (person: CpsMember | null) =>
  setStorage('teethCleanInfo', JSON.stringify(person))
/**
 * Returns the person that was handed over, with masked numbers, and removes it from the storage;
 * undefined if there was none.
 */
export function takePerson(): CpsMember | null | undefined {
  const text = getStorage('teethCleanInfo')
  if (!text) return
  removeStorage('teethCleanInfo')
  const person: CpsMember | null = JSON.parse(text)
  if (!person) return person
  return { ...person, phone: maskPhone(person.phone), id_card: maskIdCard(person.id_card) }
}
