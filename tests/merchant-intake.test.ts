import { expect, it, vi } from 'vitest'
import { intakes } from '../sandbox/state/intakes'
import { accounts, signIn } from '../sandbox/state/members'
import { company, sellers } from '../sandbox/state/sellers'
import { toIsoDate } from '@/components/seller/intake'
import {
  goBack,
  loseResponseOnce,
  waitForPage,
  openApp,
  refuseOnce,
  see,
  waitUntilGone,
  tap,
  type,
  sleep,
  delayRequest,
} from './app'

vi.mock('@/platform/media', async original => ({
  ...(await original<object>()),
  pickFiles: async () => [
    { file: new File(['picture'], 'picture.png', { type: 'image/png' }), url: 'blob:picture' },
  ],
}))

const intake = '/addon/merchantEnter/pages/enter/enter'
const intakeReview = '/addon/merchantEnter/pages/examine/examine'
const longForm = '/addon/merchant/pages/merchant/merchant_enter/merchant_enter'
const shortForm = '/addon/merchant/pages/merchant/new_merchant_enter/new_merchant_enter'
const review = '/addon/merchant/pages/merchant/merchant_examine/merchant_examine'

const tokenOf = (member_id: number) =>
  signIn(accounts.members.find(one => one.member_id === member_id)!)
function openAs(member_id: number, path: string) {
  localStorage.setItem('app:wapToken', JSON.stringify(tokenOf(member_id)))
  return openApp(path, { signedIn: false })
}
async function tapAll(...texts: string[]) {
  for (const text of texts) {
    await tap(text)
    await sleep(30)
  }
}
async function typeAll(texts: Record<string, string>) {
  for (const [placeholder, text] of Object.entries(texts)) await type(placeholder, text)
}
const sectionOf = async (label: string) => (await see(label)).closest('section')!
async function addPictures(...labels: string[]) {
  for (const label of labels)
    for (const tile of (await sectionOf(label)).querySelectorAll('.border-dashed')) await tap(tile)
}
const input = (placeholder: string) =>
  document.querySelector<HTMLInputElement>(`[placeholder="${placeholder}"]`)!

it.each([
  [20240131, '2024-01-31'],
  ['2019年6月8日', '2019-06-08'],
  ['2024-01-31T23:00:00Z', '2024-01-31'],
  ['长期', '长期'],
])('parses the date %s by its digits', (given, date) => expect(toIsoDate(given)).toBe(date))

it('fills in an application across its tabs, applies the recognised certificate data, and opens the review', async () => {
  await openAs(1200, `${intake}?business_types=agent&resultUrl=${intakeReview}`)
  await addPictures('营业执照照片')
  await see('2019-06-18')
  await tapAll('营业执照注册省市区', '广东省', '东莞市', '法人证件')
  await addPictures('证件照片')
  await typeAll({ 法人证件职业: '店主', 联系人姓名: '小栖' })
  await tapAll('账户信息', '开户行名称')
  await see('请选择银行卡类型')
  await addPictures('开户许可证')
  await typeAll({ 基本存款账户: 'J001', 卡号: '62220000', 银行绑定手机号: '13800138200' })
  await tapAll(
    '银行所在省市区',
    '浙江省',
    '杭州市',
    '西湖区',
    '银行类型',
    '招商银行',
    '开户行名称',
    '招商银行杭州市人民路支行',
  )
  await tapAll(
    '商户信息',
    '公司类型',
    '个体工商户',
    '行业名称',
    '确认',
    '经营省市区',
    '浙江省',
    '杭州市',
    '西湖区',
  )
  await typeAll({
    商家简称: '小馆',
    经营详细地址: '文三路',
    '手机号（': '13800138200',
    邮箱: 'a@example.com',
  })
  await addPictures('店铺门头照', '店铺内景')
  await tap('提交')
  await see('请填写完整信息')
  expect(intakes.saved[1200]).toBeUndefined()

  // The submission waits for the last upload.
  await addPictures('店铺收银台')
  await tap('提交')
  await waitForPage(intakeReview)
  await see('请进入在线客服')
  const { record } = intakes.saved[1200]!
  expect(record).toMatchObject({
    business_types: 'agent',
    business_code: company.CreditCode,
    business_register_area_id: 0,
    legal_expired: '2020-05-18',
    merchant_type: '01',
    mcc_code: '5811',
    bank_open_no: '308330100002',
    cashier_pic: expect.stringContaining('upload/'),
  })
  expect(record).not.toHaveProperty('province_name')
  // A submitted form can be left without a confirmation.
  await tap('取消')
  await goBack()
  await waitForPage(intake)
  await goBack()
  await waitForPage('/addon/shop/pages/goods/cart')
}, 40000)

