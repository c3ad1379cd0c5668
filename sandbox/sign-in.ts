import { api, demand, ok, params } from './core'
import { findMember, signIn } from './member'

api.get('/login', async c => {
  const { username, mobile = username, password } = await params(c)
  const member = findMember(mobile)
  demand(member && member.password === password, '账号或密码错误')
  return ok(c, { token: signIn(member), mobile: member.mobile, planet_id: member.planet_id })
})
