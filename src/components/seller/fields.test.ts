import { expect, it, vi } from 'vitest'
import { h, reactive, type VNode } from 'vue'
import type { AreaSource } from '@/api/area'
import { messageState } from '@/platform/messages'
import { pageStack } from '@/platform/pages'
import { connectSession, session } from '@/request/client'
import { see, waitUntilGone, tap, type } from '../../../tests/app'
import { createManualRequest, runOnPage, flushPromises } from '../../../tests/hook'
import AreaSelect from '../address/area-select.vue'
import BackOfficeAccounts from './back-office-accounts.vue'
import { loginsText } from './backOffice'
import BankLookup from './bank-lookup.vue'
import { findBanks, localLifeRegions, regionModel } from './lookups'
import OpeningBankFields from './opening-bank-fields.vue'
import RegionField from './region-field.vue'

connectSession({ ...session, partnerToken: () => 'demo-1001-' })

function draw(content: () => VNode) {
  runOnPage(Object, content)
  // There is no running app whose history the popups could modify.
  pageStack.value = []
}
const model = (name: string, record: Record<string, any>, key = name) => ({
  [name]: record[key],
  [`onUpdate:${name}`]: (value: unknown) => (record[key] = value),
})
async function tapAll(...texts: string[]) {
  for (const text of texts) {
    await tap(text)
    await flushPromises()
  }
}
const dismiss = async () => {
  await tap(document.querySelector('.van-overlay')!)
  await flushPromises()
}

const stored = {
  province_id: '330000',
  city_id: '330100',
  area_id: '330106',
  province_name: '浙江省',
  city_name: '杭州市',
  area_name: '西湖区',
}
function drawRegion(source: AreaSource) {
  const form = reactive({ ...stored })
  const region = regionModel(form, { none: '' })
  draw(() => h(RegionField, { label: '所在区域', source, ...model('modelValue', region, 'value') }))
  return form
}

it('keeps the stored region until a new one is complete: with a district, or with a city that has no districts', async () => {
  const form = drawRegion(localLifeRegions)
  await tapAll('所在区域', '江苏省', '南京市')
  await see('所在地区县')
  await dismiss()
  expect(form).toEqual(stored)

  await tapAll('所在区域')
  await see('西湖区')
  await waitUntilGone('南京市')
  await tapAll('广东省', '东莞市')
  await vi.waitFor(() =>
    expect(form).toEqual({
      province_id: 440000,
      city_id: 441900,
      area_id: '',
      province_name: '广东省',
      city_name: '东莞市',
      area_name: '',
    }),
  )
})

it('ignores area lists that arrive after another selection or after the picker has closed', async () => {
  const { request, calls } = createManualRequest()
  const form = drawRegion(request)
  await tapAll('所在区域')
  const [, districts, provinces] = calls
  await provinces.resolve([{ id: 320000, name: '江苏省' }])
  await tapAll('江苏省')
  await districts.resolve([{ id: 330106, name: '西湖区' }])
  await waitUntilGone('请选择')
  await dismiss()
  await calls[3].resolve([])
  expect(form).toEqual(stored)
})

it('opens the next level only on "确定", rejects unavailable areas, and ends at the given depth', async () => {
  const state = reactive({ show: false, depth: 2 as 1 | 2 })
  const onComplete = vi.fn()
  const source: AreaSource = async ({ province }) =>
    province
      ? [
          { id: 11, name: '甲市', isTaken: true },
          { id: 12, name: '乙市' },
        ]
      : [{ id: 1, name: '甲省' }]
  draw(() =>
    h(AreaSelect, {
      source,
      needsConfirmation: true,
      depth: state.depth,
      onComplete,
      ...model('show', state),
    }),
  )
  state.show = true
  await see('甲省')
  await tapAll('甲省')
  await see('所在地区省')
  await tapAll('确定', '甲市', '确定')
  expect(messageState.toast?.title).toBe('请选择城市')
  await tapAll('乙市', '确定')
  expect(onComplete.mock.calls).toEqual([
    [{ province: { id: 1, name: '甲省' }, city: { id: 12, name: '乙市' } }],
  ])

  Object.assign(state, { show: true, depth: 1 })
  await flushPromises()
  await tapAll('确定')
  expect(onComplete).toHaveBeenLastCalledWith({ province: { id: 1, name: '甲省' } })
})

it('finds the branches of the selected bank, and clears the branch when the bank changes', async () => {
  const form = reactive({ bank: '', code: '', name: '' })
  draw(() =>
    h(BankLookup, {
      label: '开户行名称',
      search: (word: string) => findBanks(form.bank, word),
      prerequisites: [[form.bank, '请选择银行卡类型']],
      dependsOn: [form.bank],
      ...model('code', form),
      ...model('name', form),
    }),
  )
  const search = async (word: string) => {
    await type('请输入银行卡类型', word)
    await tap(document.querySelector('[aria-label=搜索]')!)
  }
  await tapAll('开户行名称')
  expect(messageState.toast?.title).toBe('请选择银行卡类型')

  form.bank = '308'
  await flushPromises()
  await tapAll('开户行名称')
  await search('工商')
  await see('暂无数据')
  await search('深圳')
  await tapAll('招商银行深圳市人民路支行')
  expect(form).toEqual({ bank: '308', code: '308440300002', name: '招商银行深圳市人民路支行' })

  // A stored record sets the bank and the branch at once, so the branch must stay.
  Object.assign(form, { bank: '102', code: '1021', name: '工行某支行' })
  await flushPromises()
  expect(form.code).toBe('1021')
  form.bank = '105'
  await flushPromises()
  expect(form).toEqual({ bank: '105', code: '', name: '' })

  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('offline')))
  await tapAll('开户行名称')
  await see('点击重试')
})

it("requests a city's branches once and filters them while the member types", async () => {
  const form = reactive({ region: {}, code: '', name: '' })
  draw(() =>
    h(OpeningBankFields, {
      ...model('code', form),
      ...model('name', form),
      ...model('region', form),
    } as any),
  )
  await tapAll('开户地区', '浙江省', '宁波市', '查询')
  expect(messageState.toast?.title).toBe('请输入银行')
  await type('例如', '建行')
  await tapAll('查询')
  expect(messageState.toast?.title).toBe('当前暂无支持的开户行')
  await type('例如', '建设')
  await tapAll('查询')
  await waitUntilGone('请输入银行卡')
  await tapAll('开户行名称')
  await type('搜索开户行', '建国')
  await waitUntilGone('人民路')
  await type('搜索开户行', '路')
  await tapAll('中国建设银行宁波市人民路支行')
  expect(form.code).toBe('105330200002')

  await tapAll('开户地区', '温州市', '取消', '开户行名称')
  expect([form.code, form.name, messageState.toast?.title]).toEqual([
    '',
    '',
    '当前暂无支持的开户行',
  ])
})

it('reveals a password only on a tap, and copies the accounts without passwords', async () => {
  const logins = {
    login_url: 'https://a.example',
    data: ['甲', '乙'].map((user_account, at) => ({ user_account, user_password: `secret${at}` })),
  }
  draw(() => h(BackOfficeAccounts, { logins, seller: 'supply' }))
  await tap(document.querySelectorAll('[aria-label=显示密码]')[1])
  await see('密码2：secret1')
  expect(document.body.innerHTML).not.toContain('secret0')
  expect(loginsText('supply', logins)).toBe(
    '供应链后台：https://a.example\n\n账号1：甲\n账号2：乙\n',
  )
})
