import { getMerchantStatus, type OnboardingStatus, type SellerType } from '@/api/seller'
import { sendOnce } from '@/hooks/useSubmit'
import { showToast } from '@/platform/messages'
import { carried } from '@/utils/address'
import { openPage } from '@/utils/navigation'
import type { Rule } from '@/utils/rules'
import { isChineseName } from '@/utils/text'

/** What a supplier and a store are called, and where each finds its pages. */
export const sellerKinds = {
  supply: {
    name: '供应链',
    entry: '/addon/saas_supply_chain/pages/entryPage/index',
    form: '/addon/saas_supply_chain/pages/enter/enter',
    review: '/addon/saas_supply_chain/pages/audit/audit',
    home: '/addon/saas_supply_chain/pages/manage/manage',
  },
  locallife: {
    name: '门店',
    entry: '/addon/saas_supply_chain/pages/shop/entryPage/index',
    form: '/addon/saas_supply_chain/pages/shop/enter/enter',
    review: '/addon/saas_supply_chain/pages/shop/audit/audit',
    home: '/addon/saas_supply_chain/pages/shop/shop_manage/shop_manage',
  },
} as const

/** Nothing is left to do: the seller's home is open. */
export const isSigned = (onboarding: OnboardingStatus | null) =>
  [onboarding?.status, onboarding?.examine_status, onboarding?.sign_status].every(
    value => Number(value) === 2,
  )

export const defaultLogo = '/static/saas_supply_chain/mrlogo.png'
export const sellerPicture = (name: string) => carried(`/static/saas_supply_chain/${name}.png`)

export const openMemberTab = () => openPage({ url: '/addon/shop/pages/member/index' })
export const openAgreement = (id?: number) =>
  openPage({ url: '/addon/saas_supply_chain/pages/agreement/agreement', param: { id } })

/** Start values, with what the server has in their place. */
export const filledFrom = <Form extends object>(
  start: Form,
  stored: object | null | undefined,
  keys = Object.keys(stored ?? {}),
): Form => ({
  ...start,
  ...Object.fromEntries(
    Object.entries(stored ?? {}).filter(([key, value]) => keys.includes(key) && value !== null),
  ),
})

export const contactRules = (
  name: string,
  { phone, mobile_code }: { phone: string; mobile_code: string },
): Rule[] => [
  [isChineseName(name), '联系姓名只支持中文'],
  [phone, '请输入联系方式'],
  [mobile_code, '请输入验证码'],
]

/** The three steps, by what the server marks once it has the record of each. */
const steps = {
  入驻信息: 'business_status',
  资质信息: 'business_licence_status',
  入件信息: 'apply_add_status',
} as const
type Step = keyof typeof steps

/** Counted from 1, as the form's `index`; 0: the server has all three. */
export async function missingStep(type: SellerType) {
  const { data } = await getMerchantStatus(type)
  return { data, index: Object.values(steps).findIndex(flag => !Number(data?.[flag])) + 1 }
}

/** A record with an id is only overwritten. One without is made, and the server tells whether it was. */
export function saveRecord(
  type: SellerType,
  step: Step,
  record: { id: unknown },
  send: () => Promise<unknown>,
) {
  const { name, entry } = sellerKinds[type]
  const ask = async () => Number((await getMerchantStatus(type)).data?.[steps[step]])
  // The entry opens the next step. What has not arrived stays as it was filled in.
  const seenAt = async () =>
    (await ask()) ? openPage({ url: entry }) : showToast('尚未收到您的资料，请重新提交')
  return record.id ? send() : sendOnce(send, { what: name + step, seenAt, ask, sent: record })
}

/** `saveRecord` for a step that stays open after its save. The reply names no id, so a further save asks for it first. */
export function recordSaver(
  type: SellerType,
  step: Step,
  getStored: () => Promise<{ data: { id: number | string } | null }>,
) {
  let isSaved = false
  return async (record: { id: number | string }, send: () => Promise<unknown>) => {
    if (isSaved && !record.id) record.id = (await getStored()).data?.id ?? ''
    await saveRecord(type, step, record, send)
    isSaved = true
  }
}
