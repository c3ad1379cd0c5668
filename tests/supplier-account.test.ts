import { expect, it, vi } from 'vitest'
import { memberById, signIn } from '../sandbox/state/members'
import { idCard, realNameOf, realNames } from '../sandbox/state/realNames'
import { company } from '../sandbox/state/sellers'
import { newSupplier, supplierOf } from '../sandbox/state/suppliers'
import {
  delayRequest,
  getLocalItem,
  loseResponseOnce,
  navigateTo,
  openApp,
  recordRequests,
  refuseOnce,
  see,
  setLocalItem,
  sleep,
  tap,
  tapByLabel,
  tapInOrder,
  type,
  waitForPage,
  waitUntilGone,
} from './app'

// Every picture that the member picks is this one.
vi.mock('@/platform/media', async original => ({
  ...(await original<object>()),
  pickFiles: async () => [
    { file: new File(['x'], 'photo.png', { type: 'image/png' }), url: 'blob:photo' },
  ],
}))

const area = '/addon/saas_supply_chain/pages'
const demoSupplier = { member_id: 1001, mobile: '13800138000' }
const signInNewSupplier = () => signIn(memberById(newSupplier.member_id)!)

/** Opens a page above the menu, so that there is a page to go back to. */
async function openAboveMenu(path: string, { asNewSupplier = false } = {}) {
  if (asNewSupplier) setLocalItem('wapToken', signInNewSupplier())
  await openApp(`${area}/message/message`, { signedIn: !asNewSupplier })
  await see('供应链入驻协议')
  await navigateTo(`${area}/${path}`)
}
const openAsNewSupplier = (path: string) => openAboveMenu(path, { asNewSupplier: true })

const field = (placeholder: string) =>
  document.querySelector<HTMLInputElement>(`[placeholder*="${placeholder}"]`)
const expectFieldValue = (placeholder: string, value: string) =>
  vi.waitFor(() => expect(field(placeholder)?.value).toBe(value))
/** Waits until the focus is on the form row with this label. */
const expectFocusedRow = (label: string) =>
  vi.waitFor(() => expect(document.activeElement!.textContent).toContain(label))
async function selectBankBranch() {
  await tapInOrder('开户地区', '浙江省', '宁波市')
  await see('请输入银行卡')
  await type('例如', '建设')
  await tap('查询')
  await waitUntilGone('请输入银行卡')
  await tapInOrder('开户行名称', '中国建设银行宁波市人民路支行')
}

const individualIdentity = 'realname/realname?certificate_type=individual'
const identitiesOfNewSupplier = () =>
  realNames.list.filter(({ member_id }) => member_id === newSupplier.member_id)
async function fillIdentity() {
  await tapInOrder('上传身份证正面照', '上传身份证背面照')
  await expectFieldValue('请输入身份证号码', idCard.num)
  await type('请输入职业', '厨师')
}

it("verifies the identity of the member whose token is in the link, with the data of the member's ID card", async () => {
  await openAboveMenu(`${individualIdentity}&token=${signInNewSupplier()}`)
  await see('是否以该会员的身份打开')
  await tap('确定')
  await fillIdentity()
  await tap('立即实名')
  await see('请填写完整信息')
  await expectFocusedRow('所在区域')
  await tapInOrder('所在区域', '浙江省', '杭州市', '西湖区')
  await tap('立即实名')
  await waitForPage(`${area}/message/message`)
  expect(identitiesOfNewSupplier()).toMatchObject([
    { id_card: idCard.num, sex: '2', failure_time: idCard.end_date, area_id: 330106 },
  ])
})

it('verifies an identity only once, even if the response is lost', async () => {
  await openAsNewSupplier(individualIdentity)
  await fillIdentity()
  await tapInOrder('所在区域', '浙江省', '杭州市', '西湖区')
  loseResponseOnce('realNameSave')
  await tap('立即实名')
  await waitForPage(`${area}/message/message`)
  expect(identitiesOfNewSupplier()).toHaveLength(1)
})

it('keeps a removed picture of an ID card until another one replaces it', async () => {
  await openAsNewSupplier(individualIdentity)
  await fillIdentity()
  await tapInOrder('所在区域', '浙江省', '杭州市', '西湖区')
  await tapByLabel('删除')
  await tap('立即实名')
  await waitForPage(`${area}/message/message`)
  const storedPicture = expect.stringContaining('upload/')
  expect(identitiesOfNewSupplier()).toMatchObject([
    { front_image: storedPicture, back_image: storedPicture },
  ])
})

