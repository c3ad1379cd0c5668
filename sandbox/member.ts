import type { Context } from 'hono'
import type { MemberInfo } from '../src/api/member'
import { endpoints } from '../src/config/endpoints'
import { api, demand, ok, params, picture, refuse, seeded } from './core'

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
  username: mobile,
  nickname,
  headimg: picture('avatar', 'mood-smile'),
  mobile,
  country_code: '86',
  balance: '888.00',
  money: '120.50',
  point: 1260,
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
    demoMember(1002, '13900139000', '山间客', { planet_id: '', bind_code: '' }),
  ],
  /** Mobile numbers with a cloud account, and its id. */
  cloud: { '13800138000': '91001', '13700137000': '97001' } as Record<string, string>,
  /** Tokens and the member that each belongs to. */
  sessions: {} as Record<string, number>,
  sms: {} as Record<string, string>,
}))

let count = 0
export const randomKey = () => `${Date.now().toString(36)}${(++count).toString(36)}${Math.random().toString(36).slice(2, 10)}`

export function signIn(member: Member): string {
  const token = randomKey()
  accounts.sessions[token] = member.member_id
  return token
}

/** Both roads belong to one session: the main one sends `token`, the partner's `access-token` beside it. */
export function memberOf(c: Context): Member | undefined {
  const token = c.req.header('token') || c.req.header('access-token') || ''
  return accounts.members.find(({ member_id }) => member_id === accounts.sessions[token])
}
export function signedInMember(c: Context): Member {
  return memberOf(c) ?? refuse('请先登录', 401)
}
export const findMember = (mobile: string) => accounts.members.find(member => member.mobile === mobile)

/** A new member starts with nothing, and without a pay password. */
export function addMember(mobile: string, more: Partial<Member> = {}): Member {
  const nothing = { balance: '0.00', money: '0.00', point: 0, password: '', pay_password: '', planet_id: accounts.cloud[mobile] ?? '', voucher: '0.00', gold_bean: 0, bind_code: '' }
  const member = demoMember(Math.max(...accounts.members.map(one => one.member_id)) + 1, mobile, `会员${mobile.slice(-4)}`, { ...nothing, ...more })
  accounts.members.push(member)
  return member
}
export const inviteCode = (member: Member) => `LX${member.member_id}`

api.get('/cloud/query_by_phone', async c => {
  const { phone } = await params(c)
  const planet_id = accounts.cloud[phone] ?? ''
  return ok(c, { cloud_exists: !!planet_id, local_member: !!findMember(phone), planet_id })
})
api.get('/member/member', c => {
  const { password: _, pay_password: __, ...info } = signedInMember(c)
  return ok(c, info)
})
api.put('/auth/logout', c => {
  delete accounts.sessions[c.req.header('token') ?? '']
  return ok(c)
})
api.get('/cloud/personal_info', c => {
  const member = signedInMember(c)
  const { mobile, planet_id, bind_code } = member
  return ok(c, { mobile, planet_id, type: 1, bind_code, invite_code: inviteCode(member) })
})

const captcha = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="100" height="44"><rect width="100" height="44" fill="#eef"/><text x="14" y="32" font-size="28" font-family="monospace" fill="#446" transform="rotate(-4 50 22)">1234</text></svg>')}`
api.get(`/${endpoints.captcha}`, c => ok(c, { captcha_key: randomKey(), img: captcha }))
api.post(`/${endpoints.sendSms}`, async c => {
  const { mobile, captcha_code, captcha_key } = await params(c)
  demand(captcha_key && captcha_code === '1234', '图形验证码错误')
  const key = randomKey()
  accounts.sms[key] = mobile
  return ok(c, { key })
})
/** Every code is 1234, or 123456 where a field takes six. */
export function checkSmsCode({ mobile, mobile_code, mobile_key }: Record<string, any>) {
  demand(accounts.sms[mobile_key] === mobile && ['1234', '123456'].includes(String(mobile_code)), '手机验证码错误')
}

/** Keeps what was uploaded for as long as the sandbox runs. */
export const uploads = seeded(() => ({ files: {} as Record<string, File> }))
api.post('/file/:kind', async c => {
  const file = (await c.req.formData()).get('file')
  demand(file instanceof File && file.size, '请选择文件')
  const url = `upload/file/${randomKey()}/${encodeURIComponent(file.name)}`
  uploads.files[url] = file
  return ok(c, { url })
})
