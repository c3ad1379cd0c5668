import { expect, it, vi } from 'vitest'
import { accounts, signIn } from '../sandbox/state/members'
import { idCard, realNameOf, realNames } from '../sandbox/state/realNames'
import { company } from '../sandbox/state/sellers'
import { newSupplier, supplierOf } from '../sandbox/state/suppliers'
import {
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
    { file: new File(['x'], 'photo.png', { type: 'image/png' }), url: 'blob:photo' },
  ],
}))

const area = '/addon/saas_supply_chain/pages'
const demo = { member_id: 1001, mobile: '13800138000' }
const newToken = () =>
  signIn(accounts.members.find(one => one.member_id === newSupplier.member_id)!)

/** Opens a page above the menu, so that there is a page to go back to. */
async function open(path: string, { isNew = false } = {}) {
  if (isNew) localStorage.setItem('app:wapToken', JSON.stringify(newToken()))
  await openApp(`${area}/message/message`, { signedIn: !isNew })
  await see('供应链入驻协议')
  await (await import('@/platform/pages')).navigateTo(`${area}/${path}`)
}
async function tapAll(...texts: string[]) {
  for (const text of texts) {
    await tap(text)
    await sleep(30)
  }
}
const field = (placeholder: string) =>
  document.querySelector<HTMLInputElement>(`[placeholder*="${placeholder}"]`)
const holds = (placeholder: string, value: string) =>
  vi.waitFor(() => expect(field(placeholder)?.value).toBe(value), 8000)
const tapLabelled = async (label: string) =>
  tap([...document.querySelectorAll(`[aria-label="${label}"]`)].at(-1)!)
async function chooseBranch() {
  await tapAll('开户地区', '浙江省', '宁波市')
  await see('请输入银行卡')
  await type('例如', '建设')
  await tap('查询')
  await waitUntilGone('请输入银行卡')
  await tapAll('开户行名称', '中国建设银行宁波市人民路支行')
}

it("verifies the identity of the link's member with both sides of the ID card, only once even if the response is lost", async () => {
  await open(`realname/realname?certificate_type=individual&token=${newToken()}`)
  await see('是否以该会员的身份打开')
  await tapAll('确定', '上传身份证正面照', '上传身份证背面照')
  await holds('请输入身份证号码', idCard.num)
  await type('请输入职业', '厨师')
  await tap('立即实名')
  await see('请填写完整信息')
  expect(document.activeElement!.textContent).toContain('所在区域')

  await tapAll('所在区域', '浙江省', '杭州市', '西湖区')
  await tapLabelled('删除')
  loseResponseOnce('realNameSave')
  await tap('立即实名')
  await waitForPage(`${area}/message/message`)
  expect(realNames.list.filter(one => one.member_id === newSupplier.member_id)).toMatchObject([
    {
      id_card: idCard.num,
      sex: '2',
      failure_time: idCard.end_date,
      area_id: 330106,
      back_image: expect.stringContaining('upload/'),
    },
  ])
})

it('edits a stored identity only after it has loaded, and then opens the requested page', async () => {
  refuseOnce('getRealNameInfo', '系统繁忙')
  await open(
    `realname/realname?certificate_type=individual&ifreturn=1&url=${encodeURIComponent(`${area}/forewarning/forewarning?tipPersent=40`)}`,
  )
  await see('系统繁忙')
  await waitUntilGone('立即实名')
  await tap('重试')
  await see('浙江省杭州市西湖区')
  await type('请输入职业', '厨师')
  // This city has no districts.
  await tapAll('所在区域', '广东省', '东莞市')
  await see('广东省东莞市')
  await tap('立即实名')
  await waitForPage(`${area}/forewarning/forewarning?tipPersent=40`)
  expect(realNameOf(demo, 'individual')).toMatchObject({
    id: 1,
    real_name: idCard.name,
    occupation: '厨师',
    city_id: 441900,
    area_id: 0,
  })
})

