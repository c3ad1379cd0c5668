/*
 * Tests how merchants withdraw money, edit their store and bind settlement cards, how members
 * apply for an agency, and how tutorials are shown. The tests act on the pages through the helpers
 * of `./app`, and compare the result with the sandbox state in `finance`, `sellers`, `agency` and
 * `orders`. Many of them disturb the server with a delayed, refused or lost answer. Such a
 * disturbance has to be set up after the page has loaded what it needs, but before the step that
 * sends the affected request.
 */
import { expect, it, vi } from 'vitest'
import { agency } from '../sandbox/agency'
import { finance } from '../sandbox/merchant-finance'
import { orders } from '../sandbox/state/orders'
import { settlementCardOf, demoSellers, sellers } from '../sandbox/state/sellers'
import {
  answerRequests,
  compileAppFirst,
  createdOrders,
  currentPage,
  delayRequest,
  delayResponse,
  demoMember,
  goBack,
  loseResponseOnce,
  openApp,
  openAppAs,
  pickFileOnce,
  recordRequests,
  refuseOnce,
  replyOnce,
  returnToApp,
  scrollToEnd,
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

const managementPage = '/addon/merchant/pages/shangjiaguanli/shangjiaguanli'
const withdrawalPage = '/addon/merchant/pages/shenqingtikuan/shenqingtikuan'
const withdrawalRecords = '/addon/merchant/pages/tikuanjilu/tikuanjilu'
const businessesPage = '/addon/agency/pages/myAgency/index'
const applicationForm = '/addon/merchantEnter/pages/enter/enter'
/** IDs of members at different stages of their application as an agent. */
const members = { new: 1250, underReview: 1251, provincialAgent: 1252, rejected: 1253 }

compileAppFirst()

/**
 * Decodes each value once. A value that was encoded twice, such as an address with its own query,
 * still needs another `decodeURIComponent`.
 */
const currentQuery = () => Object.fromEntries(new URLSearchParams(location.search))
/**
 * The button on the page and the one in the dialog have the same text. Waiting for the dialog in
 * between keeps the second tap from landing on the page again.
 */
async function confirmWithdrawal() {
  await tap('确认提款')
  await see('即将提款：')
  await tap('确认提款')
}
/**
 * Finds the button by its type within the popup, so it does not depend on the button's text.
 */
const confirmInDialog = () => tap(document.querySelector('.van-popup [type=submit]')!)

/**
 * Returns the order objects of the sandbox themselves, so tests can rename an order or change its
 * amount through the result. The types are text, and are compared strictly.
 */
const ordersPaidBy = (method: string) => finance.orders.filter(({ type }) => type === method)
const paymentTypes = { wechat: '2', card: '3', balance: 'balancepay' }

it('withdraws the money of the selected orders, and lists these orders in the withdrawal', async () => {
  const [first, second] = ordersPaidBy(paymentTypes.wechat)
  // The server sends amounts as numbers or as text.
  Object.assign(first, { nickname: '甲', merchant_money: 0.1 })
  Object.assign(second, { nickname: '乙', merchant_money: '0.20' })
  // Adding 0.1 and '0.20' directly would join them as text, and adding them as floating-point
  // numbers gives 0.30000000000000004. The page has to show exactly 0.30.
  const sum = '0.30'
  await openApp(managementPage)
  await tapInOrder('财务订单', '微信支付', '申请提款')
  await waitForPage(`${withdrawalPage}?typeValue=${paymentTypes.wechat}`)
  await tapInOrder('甲', '乙')
  await see(`合计：¥${sum}`)
  await confirmWithdrawal()
  await waitForPage(withdrawalRecords)
  // The newest withdrawal comes first in the sandbox.
  expect(finance.withdrawals[0]).toMatchObject({ money: sum, order_ids: [first.id, second.id] })

  const newestRecord = sum
  await tap(newestRecord)
  for (const detail of [`￥${sum}`, '甲', '乙']) await see(detail)
})

it('selects the first payment type that the server offers if the default one is missing', async () => {
  ordersPaidBy(paymentTypes.card)[0].nickname = '甲'
  // The offer contains only card payments, so the page has to switch to them, and pass their type
  // on to the withdrawal page.
  const onlyCards = [{ id_key: paymentTypes.card, name: '银行卡' }]
  replyOnce('draw/getPayType', { code: 1, data: onlyCards })
  await openApp('/addon/merchant/pages/caiwudingdan/caiwudingdan')
  await see('甲')
  await tap('申请提款')
  await waitForPage(`${withdrawalPage}?typeValue=${paymentTypes.card}`)
})

it('no longer offers withdrawn orders, even if their list fails to reload', async () => {
  ordersPaidBy(paymentTypes.wechat)[0].nickname = '甲'
  await openApp(`${withdrawalPage}?typeValue=${paymentTypes.wechat}`)
  await tap('甲')
  await confirmWithdrawal()
  await waitForPage(withdrawalRecords)
  // Set up only after the withdrawal, so that the first load of the list works and just the reload
  // on return fails.
  refuseOnce('getDrawInfoList', '系统繁忙')
  await tapByLabel('返回')
  // The order has to leave the selection too, not only the list. Otherwise its amount would still
  // be counted in the total.
  await see('合计：¥0.00')
  await waitUntilGone('甲')
})

it('withdraws only those selected orders that have not been withdrawn on another phone', async () => {
  await openApp(`${withdrawalPage}?typeValue=${paymentTypes.balance}`)
  // Reaches the end of the list before everything is selected, so that the selection includes
  // orders beyond the first page.
  await scrollToEnd()
  await see('没有更多数据了...')
  await tapInOrder('全选', '提款记录')
  await see('已到账')

  // Meanwhile, all but three orders are withdrawn on another phone.
  finance.orders = finance.orders.slice(0, 3)
  const remainingOrders = ordersPaidBy(paymentTypes.balance)
  const amounts = remainingOrders.map(order => Number(order.merchant_money))
  // `reduce` has no initial value and throws for an empty list, so at least one of the three
  // remaining orders has to be paid by balance.
  const remainingMoney = amounts.reduce((sum, amount) => sum + amount)
  await tapByLabel('返回')
  await see(`合计：¥${remainingMoney.toFixed(2)}`)

  await confirmWithdrawal()
  await waitForPage(withdrawalRecords)
  // The page had selected more orders than these. Those that are gone must not be sent.
  expect(finance.withdrawals[0].order_ids).toEqual(remainingOrders.map(({ id }) => id))
})

it('withdraws orders once and removes them from the list, even if the response is lost', async () => {
  const ordersOnFirstPage = finance.orders.slice(0, 3)
  finance.orders = ordersOnFirstPage
  const withdrawalsBefore = finance.withdrawals.length
  await openApp(`${withdrawalPage}?typeValue=${paymentTypes.balance}`)
  await tap('全选')
  // The server carries out the withdrawal, but the app does not learn of it.
  loseResponseOnce('addDrawing')
  await confirmWithdrawal()
  const closeWarning = '知道了'
  await tap(closeWarning)
  await waitUntilGone('即将提款：')
  const emptyList = '暂无数据'
  await see(emptyList)
  // Exactly one more withdrawal: the app must not have sent the request a second time after the
  // lost response.
  expect(finance.withdrawals).toHaveLength(withdrawalsBefore + 1)
})

/** Selects a card payment, and opens the dialog that withdraws it. */
async function openCardWithdrawal() {
  await openApp(`${withdrawalPage}?typeValue=${paymentTypes.card}`)
  const customer = '林夏'
  await tapInOrder(customer, '确认提款')
  await see('即将提款：')
}
async function addInvoice() {
  // The file has to be ready before the tap, which opens the file selection.
  pickFileOnce('发票.png')
  await tap('添加照片')
  // Waits for the preview, so that the caller does not confirm before the invoice has been added.
  await vi.waitFor(() => expect(document.querySelector('img[alt=发票]')).not.toBeNull())
}

it('requires an invoice for a withdrawal of card payments', async () => {
  await openCardWithdrawal()
  await tap('确认提款')
  await see('请上传发票')
  await addInvoice()
  // The dialog is still open after the refusal, so one tap is enough here.
  await tap('确认提款')
  await see('提款成功')
})

it('discards the invoice for a withdrawal when its dialog is closed', async () => {
  await openCardWithdrawal()
  await addInvoice()
  const closeButton = document.querySelector('.van-popup__close-icon')!
  await tap(closeButton)
  await waitUntilGone('即将提款：')
  // Opens the dialog again for the same order. If the earlier invoice had been kept, the
  // withdrawal would succeed instead of asking for one.
  await confirmWithdrawal()
  await see('请上传发票')
})

it.each([
  { status: '待审核', id: 5, details: [] },
  { status: '已驳回', id: 4, details: ['审核时间', '提款驳回原因'] },
  { status: '审核通过', id: 3, details: ['审核时间'] },
  { status: '部分打款失败', id: 2, details: ['原因：'] },
  { status: '已到账', id: 1, details: ['到款时间'] },
])(
  'shows only the details that apply to a withdrawal in status $status',
  async ({ id, details }) => {
    // The server sends a reason ("原因：") for each order, but only a partly failed withdrawal
    // shows it.
    for (const order of finance.orders) order.error_msg = '打款失败'
    await openApp(`/addon/merchant/pages/tikuanxiangqing/tikuanxiangqing?id=${id}`)
    await see('该提款流水记录')
    // The colon belongs to the text 原因：, and tells the reason of a single order from the label
    // 提款驳回原因. The filter keeps this order, so the details of each row above have to follow it.
    const possibleDetails = ['审核时间', '提款驳回原因', '原因：', '到款时间']
    const pageText = document.body.textContent!
    expect(possibleDetails.filter(detail => pageText.includes(detail))).toEqual(details)
  },
)

/** Opens the QR code for payments from the merchant's management page. */
async function openPaymentCode(query = '') {
  const codeFromEarlierLink = '800004'
  // Stored before the app opens. Both tests then check that this older code does not win, either
  // over the member's own or over that of the current link.
  setLocalItem('inviteCode', codeFromEarlierLink)
  await openApp(managementPage + query)
  await tap('收款二维码')
  await see('商家收款码')
}

it("shows the QR code for payments to the member's own store, not to one from an earlier link", async () => {
  await openPaymentCode()
  await see('岚栖小馆')
  const ownCode = '800002'
  expect(currentQuery()).toEqual({ inviteCode: ownCode })
})

it('requests the QR code for payments with the invitation code of the link, which may contain a slash', async () => {
  const unknownCode = 'a/b'
  // The slash is encoded as a/b → a%2Fb for the link, and `currentQuery` turns it back into a/b
  // for the comparison.
  await openPaymentCode(`?inviteCode=${encodeURIComponent(unknownCode)}`)
  await see('商家不存在')
  expect(currentQuery()).toEqual({ inviteCode: unknownCode })
})

it('lets a merchant edit the details of their store', async () => {
  await openApp(managementPage)
  await see('岚栖小馆')
  await tap('门店详情修改')
  await waitForPage(
    '/addon/merchant/pages/merchant/merchant_enter/merchant_enter?title=详情&istitle=true',
  )
  await type('数字店铺显示名称', '岚栖新馆')
  // The agreement has to be ticked before the form is submitted.
  await tapInOrder('已阅读同意', '提交')
  await waitForPage(managementPage)
  await see('岚栖新馆')
})

it('only shows the details of a store that has no merchant record to edit', async () => {
  await openAppAs(demoSellers.signed, managementPage)
  await see('岚栖小馆')
  // The label for editing begins with the label for viewing, so its absence is checked before the
  // shorter one is tapped.
  await waitUntilGone('门店详情修改')
  await tap('门店详情')
  await waitForPage(
    '/addon/merchant/pages/merchant/new_merchant_enter/new_merchant_enter?title=详情&istitle=true',
  )
})

it.each([
  {
    button: '门店详情',
    page: managementPage,
    request: 'merchant/detail',
    nextPage: '/addon/merchant/pages/merchant/merchant_enter/merchant_enter',
  },
  {
    button: '开通岚栖分发',
    page: '/addon/saas_supply_chain/pages/shop/shop_manage/shop_manage',
    request: 'magic_push/apply_info',
    nextPage: '/addon/little_demon_pusher/pages/account/index',
  },
])(
  'waits for the data that decides which page $button opens',
  async ({ button, page, request, nextPage }) => {
    // Holds back the request before the page opens, so that the tap comes while the decision is
    // still pending.
    const releaseRequest = delayRequest(request)
    await openApp(page)
    await tap(button)
    const timeToOpenPage = 100
    // There is nothing to wait for when a page must not open, so the test allows a fixed time in
    // which it would have.
    await sleep(timeToOpenPage)
    expect(currentPage()).toBe(page)

    // No second tap follows: the page has to remember the first one and continue when the data
    // arrives.
    releaseRequest()
    await waitForPage(nextPage)
  },
)

it('does not open the store details before it has loaded the data that decides which page shows them', async () => {
  // Here the data fails to load instead of being late, so the first tap has nothing to wait for
  // and must leave the member on the page.
  const restoreServer = answerRequests('merchant/detail', async () => Response.error())
  await openApp(managementPage)
  await see('加载失败')
  await tap('门店详情')
  const timeToOpenPage = 100
  await sleep(timeToOpenPage)
  expect(currentPage()).toBe(managementPage)

  // Another tap loads the data again.
  restoreServer()
  await tap('门店详情')
  await waitForPage('/addon/merchant/pages/merchant/merchant_enter/merchant_enter')
})

async function openCardForm() {
  await openApp('/addon/merchantEnter/pages/settlementCard/settlementCard?business_type=supply')
  await tap('绑定结算卡')
}
async function fillCardForm() {
  await openCardForm()
  await type('对公写公司名称', '岚小栖')
  // The spaces around the number are intended: the test that binds the card expects it to be
  // stored without them.
  await type('卡号', ' 6225880012345678 ')
  const firstAccountType = document.querySelector('[role=radio]')!
  await tap(firstAccountType)
  // Two steps are enough, because no district is selected below 东莞市. The card is therefore stored
  // with 0 as its `area_id`.
  await tapInOrder('银行所在省市区', '广东省', '东莞市')
  await tapInOrder('银行类型', '中国银行')
  // The branch is selected last, since selecting another city clears it.
  await tapInOrder('开户行名称', '中国银行杭州市人民路支行')
}

it('moves the focus to the first missing field of a settlement card', async () => {
  await openCardForm()
  await type('对公写公司名称', '岚小栖')
  await tap('提交')
  await see('请填写完整信息')
  // The name is filled in, so the card number is the first field that is missing. The focus may
  // move a little after the message appears, hence the wait.
  await vi.waitFor(() => expect(document.activeElement!.getAttribute('placeholder')).toBe('卡号'))
})

it('clears the bank branch of a settlement card when another city is selected', async () => {
  await fillCardForm()
  await tapInOrder('银行所在省市区', '深圳市', '南山区')
  await waitUntilGone('中国银行杭州市人民路支行')
})

it('binds a settlement card to the business in the link, and only once if the member taps again', async () => {
  await fillCardForm()
  // Starts recording before the first submission, so that both taps are covered by the count at
  // the end.
  const requests = recordRequests('bindBankCard')
  await tap('提交')
  await see('绑定成功')
  const [personalAccount, bankOfChina, noDistrict] = [2, '104', 0]
  expect(settlementCardOf(demoMember(), 'supply')).toMatchObject({
    is_public: personalAccount,
    bank_account: '6225880012345678',
    area_id: noDistrict,
    bank_type_code: bankOfChina,
  })

  // The form stays open for a moment after the success. Another tap must not send a second request.
  await tap('提交')
  await see('**** 5678')
  // Checked once the list shows the bound card, when a request from the second tap would already
  // have been recorded.
  expect(requests).toHaveLength(1)
})

it('keeps the data in the card form if the member stays on the page, and after a refusal', async () => {
  await fillCardForm()
  await goBack()
  const stayOnPage = '继续填写'
  await tap(stayOnPage)

  refuseOnce('bindBankCard', '户名与卡号不符')
  await tap('提交')
  await see('户名与卡号不符')
  // `see` returns the element with the text, which may lie inside the button, so `closest` looks
  // for the button itself.
  const submitButton = (await see('提交')).closest('button')!
  // A tap on a disabled button has no effect, so the test waits until the button can be used again
  // after the refusal.
  await vi.waitFor(() => expect(submitButton.disabled).toBe(false))

  // Submitting the same form again succeeds, so nothing in it was lost.
  await tap('提交')
  await see('绑定成功')
})

const storeCardPage =
  '/addon/merchantEnter/pages/settlementCard/settlementCard?business_type=locallife'

it('keeps the dialog open if the server refuses to unbind a settlement card', async () => {
  const storeCard = settlementCardOf(demoMember(), 'locallife')!
  await openApp(storeCardPage)
  refuseOnce('unBindCard', '有提款尚未到账')
  await tapInOrder('解绑', '确定')
  await see('有提款尚未到账')
  // `toContain` compares objects by identity, so this looks for the very card that was fetched
  // before the page opened.
  expect(sellers.cards).toContain(storeCard)
  // Confirms again without tapping 解绑 first, which only works if the dialog has stayed open.
  await confirmInDialog()
  await see('没有结算卡')
})

it('unbinds the settlement card of one business, but not that of another', async () => {
  const storeCard = settlementCardOf(demoMember(), 'locallife')!
  // A copy that differs only in its ID and business, so the two cards can be told apart by nothing
  // else.
  const cardOfOtherBusiness = { ...storeCard, id: storeCard.id + 1, business_type: 'supply' }
  sellers.cards.push(cardOfOtherBusiness)
  await openApp(storeCardPage)
  await tapInOrder('解绑', '确定')
  await see('没有结算卡')
  expect(sellers.cards).not.toContain(storeCard)
  expect(sellers.cards).toContain(cardOfOtherBusiness)
})

// The last row shows that being an agent does not prevent an application for another business.
it.each([
  {
    applicant: 'a new member',
    id: members.new,
    business: '分销商',
    page: '/addon/shop/pages/recommend/recommend',
  },
  {
    applicant: 'a new member',
    id: members.new,
    business: '区域代理',
    page: `${applicationForm}?resultUrl=/addon/agency/pages/agencyTier/index&business_types=agent`,
  },
  {
    applicant: 'an agent',
    id: members.provincialAgent,
    business: '供应商',
    page: `${applicationForm}?resultUrl=/addon/saas_supply_chain/pages/newEnter/newEnter&title=供应商&business_types=supply`,
  },
])('leads $applicant who applies as $business to $page', async ({ id, business, page }) => {
  await openAppAs(id, businessesPage)
  await tapInOrder('申请入驻', business, '确认')
  await vi.waitFor(() => expect(currentPage()).toBe(page))
})

it('does not let an agent apply as an agent again', async () => {
  await openAppAs(members.provincialAgent, businessesPage)
  await tapInOrder('申请入驻', '区域代理', '确认')
  await see('请勿重复申请')
  expect(currentPage()).toBe(businessesPage)
})

/** Lets the member sign on the screen, although the test environment has no canvas. */
function stubCanvas() {
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue(
    new Proxy({}, { get: () => () => {} }) as never,
  )
  vi.spyOn(HTMLCanvasElement.prototype, 'toBlob').mockImplementation(onBlob =>
    onBlob(new Blob(['ink'], { type: 'image/png' })),
  )
}
/**
 * One press and release at the same point draws a single dot. Both events share the pointer ID, so
 * they belong to the same stroke.
 */
function drawSignature() {
  const canvas = document.querySelector('#signature')!
  const touch = { bubbles: true, isPrimary: true, pointerId: 1, clientX: 20, clientY: 20 }
  canvas.dispatchEvent(new PointerEvent('pointerdown', { ...touch, buttons: 1 }))
  canvas.dispatchEvent(new PointerEvent('pointerup', touch))
}
/** Selects an agency for a district, accepts its agreement, and opens the signature field. */
async function openAgreement() {
  stubCanvas()
  await openApp('/addon/agency/pages/agencyTier/index')
  // Each level of the region needs its own confirmation: province, city, then district.
  await tapInOrder('区县代理', '浙江省', '确定', '杭州市', '确定', '滨江区', '确定')
  await tap('同意，并签字')
}

it('offers no agency for a province that already has an agent', async () => {
  await openApp(businessesPage)
  await tapInOrder('申请入驻', '区域代理', '确认', '区县代理')
  // The text lies inside the button, and only the button has the `disabled` property.
  const provinceWithAgent = (await see('江苏省')).closest('button')!
  expect(provinceWithAgent.disabled).toBe(true)
})

it('does not sell an agency if the member has cleared their signature', async () => {
  await openAgreement()
  drawSignature()
  const clearSignature = '重写'
  await tapInOrder(clearSignature, '确定并支付')
  await see('请先签名')
})

it('keeps the signature while the member uses another app', async () => {
  await openAgreement()
  drawSignature()
  returnToApp()
  await tap('确定并支付')
  // If the signature were lost on return, the page would ask for it here instead of going on to
  // the order.
  await see('提交订单')
})

it('opens the payment of an agency even if the orders of the member cannot be loaded', async () => {
  await openAgreement()
  drawSignature()
  // Set up after the agreement has opened, so it affects the search for an existing order when the
  // member goes on to pay. Its failure must not stop the purchase.
  answerRequests('shop/order?', async () => new Response('Internal Server Error', { status: 500 }))
  await tap('确定并支付')
  await see('提交订单')
})

it('does not apply for an agency if the member leaves while the signature is being uploaded', async () => {
  await openAgreement()
  drawSignature()
  const applications = recordRequests('saveBusiness')
  // The upload itself goes through, but its response is held back until the member has left. Only
  // then could the app go on to apply.
  const releaseUpload = delayResponse('file/image')
  await tap('确定并支付')
  await goBack()
  releaseUpload()
  const timeToApply = 100
  await sleep(timeToApply)
  // The same array is filled while requests are sent, so an application made during the pause
  // would appear in it.
  expect(applications).toEqual([])
})

it('leads to the unpaid order for an agency if the member signs the agreement again instead of paying', async () => {
  await openAgreement()
  // Keeps the address with its query, so that the agreement can be opened again for the same
  // district.
  const agreement = currentPage()
  drawSignature()
  await tapInOrder('确定并支付', '提交订单')
  await see('余额支付')

  await openApp(agreement)
  await tap('同意，并签字')
  drawSignature()
  await tap('确定并支付')
  // The second signature leads to the details of the existing order, and not to the form for a new
  // one.
  await waitForPage('/addon/saas_supply_chain/pages/payment/detail')
  await tap('去支付')
  await see('余额支付')
  expect(createdOrders()).toHaveLength(1)
})

it('creates an order for the agency even if there is an unpaid shop order whose goods have the same ID', async () => {
  const shopOrder = orders.list.find(
    ({ trade_type, status }) => trade_type === 'shop' && status === '1',
  )!
  const districtAgency = 9030
  // Gives the goods of the unpaid shop order the ID of the agency. An app that compared only this
  // ID would lead to the shop order instead of offering a new one.
  shopOrder.goods[0].sku_id = districtAgency
  await openAgreement()
  drawSignature()
  await tap('确定并支付')
  await see('提交订单')
})

it('sells an agency for the selected district, with a signed agreement', async () => {
  await openAgreement()
  drawSignature()
  await tapInOrder('确定并支付', '提交订单', '余额支付', '确认支付')
  await type('请输入支付密码', '123456')
  await tap('确认')
  await waitForPage('/addon/saas_supply_chain/pages/payment/result')
  const selectedDistrict = 330108
  // Applications are stored by member ID. The region is the code of the district, the lowest level
  // selected, and the signature is the path of the uploaded picture.
  expect(agency.applications[demoMember().member_id]).toMatchObject({
    region: selectedDistrict,
    sign: expect.stringContaining('upload/'),
  })
})

it('revokes the application for an agency that is under review', async () => {
  await openAppAs(members.underReview, businessesPage)
  await tapInOrder('市代理', '撤销')
  await confirmInDialog()
  await see('已撤销')
  await tapByLabel('返回')
  // Both pages show the same text, so the test waits for the list before it looks for the text
  // again.
  await waitForPage(businessesPage)
  await see('已撤销')
})

it('discards the selected city if the member selects a provincial agency instead', async () => {
  await openApp('/addon/agency/pages/agencyTier/index')
  await tapInOrder('市代理', '浙江省', '确定', '杭州市', '确定')
  await see('同意，并签字')
  await tapByLabel('返回')
  // Only a confirmation is needed, because the province is still selected from before.
  await tapInOrder('省代理', '确定')
  await see('同意，并签字')
  const provincialAgency = 901
  // The selection travels as JSON in the query. The province stays, while the city and the
  // district have to be reset to 0 and empty text.
  expect(JSON.parse(currentQuery().formData)).toMatchObject({
    goods_id: provincialAgency,
    province_name: '浙江省',
    city_id: 0,
    city_name: '',
    district_id: 0,
  })
})

it('lets a rejected agent correct the application', async () => {
  await openAppAs(members.rejected, businessesPage)
  await tap('未通过')
  await see('驳回原因')
  await tap('重新申请')
  await waitForPage(applicationForm)
  const { resultUrl, ...query } = currentQuery()
  expect(query).toMatchObject({ title: '修改', business_types: 'agent' })
  // The address has a query of its own and is encoded once more within the link, so it is still
  // encoded after `currentQuery`.
  expect(decodeURIComponent(resultUrl)).toBe('/addon/agency/pages/agencyTier/index?title=修改')
})

it('offers the management of an agency only after its approval', async () => {
  const management = '代理佣金'
  await openAppAs(members.provincialAgent, businessesPage)
  await tap('省代理')
  await see(management)

  await openAppAs(members.rejected, businessesPage)
  await tap('未通过')
  // Waits for the page of the rejected application first, since the absence of the management
  // would prove nothing on a page that is still loading.
  await see('驳回原因')
  await waitUntilGone(management)
})

const identityCheck = '/addon/merchant/pages/yswechatRealname/yswechatRealname'
it('shows a missing QR code as unavailable', async () => {
  await openApp(identityCheck)
  await see('暂未开放')
})

it('lists only the first three tutorials, and plays the selected one', async () => {
  const tutorials = ['教程一', '教程二', '教程三', '教程四'].map((title, index) => ({
    id: index + 1,
    title,
    content: `https://a.example/${index + 1}.mp4`,
  }))
  const [first, second, third, fourth] = tutorials
  // Answers with four tutorials, one more than the page may list.
  replyOnce('cms/article', { code: 1, data: { data: tutorials } })
  await openApp(identityCheck)
  for (const { title } of [first, second, third]) await see(title)
  // Checked after the first three are visible, when the fourth would be there as well.
  await waitUntilGone(fourth.title)

  await tap(second.title)
  await vi.waitFor(() => expect(document.querySelector('video')?.src).toBe(second.content))
})
