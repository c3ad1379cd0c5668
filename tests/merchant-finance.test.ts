import { expect, it, vi } from 'vitest'
import { agency } from '../sandbox/agency'
import { finance } from '../sandbox/merchant-finance'
import { accounts, signIn } from '../sandbox/state/members'
import { settlementCardOf, demoSellers, sellers } from '../sandbox/state/sellers'
import {
  currentPage,
  goBack,
  loseResponseOnce,
  waitForPage,
  openApp,
  refuseOnce,
  scrollToEnd,
  see,
  waitUntilGone,
  tap,
  type,
  returnToApp,
  sleep,
  delayRequest,
} from './app'

const hub = '/addon/merchant/pages/shangjiaguanli/shangjiaguanli'
const application = '/addon/merchant/pages/shenqingtikuan/shenqingtikuan'
const businesses = '/addon/agency/pages/myAgency/index'
const intake = '/addon/merchantEnter/pages/enter/enter'
const [demo] = accounts.members

const back = () => tap([...document.querySelectorAll('[aria-label=返回]')].at(-1)!)
const query = () => Object.fromEntries(new URLSearchParams(location.search))
function openAs(member_id: number, path: string) {
  localStorage.setItem(
    'app:wapToken',
    JSON.stringify(signIn(accounts.members.find(one => one.member_id === member_id)!)),
  )
  return openApp(path, { signedIn: false })
}
async function tapAll(...texts: string[]) {
  for (const text of texts) {
    await tap(text)
    await sleep(30)
  }
}
async function confirmWithdrawal() {
  await tap('确认提款')
  await see('即将提款：')
  await tap('确认提款')
}

it('withdraws the money of selected orders, which then move from the list to the record', async () => {
  Object.assign(finance.orders[1], { nickname: '甲', merchant_money: 0.1 })
  Object.assign(finance.orders[5], { nickname: '乙', merchant_money: '0.20' })
  await openApp(hub)
  await tapAll('财务订单', '微信支付', '申请提款')
  await waitForPage(`${application}?typeValue=2`)
  await tapAll('甲', '乙')
  await see('合计：¥0.30')
  await confirmWithdrawal()
  await waitForPage('/addon/merchant/pages/tikuanjilu/tikuanjilu')
  expect(finance.withdrawals[0]).toMatchObject({ money: '0.30', order_ids: [7601, 7605] })
  await tap('0.30')
  await see('￥0.30')
  await see('乙')

  await back()
  await waitForPage('/addon/merchant/pages/tikuanjilu/tikuanjilu')
  refuseOnce('getDrawInfoList', '系统繁忙')
  await back()
  await see('合计：¥0.00')
  await waitUntilGone('甲')
}, 40000)

it('totals only selected orders that are still listed, and removes withdrawn orders even if the request got no response', async () => {
  await openApp(`${application}?typeValue=balancepay`)
  await scrollToEnd()
  await see('没有更多数据了...')
  await tapAll('全选', '提款记录')
  await see('已到账')
  finance.orders = finance.orders.slice(0, 3)
  await back()
  await see('合计：¥112.20')

  loseResponseOnce('addDrawing')
  await confirmWithdrawal()
  await tapAll('知道了')
  await waitUntilGone('即将提款：')
  await see('暂无数据')
  expect(finance.withdrawals.filter(({ id }) => id > 5)).toMatchObject([
    { order_ids: [7600, 7602] },
  ])
})

it('asks for the invoice of a bank card withdrawal, and discards it when the popup closes', async () => {
  vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementation(function (
    this: HTMLInputElement,
  ) {
    Object.defineProperty(this, 'files', {
      value: [new File(['picture'], '发票.png', { type: 'image/png' })],
    })
    this.onchange?.(new Event('change'))
  })
  async function addInvoice() {
    await tap('添加照片')
    await vi.waitFor(() => expect(document.querySelector('img[alt=发票]')).not.toBeNull())
  }
  await openApp(`${application}?typeValue=3`)
  await tapAll('林夏', '确认提款')
  await addInvoice()
  await tap(document.querySelector('.van-popup__close-icon')!)
  await waitUntilGone('即将提款：')
  await confirmWithdrawal()
  await see('请上传发票')
  await addInvoice()
  await tap('确认提款')
  await see('提款成功')
})

