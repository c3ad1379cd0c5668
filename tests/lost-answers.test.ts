import { expect, it, vi } from 'vitest'
import { formRecords } from '../sandbox/app/diy'
import { withdrawals } from '../sandbox/app/money'
import { addresses } from '../sandbox/state/addresses'
import { ai } from '../sandbox/state/ai'
import { comments } from '../sandbox/state/comments'
import { community } from '../sandbox/state/community'
import { accounts, signIn } from '../sandbox/state/members'
import { orders } from '../sandbox/state/orders'
import { payments } from '../sandbox/state/payment'
import { endpoints } from '@/config/endpoints'
import {
  setSessionItem,
  setLocalItem,
  loseResponseOnce,
  waitForPage,
  openApp,
  refuseOnce,
  see,
  waitUntilGone,
  tap,
  type,
} from './app'

it('finds a withdrawal that got no response, and opens it', async () => {
  const before = withdrawals.cashOuts.length
  await openApp('/app/pages/member/apply_cash_out')
  await type('请输入提现金额', '100')
  loseResponseOnce(endpoints.cashOuts)
  await tap('立即提现')
  await waitForPage('/app/pages/member/cash_out_detail')
  expect(withdrawals.cashOuts).toHaveLength(before + 1)
})

it('looks up an unconfirmed withdrawal before sending the same one again, and asks the member before sending a different one', async () => {
  const before = withdrawals.cashOuts.length
  await openApp('/app/pages/member/apply_cash_out')
  await type('请输入提现金额', '10')
  for (const method of ['POST', 'GET']) loseResponseOnce(endpoints.cashOuts, method)
  await tap('立即提现')
  await tap('知道了')
  await type('请输入提现金额', '20')
  await tap('立即提现')
  await see('仍要提交')
  await tap('取消')
  await type('请输入提现金额', '10')
  await tap('立即提现')
  await waitForPage('/app/pages/member/cash_out_detail')
  expect(withdrawals.cashOuts).toHaveLength(before + 1)
})

it('pays a merchant again only after a confirmation, also after an app restart', async () => {
  const [member] = accounts.members
  const paid = () => 888 - Number(member.balance)
  const open = (money: string) =>
    openApp(`/addon/merchant/pages/zhifudingdan/zhifudingdan?money=${money}&merchantMemberId=30101`)
  localStorage['app:access_token'] = JSON.stringify(signIn(member))
  await open('25')
  await see('余额支付')
  loseResponseOnce('create-order')
  await tap('确认支付')
  await see('确定向')
  await tap('确认支付')
  await see('请先向商家确认是否到账')
  await waitUntilGone('请求失败')

  await open('25.00')
  await see('余额支付')
  await tap('确认支付')
  await tap('取消')
  await waitUntilGone('支付中')
  expect(paid()).toBe(25)
  await tap('确认支付')
  await tap('仍要提交')
  await waitForPage('/addon/merchant/pages/result/result')
  expect(paid()).toBe(50)
})

it('shows no confirmation after a refused picture request, and leads to the works after a request without a response', async () => {
  const before = ai.pictures.length
  await openApp('/addon/ai_image/pages/picture/index?isShow=0&model_id=10&key=zv_txxg')
  await type('雨后的江南小镇', '橘猫看雨')
  refuseOnce(endpoints.imageJobs, '点数不足')
  await tap('点击生成')
  await see('点数不足')
  loseResponseOnce(endpoints.imageJobs)
  await tap('点击生成')
  await tap('去查看')
  await waitForPage('/addon/zv_sora/pages/works/index')
  expect(ai.pictures).toHaveLength(before + 1)
})

it('finds a new address that got no response, and passes it to the checkout', async () => {
  const before = addresses.list.length
  setSessionItem('orderCreateData', { sku_data: [{ sku_id: 1030, num: 1 }] })
  setSessionItem('selectAddressCallback', {
    back: '/addon/shop/pages/order/payment',
    delivery: 'express',
  })
  await openApp('/app/pages/member/address_edit?source=shop_order_payment')
  await type('请输入收货人姓名', '王小明')
  await type('请输入手机号码', '13700137000')
  await tap(document.querySelector('[placeholder=请选择地区]')!)
  for (const area of ['浙江省', '杭州市', '上城区']) await tap(area)
  await type('请填写详细地址', '解放路 8 号')
  loseResponseOnce('member/address')
  await tap('保存')
  await waitForPage('/addon/shop/pages/order/payment')
  await see('王小明')
  expect(addresses.list).toHaveLength(before + 1)
})

it('finds a new payout account that got no response', async () => {
  const before = withdrawals.payoutAccounts.length
  await openApp('/app/pages/member/account_edit?type=bank')
  await type('姓名', '王小明')
  await type('银行名称', '招商银行')
  await type('卡号', '6225880011112222')
  loseResponseOnce(endpoints.payoutAccounts)
  await tap('保存')
  await see('保存成功')
  expect(withdrawals.payoutAccounts).toHaveLength(before + 1)
})