it('shows the form of a stored identity only after it has loaded', async () => {
  refuseOnce('getRealNameInfo', '系统繁忙')
  await openAboveMenu(individualIdentity)
  await see('系统繁忙')
  await waitUntilGone('立即实名')
  await tap('重试')
  await see('浙江省杭州市西湖区')
})

it('updates a stored identity, and then opens the page in the link', async () => {
  const nextPage = `${area}/forewarning/forewarning?tipPersent=40`
  await openAboveMenu(`${individualIdentity}&ifreturn=1&url=${encodeURIComponent(nextPage)}`)
  await see('浙江省杭州市西湖区')
  await type('请输入职业', '厨师')
  const cityWithoutDistricts = '东莞市'
  await tapInOrder('所在区域', '广东省', cityWithoutDistricts)
  await see('广东省东莞市')
  await tap('立即实名')
  await waitForPage(nextPage)
  expect(realNameOf(demoSupplier, 'individual')).toMatchObject({
    id: 1,
    real_name: idCard.name,
    occupation: '厨师',
    city_id: 441900,
    area_id: 0,
  })
})

const confirmWallet = () => tapInOrder('开通企业钱包', '确定')
/** Gives the new supplier an approved qualification, which a wallet requires. */
function approveNewSupplier() {
  const supplier = supplierOf(newSupplier)
  supplier.business = supplierOf(demoSupplier).business
  supplier.account.status = 2
  return supplier
}
/** Fills in the company on the first page of the qualification, and opens the second page. */
async function fillCompany() {
  await openAsNewSupplier('aptitude/aptitude?type=0')
  await tap('上传营业执照')
  await expectFieldValue('请输入营业执照名称', '杭州岚栖食品有限公司')
  await type('请输入对公账户卡号', '6222000000000000')
  await selectBankBranch()
  await tapInOrder('结束时间', '确认', '请上传对公开户照片')
  await tap('下一步')
  await see('主体信息匹配')
  await tap('确认')
  await see('证件照片')
}

it('requires a qualification before a wallet', async () => {
  // The server refuses to return a missing qualification, which must not hide the form.
  refuseOnce('merchantInfo', '暂无资质', 1)
  await openAsNewSupplier('pursesign/pursesign')
  await type('实名一致', newSupplier.mobile)
  await confirmWallet()
  await see('请先完成资质认证')
})

it('moves the focus to the next missing field of a qualification', async () => {
  await openAsNewSupplier('aptitude/aptitude?type=0')
  await tap('上传营业执照')
  await expectFieldValue('请输入营业执照名称', '杭州岚栖食品有限公司')
  await tap('下一步')
  await see('请输入完整信息')
  expect(document.activeElement).toBe(field('请输入对公账户卡号'))
  await type('请输入对公账户卡号', '6222000000000000')
  await tap('下一步')
  await expectFocusedRow('开户地区')
})

it('submits the company and its legal representative for review, even if the response is lost', async () => {
  await fillCompany()
  await tapInOrder('上传身份证正面照', '上传身份证背面照')
  await type('实名一致', '138')
  await tap('提交')
  await see('法人手机号格式不正确')
  await type('实名一致', newSupplier.mobile)
  loseResponseOnce('applyMerchant')
  await tap('提交')
  await see('审核中')
  expect(supplierOf(newSupplier).business).toMatchObject({
    merchantType: '0',
    businessEnd: '2049-06-17',
    businessCity: '宁波市',
    openAccCityCode: 330200,
    openAccBankType: '105330200002',
    idNumber: idCard.num,
    idEnd: idCard.end_date,
  })
})

it('goes back from the legal representative to the company, and keeps the input', async () => {
  await fillCompany()
  await tapInOrder('上传身份证正面照', '上传身份证背面照')
  await tapByLabel('返回')
  await see('统一社会信用代码')
  await expectFieldValue('请输入对公账户卡号', '6222000000000000')
  await tapInOrder('下一步', '确认')
  await expectFieldValue('请输入身份证号码', idCard.num)
})

it.each([
  { status: 1, result: '审核中' },
  { status: 2, result: '审核通过' },
])(
  'shows the result $result instead of the form of a qualification',
  async ({ status, result }) => {
    supplierOf(newSupplier).account.status = status
    await openAsNewSupplier('aptitude/aptitude?type=0')
    await see(result)
    await waitUntilGone('下一步')
  },
)

