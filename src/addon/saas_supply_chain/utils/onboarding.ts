import { getMerchantStatus, type OnboardingStatus, type SellerType } from '@/api/seller'
import { sendOnce } from '@/hooks/useSubmit'
import { showToast } from '@/platform/messages'
import { carried } from '@/utils/address'
import { openPage } from '@/utils/navigation'
import type { Rule } from '@/utils/rules'
import { isChineseName } from '@/utils/text'

/** Names and pages of the two kinds of sellers: suppliers and stores. */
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

/** Returns whether the onboarding is complete, so that the seller's home page is available. */
export const isSigned = (onboarding: OnboardingStatus | null) =>
  [onboarding?.status, onboarding?.examine_status, onboarding?.sign_status].every(
    value => Number(value) === 2,
  )

export const defaultLogo = '/static/saas_supply_chain/mrlogo.png'
export const sellerPicture = (name: string) => carried(`/static/saas_supply_chain/${name}.png`)

export const openMemberTab = () => openPage({ url: '/addon/shop/pages/member/index' })
export const openAgreement = (id?: number) =>
  openPage({ url: '/addon/saas_supply_chain/pages/agreement/agreement', param: { id } })

/** Returns the start values, overwritten with the stored ones. */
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

/** The three steps, each with the flag that the server sets once it has the record. */
const steps = {
  入驻信息: 'business_status',
  资质信息: 'business_licence_status',
  入件信息: 'apply_add_status',
} as const
type Step = keyof typeof steps

/**
 * Finds the first step whose record is missing. `index` starts at 1, as in the form's query; 0
 * means that none is missing.
 */
export async function missingStep(type: SellerType) {
  const { data } = await getMerchantStatus(type)
  return { data, index: Object.values(steps).findIndex(flag => !Number(data?.[flag])) + 1 }
}

/**
 * Saves the record of a step. Repeating an update (with an ID) is harmless. A new record could be
 * created twice, so an unconfirmed one is looked up on the server.
 */
export function saveRecord(
  type: SellerType,
  step: Step,
  record: { id: unknown },
  send: () => Promise<unknown>,
) {
  const { name, entry } = sellerKinds[type]
  const ask = async () => Number((await getMerchantStatus(type)).data?.[steps[step]])
  // If the record has arrived, the entry page opens the next step. Otherwise the form keeps its
  // input.
  const seenAt = async () =>
    (await ask()) ? openPage({ url: entry }) : showToast('尚未收到您的资料，请重新提交')
  return record.id
    ? send()
    : sendOnce(send, { label: name + step, seenAt, findReply: ask, payload: record })
}

/**
 * Like `saveRecord`, for a step that stays open after saving. The reply contains no ID, so the next
 * save looks it up first.
 */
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
