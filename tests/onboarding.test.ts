import { expect, it, onTestFinished, vi } from 'vitest'
import sandbox from '../sandbox'
import { memberById, signIn } from '../sandbox/state/members'
import { newSeller, papersOf, companyRegister } from '../sandbox/state/onboarding'
import { promotions } from '../sandbox/state/promotions'
import { company, demoSellers, moveToStage, onboardingOf, sellers } from '../sandbox/state/sellers'
import {
  currentPage,
  goBack,
  loseResponseOnce,
  navigateTo,
  openApp,
  pickFileOnce,
  recordRequests,
  refuseOnce,
  requestSmsCode,
  returnToApp,
  see,
  setLocalItem,
  tap,
  tapByLabel,
  tapInOrder,
  type,
  waitForPage,
  waitUntilGone,
} from './app'

const pages = '/addon/saas_supply_chain/pages'
const demoMemberId = 1001
const [, noodleShop] = companyRegister
function openAs(memberId: number, path: string) {
  for (const key of ['wapToken', 'saas_token']) setLocalItem(key, signIn(memberById(memberId)!))
  return openApp(`${pages}/${path}`, { signedIn: false })
}
/** Moves the new seller's onboarding to its next stage, as the reviewers of the shop do. */
const approveCurrentStage = (business_type: string) =>
  sandbox.request(
    `/api/sandbox/onboarding?mobile=${newSeller.mobile}&business_type=${business_type}`,
    { method: 'PUT' },
  )

const input = (placeholder: string) =>
  document.querySelector<HTMLInputElement>(`[placeholder="${placeholder}"]`)!
async function typeAll(textsByPlaceholder: Record<string, string>) {
  for (const [placeholder, text] of Object.entries(textsByPlaceholder))
    await type(placeholder, text)
}
async function upload(label: string) {
  pickFileOnce('picture.png')
  const tile = await vi.waitUntil(() => document.querySelector(`button[aria-label="${label}"]`))
  await tap(tile)
  await vi.waitUntil(() => !tile.isConnected)
}
async function submitAndSee(message: string, button = '下一步') {
  await tap(button)
  await see(message)
}
async function fillAndVerifyContact() {
  await typeAll({ 请输入联系姓名: '陈小满', 请输入手机号: '13800138100' })
  await requestSmsCode()
  // Wait until the captcha is gone: its field has the same placeholder.
  await waitUntilGone('请完成验证')
  await type('请输入验证码', '1234')
  await tap('您已阅读并同意')
}
/** Opens a picker by its row, and confirms the preselected value. */
async function confirmPicker(row: string) {
  await tap(row)
  const titleOfPicker = row.replace('请选择', '')
  const picker = await vi.waitUntil(() =>
    [...document.querySelectorAll('.van-picker')].find(({ textContent }) =>
      textContent!.includes(titleOfPicker),
    ),
  )
  await tap(picker.querySelector('.van-picker__confirm')!)
  await waitUntilGone(row)
}

const fillApplication = {
  async supply() {
    await typeAll({ 请输入供应商名称: '小栖食材', 请输入详细地址: '文三路 8 号' })
    await tapInOrder('所在区域', '浙江省', '杭州市', '西湖区')
  },
  async locallife() {
    await typeAll({
      请输入门店名称: '小栖食材',
      请输入详细地址: '文三路 8 号',
      请输入联系邮箱: 'a@b.cn',
    })
    await tapInOrder('店铺所在地', '浙江省', '杭州市', '西湖区')
    await tapInOrder('请选择门店类别', '美食', '请选择营业时间')
    for (const row of ['请选择营业日期', '请选择开始时间', '请选择结束时间'])
      await confirmPicker(row)
    await tap('确定')
    await see('周一至周日')
  },
}
it.each([
  { kind: 'supply', folder: '', backOffice: '供应链后台: ' },
  { kind: 'locallife', folder: 'shop/', backOffice: '门店后台: ' },
] as const)(
  'guides a new $kind seller from the application to the back office',
  async ({ kind, folder, backOffice }) => {
    const openEntryPage = () => openAs(newSeller.member_id, `${folder}entryPage/index`)

    // Step 1: the application.
    await openEntryPage()
    await fillApplication[kind]()
    await fillAndVerifyContact()
    await tap('下一步')
    await see('上传营业执照')

    // Step 2: the licence.
    await type('自动读取/手写', noodleShop.Name)
    await upload('营业执照')
    await tap('下一步')

    // Step 3: the account for the payout.
    await tapInOrder('请选择职业', '个体经营者')
    await tapInOrder('请选择行业类别', '快餐店')
    await tapInOrder('开户行名称', '中国工商银行杭州市人民路支行')
    await typeAll({ 对公写公司名称: noodleShop.Name, 请输入银行卡号: '0123456789' })
    await upload('开户许可证')
    await tap('下一步')
    await see('审核中')

    const { application, licence, payout } = papersOf(newSeller, kind)
    const store = sellers.stores[newSeller.member_id]
    expect(application ?? store).toMatchObject({ name: '小栖食材', area_id: 330106 })
    if (kind === 'locallife')
      expect(store).toMatchObject({
        lng: expect.stringMatching(/^120\./),
        week_start: 1,
        week_end: 7,
        category_id: 1,
        discount: '5',
      })
    expect(licence).toMatchObject({
      merchant_type: '01',
      type: '1',
      business_code: noodleShop.CreditCode,
      business_register_area_id: '西湖区',
    })
    expect(payout).toMatchObject({
      occupation: 1,
      mcc_code: '5814',
      bank_account: '0123456789',
      bank_open_code: '102330100002',
    })

    // The shop approves the application, and then the signed contract.
    await approveCurrentStage(kind)
    await openEntryPage()
    await see('待签约')
    await approveCurrentStage(kind)
    await openEntryPage()
    await see(backOffice)
  },
)

