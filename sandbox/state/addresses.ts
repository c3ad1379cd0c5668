import type { MemberAddress } from '../../src/api/address'
import { demand, refuse, seeded } from '../basics'
import type { Member } from './members'

type Address = MemberAddress & { member_id: number }

const home: Address = {
  id: 1,
  member_id: 1001,
  name: '岚小栖',
  mobile: '13800138000',
  province_id: 330000,
  city_id: 330100,
  district_id: 330106,
  area: '浙江省杭州市西湖区',
  address: '文三路 100 号 2 幢 301',
  full_address: '浙江省杭州市西湖区文三路 100 号 2 幢 301',
  lat: '30.275',
  lng: '120.130',
  is_default: 1,
}

/** The second address has no coordinates. The second demo member has no address at all. */
export const addresses = seeded(() => ({
  list: [
    { ...home },
    {
      ...home,
      id: 2,
      name: '林爷爷',
      mobile: '13900001111',
      city_id: 330600,
      district_id: 330602,
      area: '浙江省绍兴市越城区',
      address: '鲁迅中路 18 号',
      full_address: '浙江省绍兴市越城区鲁迅中路 18 号',
      lat: '',
      lng: '',
      is_default: 0,
    },
  ] as Address[],
}))

/** Returns the member's addresses, the default address first. */
export const addressesOf = ({ member_id }: Member) =>
  addresses.list
    .filter(address => address.member_id === member_id)
    .sort((a, b) => b.is_default - a.is_default)
export const ownAddress = (member: Member, id: unknown): Address =>
  addressesOf(member).find(address => address.id === Number(id)) ?? refuse('收货地址不存在')

const nextId = () => Math.max(0, ...addresses.list.map(({ id }) => id)) + 1
/** Saves a new address, or replaces the one with the given ID. */
export function saveAddress(member: Member, form: Record<string, any>, id = nextId()) {
  const { name, mobile, address, ...fields } = form
  demand(name && address && /^1[3-9]\d{9}$/.test(mobile), '请填写完整的收货地址')
  if (Number(fields.is_default)) {
    for (const other of addressesOf(member)) other.is_default = 0
  }
  addresses.list = [
    ...addresses.list.filter(saved => saved.id !== id),
    { ...fields, name, mobile, address, id, member_id: member.member_id } as Address,
  ]
  return { id }
}
