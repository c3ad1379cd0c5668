import { expect, it } from 'vitest'
import { formRecords } from '../sandbox/app/diy'
import { purses } from '../sandbox/app/money'
import { ai } from '../sandbox/state/ai'
import { accounts, signIn } from '../sandbox/state/members'
import { endpoints } from '@/config/endpoints'
import { loseAnswerOnce, onPage, openApp, refuseOnce, see, seeNot, tap, type } from './app'

it('finds a withdrawal whose answer was lost, and shows it', async () => {
  const before = purses.cashOuts.length
  await openApp('/app/pages/member/apply_cash_out')
  await type('请输入提现金额', '100')
  loseAnswerOnce(endpoints.cashOuts)
  await tap('立即提现')
  await onPage('/app/pages/member/cash_out_detail')
  expect(purses.cashOuts).toHaveLength(before + 1)
})

it('pays a merchant again only after a yes, also in an app that was started anew', async () => {
  const [member] = accounts.members
  const paid = () => 888 - Number(member.balance)
  const open = () => openApp('/addon/merchant/pages/zhifudingdan/zhifudingdan?money=25&merchantMemberId=7&merchantName=茶馆')
  localStorage['app:access_token'] = JSON.stringify(signIn(member))
  await open()
  await see('余额支付')
  loseAnswerOnce('create-order')
  await tap('确认支付')
  await see('请先向商家确认是否到账')
  await seeNot('请求失败')

  await open()
  await see('余额支付')
  await tap('确认支付')
  await tap('取消')
  await seeNot('支付中')
  expect(paid()).toBe(25)
  await tap('确认支付')
  await tap('仍要提交')
  await onPage('/addon/merchant/pages/result/result')
  expect(paid()).toBe(50)
})

it('asks nothing after a refusal, and leads to the works when the answer for a picture was lost', async () => {
  const before = ai.pictures.length
  await openApp('/addon/ai_image/pages/picture/index?isShow=0&model_id=10&key=zv_txxg')
  await type('雨后的江南小镇', '橘猫看雨')
  refuseOnce(endpoints.imageJobs, '点数不足')
  await tap('点击生成')
  await see('点数不足')
  loseAnswerOnce(endpoints.imageJobs)
  await tap('点击生成')
  await tap('去查看')
  await onPage('/addon/zv_sora/pages/works/index')
  expect(ai.pictures).toHaveLength(before + 1)
})

it('stores a form whose answer was lost no second time without a yes', async () => {
  const before = formRecords.list.length
  await openApp('/app/pages/index/diy_form?id=102')
  await type('请输入姓名', '张三')
  await type('请输入手机号码', '13800138000')
  await tap('上午场')
  loseAnswerOnce('diy/form/record')
  await tap('提交报名')
  await tap('知道了')
  await tap('提交报名')
  await see('仍要提交')
  expect(formRecords.list).toHaveLength(before + 1)
})