it.each([
  [5, []],
  [4, ['审核时间', '提款驳回原因']],
  [3, ['审核时间']],
  [2, ['原因：']],
  [1, ['到款时间']],
])('shows the lines of withdrawal %i that match its status', async (id, lines) => {
  for (const order of finance.orders) order.error_msg = '打款失败'
  await openApp(`/addon/merchant/pages/tikuanxiangqing/tikuanxiangqing?id=${id}`)
  await see('该提款流水记录')
  expect(
    ['审核时间', '提款驳回原因', '原因：', '到款时间'].filter(line =>
      document.body.textContent!.includes(line),
    ),
  ).toEqual(lines)
})

it.each([
  ['', '800002', '岚栖小馆'],
  ['?inviteCode=a%2Fb', 'a/b', '商家不存在'],
])(
  "opens the merchant's own payment code from the hub%s, never the one in the storage",
  async (given, inviteCode, text) => {
    localStorage.setItem('app:inviteCode', '"800004"')
    await openApp(hub + given)
    await tap('收款二维码')
    await see('商家收款码')
    await see(text)
    expect(query()).toEqual({ inviteCode })
  },
)

it.each([
  { member: 1001, form: 'merchant_enter', change: '修改' },
  { member: demoSellers.signed, form: 'new_merchant_enter', change: '' },
])(
  "offers to edit a store's details only if there is a record to edit: %o",
  async ({ member, form, change }) => {
    await openAs(member, hub)
    await see('岚栖小馆')
    await tap(`门店详情${change}`)
    await waitForPage(`/addon/merchant/pages/merchant/${form}/${form}?title=详情&istitle=true`)
    if (!change) return
    await type('数字店铺显示名称', '岚栖新馆')
    await tapAll('已阅读同意', '提交')
    await waitForPage(hub)
    await see('岚栖新馆')
  },
)

it.each([
  [
    hub,
    '门店详情',
    'merchant/detail',
    '/addon/merchant/pages/merchant/merchant_enter/merchant_enter',
  ],
  [
    '/addon/saas_supply_chain/pages/shop/shop_manage/shop_manage',
    '开通岚栖分发',
    'magic_push/apply_info',
    '/addon/little_demon_pusher/pages/account/index',
  ],
])(
  'waits on %s for the data that decides which page "%s" opens',
  async (home, name, record, page) => {
    const answer = delayRequest(record)
    await openApp(home)
    await tap(name)
    await sleep(100)
    answer()
    await waitForPage(page)
  },
)

it('binds a settlement card for the business that requested it, once, and unbinds it', async () => {
  await openApp('/addon/merchantEnter/pages/settlementCard/settlementCard?business_type=supply')
  await tapAll('绑定结算卡', '提交')
  await see('请填写完整信息')
  await type('对公写公司名称', '岚小栖')
  await tap('提交')
  await vi.waitFor(() => expect(document.activeElement!.getAttribute('placeholder')).toBe('卡号'))
  await type('卡号', ' 6225880012345678 ')
  await tap(document.querySelector('[role=radio]')!)
  await tapAll(
    '银行所在省市区',
    '广东省',
    '深圳市',
    '南山区',
    '银行类型',
    '中国银行',
    '开户行名称',
    '中国银行杭州市人民路支行',
  )
  // A bank branch belongs to a city, so a new city clears it.
  await tapAll('银行所在省市区', '广东省', '广东省', '东莞市')
  await waitUntilGone('中国银行杭州市人民路支行')
  await tapAll('开户行名称', '中国银行杭州市人民路支行')
  await goBack()
  await tap('继续填写')
  refuseOnce('bindBankCard', '户名与卡号不符')
  await tap('提交')
  await see('户名与卡号不符')
  await vi.waitFor(async () => expect((await see('提交')).closest('button')!.disabled).toBe(false))
  await tap('提交')
  await see('绑定成功')
  const bound = settlementCardOf(demo, 'supply')
  expect(bound).toMatchObject({
    is_public: 2,
    bank_account: '6225880012345678',
    area_id: 0,
    bank_type_code: '104',
  })
  await tap('提交')
  await see('**** 5678')
  expect(settlementCardOf(demo, 'supply')).toBe(bound)

  refuseOnce('unBindCard', '有提款尚未到账')
  await tapAll('解绑', '确定')
  await see('有提款尚未到账')
  await tap(document.querySelector('.van-popup [type=submit]')!)
  await see('没有结算卡')
  expect(sellers.cards.filter(card => card.member_id === demo.member_id)).toMatchObject([
    { business_type: 'locallife' },
  ])
})