it('offers to register a wallet again after a refusal', async () => {
  approveNewSupplier()
  await openAsNewSupplier('pursesign/pursesign')
  await type('实名一致', newSupplier.mobile)
  refuseOnce('register_qwallet', '姓名&证件=不符 100%')
  await confirmWallet()
  await see('注册失败')
  await see('姓名&证件=不符 100%')
  await tap('重新钱包注册')
  await waitForPage(`${area}/pursesign/pursesign`)
  await confirmWallet()
  await see('绑定企业钱包成功')
})

it('moves the focus to the next missing field of a bank card for the wallet', async () => {
  approveNewSupplier().wallet = { lawyerPhone: newSupplier.mobile }
  await openAsNewSupplier('pursesign/bindingcard')
  await type('请输入对公账户户名', '杭州岚栖食品有限公司')
  await tap('立即绑定')
  await expectFocusedRow('开户地区')
})

it('binds a bank card to the wallet after a wrong number, even if the response is lost', async () => {
  approveNewSupplier().wallet = { lawyerPhone: newSupplier.mobile }
  await openAsNewSupplier('pursesign/bindingcard')
  await type('请输入对公账户户名', '杭州岚栖食品有限公司')
  await selectBankBranch()
  await type('请输入对公账户卡号', '6222000000000000')
  await tapInOrder('立即绑定', '已确定')
  await see('账户户名与卡号不匹配')
  await tap('重新操作')
  await type('请输入对公账户卡号', '6222000000001234')
  loseResponseOnce('bind_card')
  await tapInOrder('立即绑定', '已确定')
  await see('6222000000001234')
  await tapByLabel('返回')
  await waitForPage(`${area}/message/message`)
})

it('requires a top-up of at least 200', async () => {
  await openAboveMenu('topup/topup?dcp=1')
  await type('请输入金额', '199.99')
  await tap('确定')
  await see('最低充值金额200')
})

it('forgets the password of a top-up when its dialog is closed', async () => {
  await openAboveMenu('topup/topup?dcp=1')
  await type('请输入金额', '200')
  await tap('确定')
  await type('请输入支付密码', '000000')
  await type('请输入授权码', '1234')
  await tap('确认')
  await see('支付密码错误')
  await tapByLabel('关闭')
  await expectFieldValue('请输入支付密码', '')
  await waitUntilGone('充值DCP')
})

it('shows a top-up whose response was lost, and asks before a second one', async () => {
  await openAboveMenu('topup/topup?dcp=1')
  await see('DCP余额：1288.5元')
  await type('请输入金额', '200')
  await tap('确定')
  await type('请输入支付密码', '123456')
  await type('请输入授权码', '1234')
  loseResponseOnce('payDcpMoney')
  await tapInOrder('确认', '去查看')
  await see('+200.00')
  await tapByLabel('返回')
  await see('DCP余额：1488.5元')
  await tap('确认')
  await see('再次提交可能重复扣费')
})

it('shows entries of the BAC ledger with the sign of their type', async () => {
  await openAboveMenu('bacdetail/bacdetail')
  for (const text of ['+250.00', '-18.25', '注销退回', '-60.00']) await see(text)
})

const warningPage = `${area}/forewarning/forewarning`
/** Waits until the stored link to the warning page contains this level. */
const waitForStoredLevel = (level: string) =>
  vi.waitFor(() => expect(JSON.stringify(localStorage)).toContain(`tipPersent=${level}`))

it('keeps the old warning level if the server refuses the change', async () => {
  await openApp(`${warningPage}?tipPersent=20`)
  refuseOnce('saas_supply_chain/tipPersent', '暂不可修改', 1)
  await tapInOrder('预警通知', '60%')
  await see('暂不可修改')
  await waitUntilGone('60%')
})

it('shows a new warning level after a reload and after a return', async () => {
  await openApp('/app/pages/index/diy?id=111')
  await tap('抵扣预警')
  await tapInOrder('预警通知', '40%')
  await see('切换比例成功')
  expect(supplierOf(demoSupplier).warningLevel).toBe('40%')
  // A reload opens the page with this address.
  await waitForPage(`${warningPage}?tipPersent=40`)
  await tapByLabel('返回')
  await waitUntilGone('预警通知')
  await waitForStoredLevel('40')
  await tap('抵扣预警')
  await waitForPage(`${warningPage}?tipPersent=40`)
})

