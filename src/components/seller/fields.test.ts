import { expect, it, vi } from 'vitest'
import { h, reactive, type VNode } from 'vue'
import type { AreaSource } from '@/api/area'
import { messageState } from '@/platform/messages'
import { pageStack } from '@/platform/pages'
import { connectSession, session } from '@/request/client'
import { see, waitUntilGone, tap, tapInOrder, type } from '../../../tests/app'
import { createManualRequest, runOnPage, flushPromises } from '../../../tests/hook'
import AreaSelect from '../address/area-select.vue'
import BackOfficeAccounts from './back-office-accounts.vue'
import { loginsText } from './backOffice'
import BankLookup from './bank-lookup.vue'
import { findBanks, localLifeRegions, regionModel } from './lookups'
import OpeningBankFields from './opening-bank-fields.vue'
import RegionField from './region-field.vue'

connectSession({ ...session, partnerToken: () => 'demo-1001-' })

function render(content: () => VNode) {
  runOnPage(Object, content)
  // With an open page, popups would add an entry to the app's history, but no app is running here.
  pageStack.value = []
}
/** Returns the props that `v-model` would pass to bind a component to a field of the record. */
const bindModel = (name: string, record: Record<string, any>, field = name) => ({
  [name]: record[field],
  [`onUpdate:${name}`]: (value: unknown) => (record[field] = value),
})
async function closePopup() {
  await tap(document.querySelector('.van-overlay')!)
  await flushPromises()
}

const storedRegion = {
  province_id: '330000',
  city_id: '330100',
  area_id: '330106',
  province_name: '浙江省',
  city_name: '杭州市',
  area_name: '西湖区',
}
/** Renders a region field whose form contains `storedRegion`. Returns the form. */
function renderRegionField(source: AreaSource) {
  const form = reactive({ ...storedRegion })
  const region = regionModel(form, { none: '' })
  render(() =>
    h(RegionField, { label: '所在区域', source, ...bindModel('modelValue', region, 'value') }),
  )
  return form
}

it('keeps the stored region if the picker is closed before a district is selected', async () => {
  const form = renderRegionField(localLifeRegions)
  await tapInOrder('所在区域', '江苏省', '南京市')
  const titleOfDistricts = '所在地区县'
  await see(titleOfDistricts)
  await closePopup()
  expect(form).toEqual(storedRegion)

  // The picker shows the stored region when it opens again.
  await tap('所在区域')
  await see(storedRegion.area_name)
  await waitUntilGone('南京市')
})

it('completes a region without a district if the selected city has none', async () => {
  const form = renderRegionField(localLifeRegions)
  const cityWithoutDistricts = '东莞市'
  await tapInOrder('所在区域', '广东省', cityWithoutDistricts)
  await vi.waitFor(() =>
    expect(form).toEqual({
      province_id: 440000,
      city_id: 441900,
      area_id: '',
      province_name: '广东省',
      city_name: cityWithoutDistricts,
      area_name: '',
    }),
  )
})

/** Selects another province while the districts of the stored city are still loading. */
async function selectProvinceWhileLoading() {
  const { request, calls } = createManualRequest()
  const form = renderRegionField(request)
  const findRequest = (areaAbove?: string) =>
    calls.find(({ parameters: [{ province, city }] }) => (city ?? province)?.name === areaAbove)!
  await tap('所在区域')
  await flushPromises()
  const newProvince = { id: 320000, name: '江苏省' }
  await findRequest().resolve([newProvince])
  await tap(newProvince.name)
  await flushPromises()
  return {
    form,
    citiesRequest: findRequest(newProvince.name),
    oldDistrictsRequest: findRequest(storedRegion.city_name),
  }
}

it('ignores the districts of a city whose province is no longer selected', async () => {
  const { oldDistrictsRequest } = await selectProvinceWhileLoading()
  await oldDistrictsRequest.resolve([{ id: 330106, name: '西湖区' }])
  const tabForDistricts = '请选择'
  await waitUntilGone(tabForDistricts)
})