it.each([
  [1250, '分销商', '/addon/shop/pages/recommend/recommend'],
  [
    1250,
    '区域代理',
    `${intake}?resultUrl=/addon/agency/pages/agencyTier/index&business_types=agent`,
  ],
  [
    1252,
    '供应商',
    `${intake}?resultUrl=/addon/saas_supply_chain/pages/newEnter/newEnter&title=供应商&business_types=supply`,
  ],
  [1252, '区域代理', businesses],
])('leads member %i, who applies as "%s", to %s', async (member, kind, page) => {
  await openAs(member, businesses)
  await tapAll('申请入驻', kind, '确认')
  if (page === businesses) await see('请勿重复申请')
  await vi.waitFor(() => expect(currentPage()).toBe(page))
})

it('sells an agency with a signed agreement, and revokes it while it is under review', async () => {
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue(
    new Proxy({}, { get: () => () => {} }) as never,
  )
  vi.spyOn(HTMLCanvasElement.prototype, 'toBlob').mockImplementation(take =>
    take(new Blob(['ink'], { type: 'image/png' })),
  )
  function touchPad() {
    const touch = { bubbles: true, isPrimary: true, pointerId: 1, clientX: 20, clientY: 20 }
    document
      .querySelector('#signature')!
      .dispatchEvent(new PointerEvent('pointerdown', { ...touch, buttons: 1 }))
    document.querySelector('#signature')!.dispatchEvent(new PointerEvent('pointerup', touch))
  }
  await openApp(businesses)
  await tapAll('申请入驻', '区域代理', '确认', '区县代理')
  expect((await see('江苏省')).closest('button')!.disabled).toBe(true)
  await tapAll('浙江省', '确定', '杭州市', '确定', '滨江区', '确定', '同意，并签字')
  const agreement = location.pathname.replace('/wap', '') + location.search
  touchPad()
  await tapAll('重写', '确定并支付')
  await see('请先签名')
  touchPad()
  // The signature must survive a switch to another app.
  returnToApp()
  await tapAll('确定并支付', '提交订单')
  await see('余额支付')
  // Opening the agreement again leads to the existing order.
  await openApp(agreement)
  await tap('同意，并签字')
  touchPad()
  await tap('确定并支付')
  await waitForPage('/addon/saas_supply_chain/pages/payment/detail')
  await tapAll('去支付', '余额支付', '确认支付')
  await type('请输入支付密码', '123456')
  await tap('确认')
  await waitForPage('/addon/saas_supply_chain/pages/payment/result')
  expect(agency.applications[demo.member_id]).toMatchObject({
    region: 330108,
    sign: expect.stringContaining('upload/'),
  })

  await openApp(businesses)
  await tapAll('滨江区 · 区县代理', '撤销')
  await tap(document.querySelector('.van-popup [type=submit]')!)
  await see('已撤销')
  await back()
  await waitForPage(businesses)
  await see('已撤销')
})

it('passes on no city for a province-level agency, whatever was selected before', async () => {
  await openApp('/addon/agency/pages/agencyTier/index')
  await tapAll('市代理', '浙江省', '确定', '杭州市', '确定')
  await see('同意，并签字')
  await back()
  await tapAll('省代理', '确定')
  await see('同意，并签字')
  expect(JSON.parse(query().formData)).toMatchObject({
    goods_id: 901,
    province_name: '浙江省',
    city_id: 0,
    city_name: '',
    district_id: 0,
  })
})

it('lets a rejected business apply again', async () => {
  await openAs(1253, businesses)
  await tap('未通过')
  await see('驳回原因')
  await waitUntilGone('代理佣金')
  await tap('重新申请')
  await waitForPage(intake)
  expect(query()).toMatchObject({ title: '修改', business_types: 'agent' })
  expect(decodeURIComponent(query().resultUrl)).toBe(
    '/addon/agency/pages/agencyTier/index?title=修改',
  )
})

it('plays the first three tutorials, and marks a QR code that is not configured as unavailable', async () => {
  await openApp('/addon/merchant/pages/yswechatRealname/yswechatRealname')
  await see('暂未开放')
  await tap('小微商户认证教程')
  await waitUntilGone('认证常见问题')
  await vi.waitFor(() => expect(document.querySelector('video')?.src).toContain('.mp4'))
})
