/*
 * Answers password and SMS code logins, registration, the opening of cloud accounts and password
 * resets. Logins and registration end in `signedIn`, which creates the token, while the resets
 * find their member through `memberOfCode`. All work on the member records and the
 * `accounts.cloud` map from `./member`, so a changed password counts from the next login.
 */
import { endpoints } from '../src/config/endpoints'
import { accounts, addMember, checkSmsCode, findMember, signIn, type Member } from './member'
import { api, demand, ok, params } from './core'

const signedIn = (member: Member) => ({ token: signIn(member), mobile: member.mobile, planet_id: member.planet_id })

api.get('/login', async c => {
  // `username` stands in when no `mobile` is sent, so both go through the same lookup.
  const { username, mobile = username, password } = await params(c)
  const member = findMember(mobile)
  demand(member && member.password === password, '账号或密码错误')
  return ok(c, signedIn(member))
})
// A number that only has a cloud account becomes a member with its first code.
api.post('/login/mobile', async c => {
  const form = await params(c)
  checkSmsCode(form)
  demand(findMember(form.mobile) || accounts.cloud[form.mobile], '账号不存在')
  return ok(c, signedIn(findMember(form.mobile) ?? addMember(form.mobile)))
})
api.post(`/${endpoints.registerLocalAccount}`, async c => {
  const form = await params(c)
  checkSmsCode(form)
  demand(!findMember(form.mobile), '该手机号已注册，请直接登录')
  const { username, password, country_code } = form
  return ok(c, signedIn(addMember(form.mobile, { username, password, country_code })))
})
/** Opens the number's cloud account, or hands the member the one that it has. */
api.post('/cloud/register', async c => {
  const { phone } = await params(c)
  const member = findMember(phone)
  demand(member, '请先注册账号')
  // An existing cloud id is kept and copied to the member. Otherwise one is made and stored in
  // both places: member 12 gets 912.
  member.planet_id = accounts.cloud[phone] ??= `9${member.member_id}`
  return ok(c, { planet_id: member.planet_id })
})

/**
 * Unlike the login by code, this never creates a member: a number with only a cloud account is
 * refused.
 */
function memberOfCode(form: Record<string, any>): Member {
  checkSmsCode(form)
  const member = findMember(form.mobile)
  demand(member, '账号不存在')
  return member
}
api.post(`/${endpoints.resetLoginPassword}`, async c => {
  const form = await params(c)
  demand(/^.{6,16}$/.test(form.password) && form.password === form.confirm_password, '两次输入的密码不一致')
  memberOfCode(form).password = form.password
  return ok(c)
})
api.post('/aggregate_payment/resetPwd', async c => {
  const form = await params(c)
  // Exactly six digits, kept as text so that leading zeros survive.
  demand(/^\d{6}$/.test(form.new_password) && form.new_password === form.reset_new_password, '两次输入的密码不一致')
  memberOfCode(form).pay_password = form.new_password
  return ok(c)
})