it('keeps the stored region if the picker was closed before the cities arrive', async () => {
  const { form, citiesRequest } = await selectProvinceWhileLoading()
  await closePopup()
  // If the picker were still open, a province without cities would complete the selection.
  await citiesRequest.resolve([])
  expect(form).toEqual(storedRegion)
})

const provinceA = { id: 1, name: '甲省' }
const cityB = { id: 12, name: '乙市' }
/** Opens a popup in which each selected area must be confirmed with "确定". */
async function openConfirmedSelect(depth: 1 | 2) {
  const cities = [{ id: 11, name: '不可选的市', isTaken: true }, cityB]
  const source: AreaSource = async ({ province }) => (province ? cities : [provinceA])
  const popup = reactive({ show: false })
  const onComplete = vi.fn()
  render(() =>
    h(AreaSelect, {
      source,
      needsConfirmation: true,
      depth,
      onComplete,
      ...bindModel('show', popup),
    }),
  )
  popup.show = true
  await see(provinceA.name)
  return onComplete
}

it('only marks a tapped area, and opens the next level on "确定"', async () => {
  await openConfirmedSelect(2)
  const [provinceTitle, cityTitle] = ['所在地区省', '所在地区市']
  await tap(provinceA.name)
  await flushPromises()
  await see(provinceTitle)
  await tap('确定')
  await see(cityTitle)
})

it('does not select an unavailable area', async () => {
  const onComplete = await openConfirmedSelect(2)
  await tapInOrder(provinceA.name, '确定', '不可选的市', '确定')
  expect(messageState.toast?.title).toBe('请选择城市')
  expect(onComplete).not.toHaveBeenCalled()
})

it.each([
  { depth: 1, taps: [provinceA.name, '确定'], selection: { province: provinceA } },
  {
    depth: 2,
    taps: [provinceA.name, '确定', cityB.name, '确定'],
    selection: { province: provinceA, city: cityB },
  },
] as const)(
  'passes on the selected areas once the last of $depth levels is confirmed',
  async ({ depth, taps, selection }) => {
    const onComplete = await openConfirmedSelect(depth)
    await tapInOrder(...taps)
    expect(onComplete).toHaveBeenCalledExactlyOnceWith(selection)
  },
)

const [merchantsBank, industrialBank] = ['308', '102']

/**
 * Renders the field for a bank's branch, in a form that may contain a bank and a branch already.
 * Returns the form.
 */
function renderBranchField(values: { bank?: string; code?: string; name?: string } = {}) {
  const form = reactive({ bank: '', code: '', name: '', ...values })
  render(() =>
    h(BankLookup, {
      label: '开户行名称',
      search: (keyword: string) => findBanks(form.bank, keyword),
      prerequisites: [[form.bank, '请选择银行卡类型']],
      dependsOn: [form.bank],
      ...bindModel('code', form),
      ...bindModel('name', form),
    }),
  )
  return form
}

it('requires a bank before its branches can be searched', async () => {
  renderBranchField()
  await tap('开户行名称')
  expect(messageState.toast?.title).toBe('请选择银行卡类型')
})

it('finds branches of the selected bank only, by keyword', async () => {
  const form = renderBranchField({ bank: merchantsBank })
  await tap('开户行名称')
  const search = async (keyword: string) => {
    await type('请输入银行卡类型', keyword)
    await tap(document.querySelector('[aria-label=搜索]')!)
  }
  const nameOfOtherBank = '工商'
  await search(nameOfOtherBank)
  await see('暂无数据')

  await search('深圳')
  const branch = '招商银行深圳市人民路支行'
  await tap(branch)
  expect(form).toEqual({ bank: merchantsBank, code: '308440300002', name: branch })
})

const storedBranch = { bank: merchantsBank, code: '3081', name: '招行某支行' }

it('clears the branch when another bank is selected', async () => {
  const form = renderBranchField(storedBranch)
  form.bank = industrialBank
  await flushPromises()
  expect(form).toEqual({ bank: industrialBank, code: '', name: '' })
})