it('continues with the licence after the response to an application was lost, also in a new visit', async () => {
  await openAs(newSeller.member_id, 'entryPage/index')
  await fillApplication.supply()
  await fillAndVerifyContact()
  loseResponseOnce('apply')
  await tap('下一步')
  await see('上传营业执照')
  await openAs(newSeller.member_id, currentPage().replace(`${pages}/`, ''))
  await see('上传营业执照')
})

it('requires the days and both times of the opening hours', async () => {
  await openAs(newSeller.member_id, 'shop/enter/enter?index=1')
  await tap('请选择营业时间')
  await submitAndSee('请选择完整营业时间', '确定')
})

it('requires a valid card number and a picture of the permit for the payout', async () => {
  await openAs(demoSellers.payout, 'enter/enter?index=3')
  await tapInOrder('请选择职业', '个体经营者')
  await tapInOrder('请选择行业类别', '快餐店')
  await tapInOrder('开户行名称', '中国工商银行杭州市人民路支行')
  await typeAll({ 对公写公司名称: noodleShop.Name, 请输入银行卡号: '123456789' })
  await submitAndSee('银行卡号格式不正确')
  await type('请输入银行卡号', '0123456789')
  await submitAndSee('请上传开户许可证')
})

it.each([
  { stage: 'licence', page: 'enter/enter?index=2', text: '上传营业执照' },
  { stage: 'payout', page: 'enter/enter?index=3', text: '是否对公' },
  { stage: 'rejected', page: 'audit/audit', text: '营业执照照片不清晰' },
  { stage: 'ineligible', page: 'audit/audit', text: '不符合当前申请' },
  { stage: 'expired', page: 'audit/audit', text: '已过有效期' },
  { stage: 'signingFailed', page: 'audit/audit', text: '常见问题' },
] as const)(
  'leads a supplier at the stage $stage to $page, also after a failed request',
  async ({ stage, page, text }) => {
    refuseOnce('getMerchantStatus', '系统繁忙')
    await openAs(demoSellers[stage], 'entryPage/index')
    await tap('重试')
    await see(text)
    expect(currentPage()).toBe(`${pages}/${page}`)
  },
)

it('shows that the signing period has expired while the page is open', async () => {
  await openAs(demoSellers.signing, 'audit/audit')
  await see('剩余：')
  const inFourDays = Date.now() + 4 * 24 * 3600_000
  const clock = vi.spyOn(Date, 'now').mockReturnValue(inFourDays)
  onTestFinished(() => clock.mockRestore())
  await see('已过有效期')
})

it('leaves the review page once the contract has been signed', async () => {
  await openAs(demoSellers.signing, 'audit/audit')
  await see('剩余：')
  moveToStage(onboardingOf({ member_id: demoSellers.signing }, 'supply')!, 'signed')
  returnToApp()
  await waitForPage(`${pages}/manage/manage`)
})

it.each([
  { page: 'enter/enter?index=1', field: '请输入供应商名称' },
  { page: 'shop/enter/enter?index=1', field: '请输入门店名称' },
  { page: 'enter/enter?index=2', field: '自动读取/手写' },
  { page: 'shop/enter/enter?index=3', field: '请输入法人姓名' },
])(
  'asks before the back arrow discards changes in $page, and then leaves the page',
  async ({ page, field }) => {
    await openAs(newSeller.member_id, page)
    await type(field, '小栖')
    await tapByLabel('返回')
    await tap('继续填写')
    expect(input(field).value).toBe('小栖')
    await tapByLabel('返回')
    await tap('离开')
    await waitForPage('/addon/shop/pages/member/index')
  },
)