it('guides a new supplier from the qualification to a wallet with a bank card', async () => {
  // The form must appear even if the server refuses to return a missing record.
  refuseOnce('merchantInfo', '暂无资质', 1)
  await open('pursesign/pursesign', { isNew: true })
  await type('实名一致', newSupplier.mobile)
  await tap('开通企业钱包')
  await see('温馨提醒')
  await tap('确定')
  await see('请先完成资质认证')

  await open('aptitude/aptitude?type=0', { isNew: true })
  await tap('上传营业执照')
  await holds('请输入营业执照名称', '杭州岚栖食品有限公司')
  await tap('下一步')
  await see('请输入完整信息')
  expect(document.activeElement).toBe(field('请输入对公账户卡号'))
  await type('请输入对公账户卡号', '6222000000000000')
  await tap('下一步')
  await vi.waitFor(() => expect(document.activeElement!.textContent).toContain('开户地区'))
  await chooseBranch()
  await tapAll('结束时间', '确认', '请上传对公开户照片')
  await tap('下一步')
  await see('主体信息匹配')
  await tapAll('确认', '上传身份证正面照', '上传身份证背面照')
  await type('实名一致', '138')
  await tap('提交')
  await see('法人手机号格式不正确')
  await type('实名一致', newSupplier.mobile)
  // Going back leads to the first step, and keeps the input.
  await tapLabelled('返回')
  await see('统一社会信用代码')
  await tapAll('下一步', '确认')
  await see('证件照片')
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
  await open('aptitude/aptitude?type=0', { isNew: true })
  await see('审核中')
  supplierOf(newSupplier).account.status = 2
  await open('aptitude/aptitude', { isNew: true })
  await see('审核通过')

  await open('pursesign/pursesign', { isNew: true })
  await type('实名一致', newSupplier.mobile)
  refuseOnce('register_qwallet', '姓名&证件=不符 100%')
  await tap('开通企业钱包')
  await see('温馨提醒')
  await tap('确定')
  await see('注册失败')
  await see('姓名&证件=不符 100%')
  await tap('重新钱包注册')
  await waitForPage(`${area}/pursesign/pursesign`)
  await tap('开通企业钱包')
  await see('温馨提醒')
  await tap('确定')
  await see('绑定企业钱包成功')

  await open('pursesign/bindingcard', { isNew: true })
  await type('请输入对公账户户名', '杭州岚栖食品有限公司')
  await tap('立即绑定')
  await vi.waitFor(() => expect(document.activeElement!.textContent).toContain('开户地区'))
  await chooseBranch()
  await tapAll('立即绑定', '已确定')
  await see('账户户名与卡号不匹配')
  await tap('重新操作')
  await type('请输入对公账户卡号', '6222000000001234')
  loseResponseOnce('bind_card')
  await tapAll('立即绑定', '已确定')
  await see('6222000000001234')
  await tapLabelled('返回')
  await waitForPage(`${area}/message/message`)
}, 60000)

it('tops up at least 200 with a password and a code, and never twice after a lost response', async () => {
  await open('topup/topup?dcp=1')
  await see('DCP余额：1288.5元')
  await type('请输入金额', '199.99')
  await tap('确定')
  await see('最低充值金额200')
  await type('请输入金额', '200')
  await tap('确定')
  await type('请输入支付密码', '000000')
  await type('请输入授权码', '1234')
  await tap('确认')
  await see('支付密码错误')
  await tapLabelled('关闭')
  await holds('请输入支付密码', '')
  await waitUntilGone('充值DCP')

  await tap('确定')
  await type('请输入支付密码', '123456')
  await type('请输入授权码', '1234')
  loseResponseOnce('payDcpMoney')
  await tapAll('确认', '去查看')
  await see('+200.00')
  await tapLabelled('返回')
  await see('DCP余额：1488.5元')
  await tap('确认')
  await see('再次提交可能重复扣费')
})

it('shows entries of the BAC ledger with the sign of their type', async () => {
  await open('bacdetail/bacdetail')
  for (const text of ['+250.00', '-18.25', '注销退回', '-60.00']) await see(text)
})