it('keeps the branch if a loaded record replaces the bank and the branch at once', async () => {
  const form = renderBranchField(storedBranch)
  const loadedRecord = { bank: industrialBank, code: '1021', name: '工行某支行' }
  Object.assign(form, loadedRecord)
  await flushPromises()
  expect(form).toEqual(loadedRecord)
})

it('offers to retry a search for branches that got no response', async () => {
  renderBranchField({ bank: merchantsBank })
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('offline')))
  await tap('开户行名称')
  await see('点击重试')
})

/** Renders the fields for a city and a branch in it, and selects 宁波市. */
async function selectCityOfBank() {
  const form = reactive({ region: {}, code: '', name: '' })
  render(() =>
    h(OpeningBankFields, {
      field: 'bank',
      ...bindModel('code', form),
      ...bindModel('name', form),
      ...bindModel('region', form),
    } as any),
  )
  const request = vi.spyOn(globalThis, 'fetch')
  const countBranchRequests = () =>
    request.mock.calls.filter(([url]) => String(url).includes('openBankQuery')).length
  await tapInOrder('开户地区', '浙江省', '宁波市')
  return { form, countBranchRequests }
}
/**
 * Searches the selected city for branches of a bank. Uses the dialog that opened when the city was
 * selected.
 */
async function searchBranches(bank: string) {
  await type('例如', bank)
  await tap('查询')
  await flushPromises()
}

it('keeps asking for the name of the bank until the server finds branches in the selected city', async () => {
  const { countBranchRequests } = await selectCityOfBank()
  await tap('查询')
  await flushPromises()
  expect(messageState.toast?.title).toBe('请输入银行')
  expect(countBranchRequests()).toBe(0)

  // The server finds no branches for this short name.
  await searchBranches('建行')
  expect(messageState.toast?.title).toBe('当前暂无支持的开户行')
  const dialogTitle = '请输入银行卡'
  await see(dialogTitle)
  await searchBranches('建设')
  await waitUntilGone(dialogTitle)
  expect(countBranchRequests()).toBe(2)
})

it('filters the branches of the city while the member types, without further requests', async () => {
  const { form, countBranchRequests } = await selectCityOfBank()
  await searchBranches('建设')
  await tap('开户行名称')
  await type('搜索开户行', '建国')
  await waitUntilGone('人民路')
  await type('搜索开户行', '路')
  const branch = '中国建设银行宁波市人民路支行'
  await tap(branch)
  expect(form).toMatchObject({ code: '105330200002', name: branch })
  expect(countBranchRequests()).toBe(1)
})

it('clears the branch when the city changes, and asks for the bank again before it offers branches', async () => {
  const { form } = await selectCityOfBank()
  await searchBranches('建设')
  const branch = '中国建设银行宁波市人民路支行'
  await tapInOrder('开户行名称', branch)
  expect(form.name).toBe(branch)

  // Selecting another city opens the dialog that asks for the bank. The member cancels it.
  const bankDialogTitle = '请输入银行卡'
  await tapInOrder('开户地区', '温州市', '取消')
  await waitUntilGone(bankDialogTitle)
  expect(form).toMatchObject({ code: '', name: '' })

  // The row for the branch opens the same dialog again.
  await tap('开户行名称')
  await see(bankDialogTitle)
})

const logins = {
  login_url: 'https://a.example',
  data: [
    { user_account: '甲', user_password: 'secret1' },
    { user_account: '乙', user_password: 'secret2' },
  ],
}

it('reveals only the password whose button is tapped', async () => {
  render(() => h(BackOfficeAccounts, { logins, sellerType: 'supply' }))
  expect(document.body.innerHTML).not.toContain('secret')
  const showButtons = document.querySelectorAll('[aria-label=显示密码]')
  await tap(showButtons[1])
  await see('密码2：secret2')
  expect(document.body.innerHTML).not.toContain('secret1')
})

it('copies the accounts without their passwords', () => {
  expect(loginsText('supply', logins)).toBe(
    '供应链后台：https://a.example\n\n账号1：甲\n账号2：乙\n',
  )
})