it('shows the form of a rejected application only once its data has loaded', async () => {
  await openAs(demoSellers.rejected, 'audit/audit')
  refuseOnce('getApplyInfo', '系统繁忙')
  await tap('修改资料')
  await see('重试')
  await waitUntilGone('下一步')
  await tap('重试')
  await see('下一步')
})

const rejectedPapers = () => papersOf(memberById(demoSellers.rejected)!, 'supply')
/** Opens the second step of a rejected application, which contains the data of its company. */
async function openRejectedLicence() {
  await openAs(demoSellers.rejected, 'audit/audit')
  await tap('修改资料')
  await fillAndVerifyContact()
  await tap('下一步')
  await see(company.CreditCode)
}

it("does not send a company's data under the name of a company that the register does not know", async () => {
  const licenceBefore = structuredClone(rejectedPapers().licence)
  await openRejectedLicence()
  await type('自动读取/手写', '无名公司')
  await waitUntilGone(company.CreditCode)
  await submitAndSee('未查询到该企业信息')
  expect(rejectedPapers().licence).toEqual(licenceBefore)
})

it('replaces the company of a rejected application, and keeps all other data', async () => {
  const papers = rejectedPapers()
  const papersBefore = structuredClone(papers)
  await openRejectedLicence()
  await type('自动读取/手写', noodleShop.Name)
  await tap('下一步')
  await see('企业负责人')
  await tap('下一步')
  await see('审核中')
  expect(papers.application).toMatchObject({
    logo: papersBefore.application!.logo,
    area_id: 330106,
  })
  const { id, business_licence, license_img } = papersBefore.licence!
  expect(papers.licence).toMatchObject({
    id,
    business_licence,
    license_img,
    business_name: noodleShop.Name,
    legal_name: noodleShop.OperName,
    business_code: noodleShop.CreditCode,
  })
  expect(papers.payout).toEqual(papersBefore.payout)
})

it('requires the agreement to the terms before a store is changed', async () => {
  await openAs(demoMemberId, 'shop/enter/enter?type=edit')
  await see('门店编辑')
  await submitAndSee('请同意商家入驻协议')
})

it('rejects an invalid discount, contact name or email address of a store', async () => {
  await openAs(demoMemberId, 'shop/enter/enter?type=edit')
  await fillAndVerifyContact()
  for (const { discount, message } of [
    { discount: '', message: '请输入门店让利' },
    { discount: '90.5', message: '让利只能输入0到90之间' },
    { discount: '5.25', message: '让利最多保留一位小数' },
  ]) {
    await type('请输入门店让利', discount)
    await submitAndSee(message)
  }
  await typeAll({ 请输入门店让利: '0', 请输入联系姓名: '陈 满' })
  await submitAndSee('联系姓名只支持中文')
  await typeAll({ 请输入联系姓名: '陈满', 请输入联系邮箱: 'a@b' })
  await submitAndSee('邮箱格式不正确')
})

it('blames the map service only for its own failures, not for one of the server', async () => {
  const { images } = sellers.stores[demoMemberId]!
  await openAs(demoMemberId, 'shop/enter/enter?type=edit')
  await fillAndVerifyContact()
  await typeAll({ 请输入门店让利: '0', 请输入联系邮箱: 'a@b.cn' })
  refuseOnce('geocode/geo', '')
  await submitAndSee('获取经纬度失败')

  // The server saves the store, but its response is lost.
  loseResponseOnce('merchant/apply')
  await submitAndSee('服务繁忙')
  expect(sellers.stores[demoMemberId]).toMatchObject({ discount: '0', images })
})

it('requires the opening hours of an older store that was created without them', async () => {
  delete sellers.stores[demoMemberId]!.week_start
  await openAs(demoMemberId, 'shop/enter/enter?type=edit')
  await tap('您已阅读并同意')
  await submitAndSee('请选择营业时间')
})

/** Fills in the payout data of the demo member, except for the account. */
async function fillPayout() {
  await openAs(demoMemberId, 'enter/enter?index=3')
  await tapInOrder('请选择职业', '其他', '请选择行业类别', '超市')
  await upload('开户许可证')
}
const savedPayout = () => papersOf(memberById(demoMemberId)!, 'supply').payout

it('fills in the payout account from the bound card', async () => {
  await fillPayout()
  await tap('下一步')
  await see('审核中')
  expect(savedPayout()).toMatchObject({
    business_type: 'supply',
    mcc_code: '5411',
    bank_account: sellers.cards[0].bank_account,
  })
})

