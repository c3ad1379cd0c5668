/*
 * Keeps the persons a member has saved, separately for each channel, and checks a form before
 * storing it. Lookup, editing and the duplicate check share one filter by member and channel, so
 * an ID from another member or channel counts as unknown. The demo persons at the end pass through
 * the same checks as a saved form, so their phone and ID card numbers must be well formed.
 */
import type { CpsMember, CpsMemberChannel, CpsMemberForm } from '../../src/api/cps'
import { addSeed, demand, refuse, seeded } from '../basics'
import type { Member } from './members'

type Person = CpsMember & { member_id: number }
type Owner = Pick<Member, 'member_id'>

/**
 * Persons that members have saved for a partner service: viewers, patients, or numbers to top up.
 */
export const persons = seeded(() => ({ list: [] as Person[], lastId: 0 }))

/**
 * Both sides are converted because a channel may arrive as text: '21' and 21 select the same
 * persons.
 */
export const personsOf = ({ member_id }: Owner, channel: CpsMemberChannel) =>
  persons.list.filter(
    person => person.member_id === member_id && Number(person.channel_id) === Number(channel),
  )
export const ownPerson = (member: Owner, channel: CpsMemberChannel, id: unknown): Person =>
  personsOf(member, channel).find(person => person.id === Number(id)) ?? refuse('人员信息不存在')

/** Top-ups only need a phone number. */
const topUpChannel = 20
/**
 * A form with an ID edits that person; an empty ID adds a new one. The checks come before the
 * first write, so a rejected form leaves the list and `lastId` as they were.
 */
export function savePerson(member: Owner, form: CpsMemberForm): Person {
  const { id, channel_id, name, id_card, phone } = form
  const existing = id ? ownPerson(member, channel_id, id) : undefined
  demand(/^1[3-9]\d{9}$/.test(phone), '手机号格式不正确')
  if (Number(channel_id) !== topUpChannel) {
    demand(name && /^(\d{15}|\d{17}[\dXx])$/.test(id_card), '请填写正确的姓名和证件号码')
    // The edited person is left out by object identity, otherwise saving it with an unchanged ID
    // card would count as a duplicate.
    const isDuplicate = personsOf(member, channel_id).some(
      person => person !== existing && person.id_card === id_card,
    )
    demand(!isDuplicate, '该证件号码已添加')
  }
  // Edits the stored object in place. The form's ID may be text such as '3', so the stored number
  // is put back; `ownPerson` compares strictly with a number.
  if (existing) return Object.assign(existing, form, { id: existing.id })
  persons.lastId++
  // `id` must follow the spread, or the form's empty ID would replace the new one. The first
  // person gets ID 1.
  const person = { ...form, id: persons.lastId, member_id: member.member_id }
  persons.list.push(person)
  return person
}

/**
 * Adds a saved person to the initial data:
 * `seedPerson(member, { channel_id: 20, phone: member.mobile })`.
 */
export const seedPerson = (
  member: Owner,
  person: Partial<CpsMemberForm> & Pick<CpsMember, 'channel_id' | 'phone'>,
) => addSeed(() => savePerson(member, { id: '', name: '', id_card: '', ...person }))

const demoMember = { member_id: 1001 }
const demoPerson = {
  name: '岚小栖',
  id_card: '330106199203150027',
  phone: '13800138000',
  gender: 'F',
} as const
const home = {
  province_name: '浙江省',
  province_code: 330000,
  city_name: '杭州市',
  city_code: 330100,
  area_name: '西湖区',
  area_code: 330106,
  detail_address: '文三路 100 号 2 幢 301',
}
seedPerson(demoMember, { channel_id: 21, ...demoPerson, ...home })
seedPerson(demoMember, {
  channel_id: 21,
  name: '林远山',
  id_card: '330106199007080017',
  phone: '13900001111',
  gender: 'M',
  ...home,
})
// Repeats the ID card of a person in channel 21, which is accepted because duplicates are only
// looked for within one channel.
seedPerson(demoMember, { channel_id: 27, ...demoPerson })