it('asks before a form with changes is left, whichever way the member goes back', async () => {
  // The field turns this stored number into text, which must not count as a change.
  Object.assign(intakes.saved[1202]!.record, { phone: 13800138202 })
  await openAs(1202, intakeReview)
  for (const back of [
    goBack,
    async () => (await import('@/platform/pages')).pressBackKey(),
    async () => history.back(),
  ]) {
    await tap('修改资料')
    await see('是否有营业执照')
    await back()
    await waitForPage(intakeReview)
    await tap('修改资料')
    await tapAll('商户信息')
    await type('经营详细地址', '新址')
    await back()
    await tap('继续填写')
    expect(input('经营详细地址').value).toBe('新址')
    await back()
    await tap('离开')
    await waitForPage(intakeReview)
  }
})

it('sends a rejected application again with its data unchanged, keeps its locked tabs, and reports no response as unconfirmed', async () => {
  const kept = { bank_card: '62220000', legal_failure: '长期' }
  // Nobody can fill in missing fields of a locked tab, so they must not block the submission.
  Object.assign(intakes.saved[1202]!.record, kept, {
    is_business: '0',
    bank_status: '2',
    business_code: '',
    legal_work: '',
  })
  await openAs(1202, intakeReview)
  await see('门头照不清晰')
  await tap('修改资料')
  await tapAll('账户信息', '银行类型')
  await see('结算卡照片')
  await waitUntilGone('招商银行')
  expect(input('卡号').disabled).toBe(true)
  await tapAll('商户信息')
  await type('经营详细地址', '新址')
  loseResponseOnce('saveMerchant')
  await tap('提交')
  await see('结果尚未确认')
  expect(intakes.saved[1202]!.record).toMatchObject({
    ...kept,
    is_business: 0,
    address: '新址',
    business_expire: '2019-06-18',
  })
  await tap('知道了')
  await goBack()
  await see('提交结果尚未确认，离开后填写的内容将丢失')
})

it('applies again for the business in the link, opens the tab with a missing field, and accepts an ID card without an expiry date', async () => {
  Object.assign(intakes.saved[1202]!.record, {
    business_types: 'agent',
    legal_work: '',
    legal_status: '1',
  })
  await openAs(1202, `${intake}?title=修改&business_types=supply`)
  await tapAll('商户信息', '提交')
  await see('请填写完整信息')
  expect(document.activeElement).toBe(input('法人证件职业'))
  await type('法人证件职业', '店主')
  const server = fetch
  const result = { 签发日期: '2020-05-18', 有效期至: '长期' }
  vi.stubGlobal('fetch', (url: string, init?: RequestInit) =>
    url.includes('idScan')
      ? Promise.resolve(Response.json({ code: 0, data: { result } }))
      : server(url, init),
  )
  await tap((await sectionOf('证件照片')).querySelectorAll('[aria-label=删除]')[1])
  await addPictures('证件照片')
  await waitUntilGone('法人证件结束日期')
  await tapAll('商户信息', '提交')
  await vi.waitFor(() =>
    expect(intakes.saved[1202]!.record).toMatchObject({ business_types: 'supply', legal_type: 1 }),
  )
})

it('offers the customer service once per visit', async () => {
  await openAs(1201, intakeReview)
  await tap('进入客服')
  await waitForPage('/addon/shop/pages/clink/chat')
  await goBack()
  await waitForPage(intakeReview)
  await sleep(300)
  await waitUntilGone('进入客服')
})

it('submits the business activation once, however often the button is tapped', async () => {
  await openAs(1203, intakeReview)
  await see('签约的手机号为 13800138203')
  const button = (await see('业务开通')).closest('button')!
  const sent = vi.spyOn(globalThis, 'fetch')
  await Promise.all([tap(button), tap(button)])
  await see('业务信息已提交,等待审核')
  expect(sent.mock.calls.filter(([url]) => String(url).includes('businessOpen'))).toHaveLength(1)
})

it.each([
  [`${intake}?title=修改`, 'getMerchantInfo', '是否有营业执照'],
  [`${longForm}?title=详情`, 'merchant/detail', '商户类型'],
  [`${shortForm}?title=入驻`, 'getChannelInfo', '商家简称'],
])('shows that %s failed to load', async (page, call, content) => {
  refuseOnce(call, '系统繁忙')
  await openApp(page)
  await see('重试')
  await waitUntilGone(content)
})

it('opens the form for a new merchant, even if the server refuses to return their record', async () => {
  refuseOnce('merchant/detail', '商家不存在')
  await openAs(1200, longForm)
  await see('商户类型')
  await waitUntilGone('商家不存在')
  // A store that has only started its onboarding is not under review yet.
  await openAs(1101, review)
  await see('暂无入驻申请')
})

