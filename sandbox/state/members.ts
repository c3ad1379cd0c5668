import type { MemberInfo } from '../../src/api/member'
import { demand, randomKey, seeded } from '../basics'
import { picture } from '../pictures'

export interface Member extends MemberInfo {
  password: string
  pay_password: string
  planet_id: string
  /** Vouchers and gold beans of the cloud account. */
  voucher: string
  gold_bean: number
  /** The invitation code that the member is bound to. */
  bind_code: string
}

const demoMember = (member_id: number, mobile: string, nickname: string, more: Partial<Member> = {}): Member => ({
  member_id,
  member_no: `LX2026${member_id}`,
  username: mobile,
  nickname,
  headimg: picture('avatar', '👩'),
  mobile,
  country_code: '86',
  balance: '888.00',
  money: '120.50',
  point: 1260,
  commission: '356.80',
  commission_get: '1280.00',
  commission_cash_outing: '50.00',
  member_level: 1,
  member_level_name: '普通会员',
  password: '123456',
  pay_password: '123456',
  planet_id: `9${member_id}`,
  voucher: '268.50',
  gold_bean: 36,
  bind_code: 'LX1000',
  ...more,
})

export const accounts = seeded(() => ({
  members: [
    demoMember(1001, '13800138000', '岚小栖'),
    // A local account without a cloud one; 13700137000 below has only the cloud one.
    demoMember(1002, '13900139000', '山间客', { headimg: '', planet_id: '', bind_code: '' }),
    // Two more accounts of the demo member's number.
    demoMember(1003, '13800138000', '岚小栖的小店', {
      headimg: picture('avatar', '🏪'),
      username: 'lanxi_shop',
      balance: '36.80',
      point: 80,
      bind_code: '',
    }),
    demoMember(1004, '13800138000', '周末摄影师', { headimg: '', username: 'lanxi_photo', balance: '0.00', point: 0, bind_code: '' }),
  ],
  /** Mobile numbers with a cloud account, and its id. */
  cloud: { '13800138000': '91001', '13700137000': '97001' } as Record<string, string>,
  /** The member that each token of this run belongs to; nobody once it has ended. */
  sessions: {} as Record<string, number | undefined>,
  sms: {} as Record<string, string>,
}))

export function signIn({ member_id }: Member): string {
  const token = `demo-${member_id}-${randomKey()}`
  accounts.sessions[token] = member_id
  return token
}
/** What the app learns of whoever has signed in. */
export const signedIn = (member: Member) => ({ token: signIn(member), mobile: member.mobile, planet_id: member.planet_id })

/** A token names its member, so that a restart signs nobody out. */
export function memberOf(token: string): Member | undefined {
  const id = token in accounts.sessions ? accounts.sessions[token] : Number(/^demo-(\d+)-/.exec(token)?.[1])
  return accounts.members.find(({ member_id }) => member_id === id)
}
/** The main account of a number. */
export const findMember = (mobile: string) => accounts.members.find(member => member.mobile === mobile)

/** A new member starts with nothing, and without a pay password. */
export function addMember(mobile: string, more: Partial<Member> = {}): Member {
  const nothing = {
    balance: '0.00',
    money: '0.00',
    point: 0,
    commission: '0.00',
    commission_get: '0.00',
    commission_cash_outing: '0.00',
    password: '',
    pay_password: '',
    planet_id: accounts.cloud[mobile] ?? '',
    voucher: '0.00',
    gold_bean: 0,
    bind_code: '',
  }
  const member = demoMember(Math.max(...accounts.members.map(one => one.member_id)) + 1, mobile, `会员${mobile.slice(-4)}`, {
    ...nothing,
    ...more,
  })
  accounts.members.push(member)
  return member
}
export const inviteCode = (member: Member) => `LX${member.member_id}`

/** Every code is 1234, or 123456 where a field takes six. */
export const isCode = (code: unknown) => ['1234', '123456'].includes(String(code))
export function checkSmsCode({ mobile, mobile_code, mobile_key }: Record<string, any>) {
  demand(accounts.sms[mobile_key] === mobile && isCode(mobile_code), '手机验证码错误')
}