it('shows a new warning level after a return and a reload, and the old one if the change is refused', async () => {
  await openApp('/app/pages/index/diy?id=111')
  await tap('抵扣预警')
  refuseOnce('saas_supply_chain/tipPersent', '暂不可修改', 1)
  await tapAll('预警通知', '60%')
  await see('暂不可修改')
  await waitUntilGone('60%')
  await tapAll('预警通知', '40%')
  await see('切换比例成功')
  expect(supplierOf(demo).warningLevel).toBe('40%')
  await waitForPage(`${area}/forewarning/forewarning?tipPersent=40`)
  await tapLabelled('返回')
  await waitUntilGone('预警通知')
  // Wait until the stored link to this page contains the new level.
  await vi.waitFor(() => expect(JSON.stringify(localStorage)).toContain('tipPersent=40'))
  await tap('抵扣预警')
  await waitForPage(`${area}/forewarning/forewarning?tipPersent=40`)

  // The link is also updated if the member leaves the page before the response.
  const answerNow = delayRequest('saas_supply_chain/tipPersent')
  await tapAll('预警通知', '60%')
  await tapLabelled('返回')
  await waitUntilGone('预警通知')
  answerNow()
  await vi.waitFor(() => expect(JSON.stringify(localStorage)).toContain('tipPersent=60'))
  await tap('抵扣预警')
  await waitForPage(`${area}/forewarning/forewarning?tipPersent=60`)
})

it.each([
  { isNew: false, type: 1 },
  { isNew: true, type: 2 },
])(
  "changes the supplier's name, and offers another type only before the review: %o",
  async ({ isNew, type: entryType }) => {
    await open('message/messagedata', { isNew })
    const { account } = supplierOf(isNew ? newSupplier : demo)
    const { logo } = account
    await type('请输入供应链名称', '山野鲜货')
    if (logo) await tapLabelled('删除')
    await tapAll(isNew ? '个体工商户' : '入驻类型')
    expect(!!document.querySelector('.van-picker')).toBe(isNew)
    const answerNow = delayRequest('updateApply')
    await tapAll('信息变更')
    await type('请输入供应链名称', '山野鲜货行')
    answerNow()
    await see('更改成功')
    expect(account).toMatchObject({ name: '山野鲜货', logo, type: entryType })
    // Wait until the record has reloaded, which must not replace the new input.
    await sleep(100)
    await holds('请输入供应链名称', '山野鲜货行')
  },
)

it.each([
  { seller: 'supply', Status: '200', line: company.CreditCode, pictures: 3 },
  { seller: 'locallife', Status: '201', line: '自动读取', pictures: 1 },
])(
  'shows a licence, and registry data only if the company is known there: %o',
  async ({ seller, Status, line, pictures }) => {
    const replies: Record<string, object> = {
      getBusinessLicenseInfo: {
        business_name: company.Name,
        business_licence: 'a.png',
        license_img: 'b.png,c.png',
      },
      corporate_information: { Status, Result: company },
    }
    const answer = fetch
    vi.stubGlobal('fetch', async (url: string, init?: RequestInit) => {
      const data = replies[url.split('?')[0].split('/').at(-1)!]
      return data ? Response.json({ code: 1, data }) : answer(url, init)
    })
    await open(`shop/shop_certification/shop_certification?business_type=${seller}`)
    await tapAll(company.Name)
    await see(`统一编码${line}`)
    expect(document.querySelectorAll('[aria-label^=查看第]')).toHaveLength(pictures)
  },
)

it('searches the categories of the selected level, and stores the search term', async () => {
  await open('category/category')
  await tap('二级类目')
  await see('茶饮')
  field('类目搜索')!.dispatchEvent(new Event('focusin', { bubbles: true }))
  await see('搜索历史')
  await type('类目搜索', '鞋')
  field('类目搜索')!.dispatchEvent(new Event('focusout', { bubbles: true }))
  await see('鞋包 二级')
  await waitUntilGone('茶饮')
  await waitUntilGone('一级类目')
  expect(localStorage['app:history']).toBe('["鞋"]')
})