it("validates the short application from top to bottom, and sends it for the member of the link's token", async () => {
  await openApp(`${shortForm}?token=${tokenOf(1200)}`)
  await tap('确定')
  await tap('提交')
  await see('请同意商家入驻协议')
  await typeAll({ 请输入商家简称: '小馆', 最低95折: '九折' })
  await goBack()
  await tap('继续填写')
  await tapAll('行业类型', '美食', '已阅读同意', '提交')
  await see('请输入完整信息')
  await vi.waitFor(() => expect(document.activeElement).toBe(input('请填写门店描述')))
  await type('请填写门店描述', '好吃')
  await tap('提交')
  await vi.waitFor(() => expect(document.activeElement!.textContent).toContain('营业开始时间'))
  await addPictures('店铺主图')
  await tapAll('营业开始时间', '确认', '营业结束时间', '确认')
  for (const [discount, message] of Object.entries({
    96: '最低95折',
    49.9: '最高50%',
    九折: '请输入完整信息',
  })) {
    await type('最低95折', discount)
    await tap('提交')
    await see(message)
    await vi.waitFor(() => expect(document.activeElement).toBe(input('最低95折 最高5折')))
  }
  await type('最低95折', '95.5')
  await tap('提交')
  await waitForPage('/addon/agency/pages/myAgency/index')
  expect(sellers.stores[1200]).toMatchObject({
    name: '小馆',
    category_name: '美食',
    discount: '95.5',
    is_self: 1,
  })
  await goBack()
  await waitForPage(shortForm)
  await goBack()
  await waitForPage('/addon/shop/pages/goods/cart')
})

it("shows a store's details as read-only, as this page cannot save them", async () => {
  await openApp(`${shortForm}?title=详情`)
  await see('商家简称')
  expect(document.querySelector(':is(input, textarea):not([disabled], [readonly])')).toBeNull()
})

it("corrects a rejected merchant's record, and returns to its review", async () => {
  const getCurrentPosition = (tell: (found: object) => void) =>
    tell({ coords: { longitude: 121.475, latitude: 31.232 } })
  Object.defineProperty(navigator, 'geolocation', {
    value: { getCurrentPosition },
    configurable: true,
  })
  // Another form stores the discount in a different format, which must stay as it is.
  Object.assign(intakes.details[1202]!, { discount: 5 })
  await openAs(1202, review)
  await tap('修改资料')
  await see('企业商户 餐馆')
  await waitUntilGone('营业执照结束日期')
  await tapAll('已阅读同意', '商户类型', '小微商户')
  await see('零售')
  await tap([...document.querySelectorAll('[aria-label=关闭]')].at(-1)!)
  await waitUntilGone('营业执照全称')
  await tap('提交')
  await see('请选择商户类型')
  await tapAll('小微商户', '小微商户', '零售', '花店', '详细地址')
  await tapAll('南京东路', '开户行地区', '浙江省', '宁波市', '提交')
  await vi.waitFor(() => expect(document.activeElement!.textContent).toMatch(/^开户行请选择开户行/))
  await tap(document.activeElement!)
  await tapAll('中国工商银行宁波市人民路支行')
  // Leaving during the submission opens a dialog, which closes by itself once the record is saved.
  const arrive = delayRequest('addEdit')
  await tap('提交')
  await goBack()
  await see('提交结果尚未确认')
  arrive()
  await waitForPage(review)
  await waitUntilGone('提交结果尚未确认')
  await see('请耐心等待')
  expect(intakes.details[1202]).toMatchObject({
    merchantType: '03',
    mccCode: '5992',
    address: '南京东路',
    is_public: '2',
    area_id: 330106,
    openAccID: 330200,
    card_city_id: '102330200002',
    lawyerIdExpired: '20200518',
    businessFailure: '29991231',
    lawyerSex: '02',
  })
})

it('lets a registered merchant change only the name, discount, description and photos', async () => {
  intakes.details[1203]!.scenePic = ''
  // After an application, the link to the form opens the review instead of an empty form.
  await openAs(1203, longForm)
  await waitForPage(review)
  await openAs(1203, `${longForm}?title=详情&istitle=0`)
  await tap((await sectionOf('门头照图')).querySelector('[aria-label=删除]')!)
  await see('不允许修改')
  const open = [
    ...document.querySelectorAll<HTMLInputElement>(
      ':is(input, textarea):not([disabled], [readonly])',
    ),
  ]
  expect(open.map(({ placeholder }) => placeholder)).toEqual([
    '请输入数字店铺显示名称',
    '请填写门店描述',
    '最低95折 最高5折',
  ])
  await tap((await sectionOf('最多8张')).querySelector('[aria-label=删除]')!)
  await type('最低95折', '9')
  await tapAll('已阅读同意', '提交')
  await see('最高50%')
  await type('最低95折', '90')
  await tap('提交')
  await waitForPage(review)
  expect(String(intakes.details[1203]!.images).split(',')).toHaveLength(2)
})

it('keeps the dialog open if the signing SMS is refused', async () => {
  await openAs(1205, review)
  await tap('重新发送在线签约短信')
  refuseOnce('contractSign', '通道繁忙')
  await tap('确定')
  await see('签约短信发送失败')
  await tap('确定')
  await see('签约短信已发送,待签约')
})