it('shows a new warning level after a return, even if the member left the page before the response', async () => {
  await openApp('/app/pages/index/diy?id=111')
  await tap('抵扣预警')
  const sendRequest = delayRequest('saas_supply_chain/tipPersent')
  await tapInOrder('预警通知', '60%')
  await tapByLabel('返回')
  await waitUntilGone('预警通知')
  sendRequest()
  await waitForStoredLevel('60')
  await tap('抵扣预警')
  await waitForPage(`${warningPage}?tipPersent=60`)
})

it('lets a supplier change the type before the review', async () => {
  const [company, soleTrader] = [1, 2]
  const { account } = supplierOf(newSupplier)
  expect(account.type).toBe(soleTrader)
  await openAsNewSupplier('message/messagedata')
  await tap('个体工商户')
  await tapInOrder('企业', '确认', '信息变更')
  await see('更改成功')
  expect(account.type).toBe(company)
})

it('does not offer another type after the review', async () => {
  await openAboveMenu('message/messagedata')
  await tap('入驻类型')
  await sleep(50)
  expect(document.querySelector('.van-picker')).toBeNull()
})

it("changes the supplier's name, and keeps a removed logo until another one replaces it", async () => {
  await openAboveMenu('message/messagedata')
  const { account } = supplierOf(demoSupplier)
  const { logo, type: supplierType } = account
  await type('请输入供应链名称', '山野鲜货')
  await tapByLabel('删除')
  await tap('信息变更')
  await see('更改成功')
  expect(account).toMatchObject({ name: '山野鲜货', logo, type: supplierType })
})

it('keeps what the member types while a change of the name is sent', async () => {
  await openAboveMenu('message/messagedata')
  await type('请输入供应链名称', '山野鲜货')
  const sendRequest = delayRequest('updateApply')
  const requests = recordRequests('updateApply')
  await tap('信息变更')
  await vi.waitFor(() => expect(requests).toHaveLength(1))
  await type('请输入供应链名称', '山野鲜货行')
  sendRequest()
  await see('更改成功')
  // Wait until the record has reloaded, which must not replace the new input.
  await sleep(100)
  await expectFieldValue('请输入供应链名称', '山野鲜货行')
})

it.each([
  {
    company: 'a company in the register',
    sellerType: 'supply',
    Status: '200',
    code: company.CreditCode,
    pictures: 3,
  },
  {
    company: 'an unknown company',
    sellerType: 'locallife',
    Status: '201',
    code: '自动读取',
    pictures: 1,
  },
])(
  'shows the licence of $company, and registry data only if there is any',
  async ({ sellerType, Status, code, pictures }) => {
    const replies: Record<string, object> = {
      getBusinessLicenseInfo: {
        business_name: company.Name,
        business_licence: 'a.png',
        license_img: 'b.png,c.png',
      },
      corporate_information: { Status, Result: company },
    }
    const originalFetch = fetch
    vi.stubGlobal('fetch', async (url: string, init?: RequestInit) => {
      const endpoint = url.split('?')[0].split('/').at(-1)!
      const data = replies[endpoint]
      return data ? Response.json({ code: 1, data }) : originalFetch(url, init)
    })
    await openAboveMenu(`shop/shop_certification/shop_certification?business_type=${sellerType}`)
    await tap(company.Name)
    await see(`统一编码${code}`)
    expect(document.querySelectorAll('[aria-label^=查看第]')).toHaveLength(pictures)
  },
)

it('searches the categories of all levels when the member leaves the search field', async () => {
  await openAboveMenu('category/category')
  await tap('二级类目')
  await see('茶饮')
  const searchField = field('类目搜索')!
  const focusField = () => searchField.dispatchEvent(new Event('focusin', { bubbles: true }))
  const leaveField = () => searchField.dispatchEvent(new Event('focusout', { bubbles: true }))
  focusField()
  await see('搜索历史')
  await type('类目搜索', '鞋')
  leaveField()
  await see('鞋包 二级')
  await waitUntilGone('茶饮')
  const tabOfFirstLevel = '一级类目'
  await waitUntilGone(tabOfFirstLevel)
  expect(getLocalItem('history')).toEqual(['鞋'])
})