/** Opens a checkout, and waits until its order can be submitted. */
const checkout = (page: string, goods: object) => async () => {
  setSessionItem('orderCreateData', { sku_data: [{ ...goods, num: 1 }] })
  await openApp(page)
  await vi.waitUntil(async () => !(await see('提交订单')).closest('button')!.disabled)
}
it.each([
  {
    what: 'form',
    path: 'diy/form/record',
    button: '提交报名',
    made: () => formRecords.list,
    async fill() {
      await openApp('/app/pages/index/diy_form?id=102')
      await type('请输入姓名', '张三')
      await type('请输入手机号码', '13800138000')
      await tap('上午场')
    },
  },
  {
    what: 'comment',
    path: 'sow_community/comment',
    button: '发送',
    made: () => comments.list,
    async fill() {
      const post = community.posts.find(
        one => one.content_type === 1 && !one.status && !one.is_closed,
      )!
      await openApp(`/addon/sow_community/pages/image/detail?content_id=${post.content_id}`)
      await see('评论(')
      await tap(document.querySelector('footer button')!)
      await type('请输入关键字', '已经下单了')
    },
  },
  {
    what: 'order at a till',
    path: 'pre_order',
    button: '付款',
    async fill() {
      for (const key of ['saas_token', 'access_token', 'login_name', 'source'])
        setLocalItem(key, '1')
      await openApp('/addon/merchant/pages/fukuan/fukuan?Id=30101')
      await see('付款给商家')
      await tap('8')
    },
  },
  {
    what: 'bank card',
    path: 'memberBindBank',
    button: '确认绑定',
    made: () => payments.cards,
    async fill() {
      await openApp('/addon/merchant/pages/yinhangka/yinhangka_index/yinhangka_index')
      await tap('万事达')
      await type('请输入卡号', '6225880012345678')
    },
  },
  {
    what: 'shop order',
    path: 'order_create/create',
    fill: checkout('/addon/shop/pages/order/payment', { sku_id: 1030 }),
  },
  {
    what: 'exchange of points',
    path: 'exchange_order/create',
    fill: checkout('/addon/shop/pages/point/payment', { id: 3 }),
  },
  {
    what: 'supply order',
    path: 'order/detail',
    fill: checkout('/addon/saas_supply_chain/pages/payment/payment', { sku_id: 1030 }),
  },
])(
  'asks before sending a second $what if the first one got no response, also after an app restart',
  async row => {
    const { fill, path, button = '提交订单', made = (): unknown[] => orders.list } = row
    const before = made().length
    await fill()
    loseResponseOnce(path)
    await tap(button)
    await tap('知道了')
    await fill()
    await tap(button)
    await see('仍要提交')
    expect(made()).toHaveLength(before + 1)
  },
)

it('asks before an unconfirmed order is sent again, even if another page has created an order since', async () => {
  const openShop = checkout('/addon/shop/pages/order/payment', { sku_id: 1030 })
  await openShop()
  loseResponseOnce('order_create/create')
  await tap('提交订单')
  await tap('知道了')
  await checkout('/addon/saas_supply_chain/pages/payment/payment', { sku_id: 1030 })()
  await tap('提交订单')
  await see('确认支付')
  await openShop()
  await tap('提交订单')
  await see('仍要提交')
})

it('reports a missing connection, but keeps an earlier order unconfirmed, also after a refusal', async () => {
  const server = fetch
  async function goOffline() {
    vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')))
    dispatchEvent(new Event('offline'))
    await see('当前无网络连接')
    await waitUntilGone('当前无网络连接')
  }
  await checkout('/addon/shop/pages/order/payment', { sku_id: 1030 })()
  await goOffline()
  await tap('提交订单')
  await see('当前无网络连接')

  vi.stubGlobal('fetch', server)
  dispatchEvent(new Event('online'))
  loseResponseOnce('order_create/create')
  await tap('提交订单')
  await tap('知道了')
  await goOffline()
  await tap('提交订单')
  await tap('仍要提交')
  await see('当前无网络连接')

  vi.stubGlobal('fetch', server)
  dispatchEvent(new Event('online'))
  await tap('提交订单')
  refuseOnce('order_create/create', '优惠券不可用')
  await tap('仍要提交')
  await see('优惠券不可用')
  await tap('提交订单')
  await see('仍要提交')
})

it('treats an order without a response as unconfirmed, even if the phone wrongly reports that it is offline', async () => {
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  await checkout('/addon/shop/pages/order/payment', { sku_id: 1030 })()
  loseResponseOnce('order_create/create')
  await tap('提交订单')
  await see('可能已经提交成功')
})