it('opens the review after the payout data was submitted, even if the response is lost', async () => {
  await fillPayout()
  loseResponseOnce('payMaterialSave')
  await tap('下一步')
  await see('审核中')
})

it('keeps the input of a step that never reached the server', async () => {
  await openAs(demoSellers.licence, 'enter/enter?index=2')
  await submitAndSee('请输入完整信息')
  expect(document.activeElement).toBe(input('自动读取/手写'))
  await type('自动读取/手写', noodleShop.Name)

  // Neither the submission nor the check of its outcome gets through.
  const originalFetch = fetch
  vi.stubGlobal('fetch', async (url: string, init?: RequestInit) =>
    /businessLicenseSave|getMerchantStatus/.test(url)
      ? new Response('', { status: 504 })
      : originalFetch(url, init),
  )
  await tap('下一步')
  await see('去查看')
  vi.stubGlobal('fetch', originalFetch)
  await tap('去查看')
  await see('尚未收到您的资料')
  expect(input('自动读取/手写').value).toBe(noodleShop.Name)
})

it('restores the payout data after a return from the review, and updates it under its ID', async () => {
  await fillPayout()
  await tap('下一步')
  await see('审核中')
  await goBack('navigateBack')
  await waitForPage(`${pages}/enter/enter?index=3`)
  const submissions = recordRequests('payMaterialSave')
  await tap('下一步')
  await see('审核中')
  expect(submissions).toMatchObject([{ data: { id: savedPayout()!.id } }])
})

it('restores the submitted payout data after a reload', async () => {
  await fillPayout()
  await tap('下一步')
  await see('审核中')
  await goBack('navigateBack')
  await waitForPage(`${pages}/enter/enter?index=3`)
  await openApp(currentPage())
  await see('超市')
})

/** Opens the short application of a rejected supplier through a link with the supplier's token. */
async function openShortApplication() {
  const token = signIn(memberById(demoSellers.rejected)!)
  await openApp(`${pages}/newEnter/newEnter?title=编辑&token=${token}`, { signedIn: false })
  const confirmSignIn = '确定'
  await tap(confirmSignIn)
  await tap('您已阅读并同意')
}

it('moves the focus to the first missing choice of the short application', async () => {
  await openShortApplication()
  await submitAndSee('请输入完整信息', '提交')
  const firstMissingChoice = '待兑换'
  expect(document.activeElement!.textContent!.trim()).toBe(firstMissingChoice)
})

it('asks before the member leaves the short application with changes', async () => {
  await openShortApplication()
  await tap('待激活')
  await goBack()
  await tap('继续填写')
})

it('saves the changes of the short application, after it has shown why the server refused it', async () => {
  const { application } = rejectedPapers()
  // Older applications separate their pictures in several ways.
  application!.license_img = ' a.png，b.png,, c.png'
  await openShortApplication()
  await see('提交')
  const [, , removeSecondLicence] = document.querySelectorAll('[aria-label=删除]')
  await tap(removeSecondLicence)
  await tap('待激活')
  refuseOnce('v2/apply', '名称已被使用')
  await submitAndSee('名称已被使用', '提交')
  await tapInOrder('知道了', '提交')
  await vi.waitFor(() =>
    expect(rejectedPapers().application).toEqual({
      ...application,
      name: '岚栖食品供应链',
      recharge_type: 2,
      license_img: 'a.png,c.png',
    }),
  )
})

it("shows a supplier's balance even if the check for missing payout data fails, and retries the check", async () => {
  refuseOnce('verifyAddMaterial', '系统繁忙')
  await openAs(demoMemberId, 'manage/manage')
  await see('1288.5')
  await see('提现资料加载失败')
  await tap('重试')
  await see('去绑卡')
})

it("updates a store's home page when the store has been rejected meanwhile", async () => {
  await openAs(demoMemberId, 'shop/shop_manage/shop_manage')
  await see('admin1001')
  await see('推广活动码')
  await waitUntilGone('去绑卡')
  await navigateTo(`${pages}/agreement/agreement`)
  await see('供应商入驻协议')
  promotions.byMember[demoMemberId]!.is_open = 0
  moveToStage(onboardingOf(memberById(demoMemberId)!, 'locallife')!, 'rejected')
  await goBack()
  await see('驳回原因：营业执照照片不清晰')
  await waitUntilGone('admin1001')
  await waitUntilGone('推广活动码')
})

it("requires an invitation code before it shows a store's payment code", async () => {
  memberById(demoMemberId)!.bind_code = ''
  await openAs(demoMemberId, 'shop/shop_manage/shop_manage')
  await tapInOrder('收款二维码', '立即绑定')
  await waitForPage('/addon/shop/pages/member/index')
})
