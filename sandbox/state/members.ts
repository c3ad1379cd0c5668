/**
 * If a stage of an area needs a demo member of its own, seed one in the area's file, with an ID
 * from the area's range:
 *
 *   const unverified = seedMember(1460, '未实名车主', { balance: '0.00' })
 *
 * The mobile number ends like the ID: 1460 signs in with 13800138460, password 123456. Members who
 * register get IDs from 9001.
 *
 *   1001–1099 the app itself   1100–1199 suppliers, stores   1200–1299 merchants, agency
 *   1300–1319 flash sales      1320–1339 wheel               1340–1359 promotion
 *   1360–1379 movies           1380–1399 shows               1400–1419 scenic spots
 *   1420–1439 bills            1440–1459 top-up              1460–1479 refuelling
 *   1480–1499 dry cleaning, flowers                          1500–1519 home services
 *   1520–1539 dental           1540–1559 doctor              1560–1579 cakes
 *   1580–1599 parcels
 */
import type { MemberInfo } from '../../src/api/member'
import { addSeed, demand, randomKey, seeded } from '../basics'
import { picture } from '../pictures'

export interface Member extends MemberInfo {
  password: string
  pay_password: string
  planet_id: string
  /** Balances of the cloud account: vouchers and gold beans. */
  voucher: string
  gold_bean: number
  /** Invitation code with which the member was invited. */
  bind_code: string
}

const demoMember = (
  member_id: number,
  mobile: string,
  nickname: string,
  overrides: Partial<Member> = {},
): Member => ({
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
  ...overrides,
})

export const accounts = seeded(() => ({
  members: [
    demoMember(1001, '13800138000', '岚小栖'),
    // This member has only a local account. The number 13700137000 below has only a cloud account.
    demoMember(1002, '13900139000', '山间客', {
      headimg: '',
      planet_id: '',
      balance: '652.30',
      money: '8.00',
      point: 330,
      bind_code: '',
    }),
    // Two more accounts with the demo member's phone number.
    demoMember(1003, '13800138000', '岚小栖的小店', {
      headimg: picture('avatar', '🏪'),
      username: 'lanxi_shop',
      balance: '36.80',
      point: 80,
      bind_code: '',
    }),
    demoMember(1004, '13800138000', '周末摄影师', {
      headimg: '',
      username: 'lanxi_photo',
      balance: '0.00',
      point: 0,
      bind_code: '',
    }),
    // This member has registered with a user name, and has no mobile number.
    demoMember(1005, '', '林间散步', { username: 'lanxi_forest', planet_id: '', bind_code: '' }),
  ],
  /** IDs of cloud accounts, by mobile number. */
  cloud: { '13800138000': '91001', '13700137000': '97001' } as Record<string, string>,
  /** Member ID by token, for sign-ins since the sandbox started; undefined after signing out. */
  sessions: {} as Record<string, number | undefined>,
  sms: {} as Record<string, string>,
}))

/** Adds a member with the same balances as the demo member, now and after every reset. */
export function seedMember(
  member_id: number,
  nickname: string,
  overrides: Partial<Member> = {},
): Pick<Member, 'member_id' | 'mobile'> {
  const mobile = overrides.mobile ?? String(13800137000 + member_id)
  addSeed(() => {
    if (accounts.members.some(account => account.member_id === member_id))
      throw new Error(`The sandbox seeds member ${member_id} twice`)
    const member = demoMember(member_id, mobile, nickname, overrides)
    accounts.members.push(member)
    if (member.planet_id) accounts.cloud[mobile] ??= member.planet_id
  })
  return { member_id, mobile }
}

export function signIn({ member_id }: Member): string {
  const token = `demo-${member_id}-${randomKey()}`
  accounts.sessions[token] = member_id
  return token
}
/** Signs a member in and returns the reply's data. */
export const createSession = (member: Member) => ({
  token: signIn(member),
  mobile: member.mobile,
  planet_id: member.planet_id,
})

export const memberById = (id?: number) =>
  accounts.members.find(({ member_id }) => member_id === id)
/**
 * Finds the member of a token. The token contains the member's ID, so that members stay signed in
 * when the sandbox restarts.
 */
export function memberByToken(token: string): Member | undefined {
  const isKnown = token in accounts.sessions
  const idInToken = Number(/^demo-(\d+)-/.exec(token)?.[1])
  return memberById(isKnown ? accounts.sessions[token] : idInToken)
}
/** Finds the main account of a phone number. Some members have no number: '' finds none of them. */
export const memberByMobile = (mobile: string) =>
  mobile ? accounts.members.find(member => member.mobile === mobile) : undefined

/** Adds a member without any balance or pay password. */
export function addMember(mobile: string, overrides: Partial<Member> = {}): Member {
  const lastId = Math.max(9000, ...accounts.members.map(({ member_id }) => member_id))
  const member = demoMember(lastId + 1, mobile, `会员${mobile.slice(-4)}`, {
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
    ...overrides,
  })
  accounts.members.push(member)
  return member
}
export const inviteCodeOf = (member: Member) => `LX${member.member_id}`

/** Whether a code is valid: 1234, or 123456 for fields with six digits. */
export const isValidCode = (code: unknown) => ['1234', '123456'].includes(String(code))
export function checkSmsCode({ mobile, mobile_code, mobile_key }: Record<string, any>) {
  demand(accounts.sms[mobile_key] === mobile && isValidCode(mobile_code), '手机验证码错误')
}
