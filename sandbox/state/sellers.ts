import type {
  BackOfficeLogins,
  BusinessType,
  CompanyLookupResult,
  OnboardingStatus,
  SettlementCardInfo,
  StoreApplication,
} from '../../src/api/seller'
import { addSeed, daysAgo, seeded } from '../basics'
import { picture } from '../pictures'
import { banks, branches } from './banks'
import { accounts, addMember, type Member } from './members'
import { idCard } from './realNames'

type Owner = Pick<Member, 'member_id'>

// ---- businesses of a member and the progress of their onboarding ----

/**
 * The onboarding of a member for one type of business, created when the first step is saved. An
 * agent's onboarding has no steps. Its `status` is 4 after the application was revoked.
 */
export interface Onboarding extends OnboardingStatus {
  id: number
  member_id: number
  business_type: BusinessType
  name: string
  business_no: string
  merchant_manage_no: string
  /** Unix times; 0 if the event has not happened yet. */
  create_time: number
  examine_time: number
  sign_end_time: number
}

/** State before the first step. `status` stays 0 until a review begins. */
export const initialOnboarding: OnboardingStatus = {
  business_status: '0',
  business_licence_status: '0',
  apply_add_status: '0',
  status: 0,
  examine_status: 1,
  sign_status: 1,
  self_examine_err_msg: '',
}
/** Fields that show whether a step is complete. */
const steps = {
  application: 'business_status',
  licence: 'business_licence_status',
  payout: 'apply_add_status',
} as const

/** `status`, `examine_status` and `sign_status` of each stage. */
export const stages = {
  review: [1, 1, 1],
  rejected: [3, 1, 1],
  ineligible: [4, 1, 1],
  signing: [2, 2, 1],
  expired: [2, 2, 1],
  signingFailed: [2, 2, 3],
  signed: [2, 2, 2],
}
export type Stage = keyof typeof stages

export function moveToStage(onboarding: Onboarding, stage: Stage) {
  const [status, examine_status, sign_status] = stages[stage]
  return Object.assign(onboarding, {
    status,
    examine_status,
    sign_status,
    self_examine_err_msg: stage === 'rejected' ? '营业执照照片不清晰，请重新上传' : '',
    examine_time: status === 2 ? onboarding.examine_time || daysAgo(0) : 0,
    sign_end_time: examine_status === 2 ? daysAgo(stage === 'expired' ? 1 : -2) : 0,
  })
}

export const sellers = seeded(() => ({
  onboardings: [] as Onboarding[],
  /** Stores by member ID. Stores from the short form lack most fields. */
  stores: {} as Record<number, Partial<StoreApplication> | undefined>,
  cards: [] as (SettlementCardInfo & Owner)[],
}))

export const onboardingsOf = ({ member_id }: Owner) =>
  sellers.onboardings.filter(onboarding => onboarding.member_id === member_id)
export const onboardingOf = (owner: Owner, type: string) =>
  onboardingsOf(owner).find(onboarding => onboarding.business_type === type)

const nextId = (rows: { id: number }[]) => Math.max(0, ...rows.map(({ id }) => id)) + 1

function addOnboarding({ member_id }: Owner, business_type: BusinessType): Onboarding {
  const id = nextId(sellers.onboardings)
  const onboarding = {
    ...initialOnboarding,
    id,
    member_id,
    business_type,
    name: '',
    business_no: `YW2026${800000 + id}`,
    merchant_manage_no: `GL${800000 + id}`,
    create_time: daysAgo(0),
    examine_time: 0,
    sign_end_time: 0,
  }
  sellers.onboardings.push(onboarding)
  return onboarding
}
/**
 * Saves a step, and creates the onboarding if there is none. Saving the payout details always
 * starts a new review.
 */
export function saveStep(
  owner: Owner,
  business_type: BusinessType,
  step: keyof typeof steps,
  name?: string,
): Onboarding {
  const onboarding = onboardingOf(owner, business_type) ?? addOnboarding(owner, business_type)
  onboarding[steps[step]] = '1'
  onboarding.name = name ?? onboarding.name
  return step === 'payout' ? moveToStage(onboarding, 'review') : onboarding
}

/** Returns the fields that the server adds to the application of a supplier or store. */
export const reviewFields = ({ id, status, business_no, merchant_manage_no }: Onboarding) => ({
  id,
  status,
  business_no,
  merchant_manage_no,
})

/** Returns the accounts for the back office, which only an approved business has. */
export const backOfficeOf = ({
  business_type,
  member_id,
  status,
}: Onboarding): BackOfficeLogins => ({
  login_url: `https://${business_type}.example.com/admin`,
  data: (status === 2 ? ['admin', 'finance'] : []).map(role => ({
    user_account: `${role}${member_id}`,
    user_password: `Lx@${role}${member_id}`,
  })),
})

// ---- settlement cards ----

/** Finds the member's card for a type of business, or any card if no type is given. */
export const settlementCardOf = ({ member_id }: Owner, type = '') =>
  sellers.cards.find(card => card.member_id === member_id && (!type || card.business_type === type))

/** Binds a card, which replaces the previous one for the same type of business. */
export function bindCard(
  { member_id }: Owner,
  card: Omit<SettlementCardInfo, 'id' | 'bank_account_yan'>,
) {
  const bound = {
    ...card,
    member_id,
    id: nextId(sellers.cards),
    bank_account_yan: `**** **** **** ${card.bank_account.slice(-4)}`,
  }
  sellers.cards = [
    ...sellers.cards.filter(
      other => other.member_id !== member_id || other.business_type !== card.business_type,
    ),
    bound,
  ]
}

// ---- demo sellers ----

/** Text that is recognised in every picture of a business licence. */
export const company = {
  Name: '杭州岚栖食品有限公司',
  EconKind: '有限责任公司',
  OperName: idCard.name,
  CreditCode: '91330106MA2DEM0001',
  RegisteredCapital: '100',
  RegisteredCapitalUnit: '万',
  TermStart: '2019-06-18',
  TermEnd: '2049-06-17',
  StartDate: '2019-06-18',
  Scope: '食品销售；餐饮服务；日用百货销售',
  BelongOrg: '杭州市西湖区市场监督管理局',
  Area: { Province: '浙江省', City: '杭州市', County: '西湖区' },
  Address: '浙江省杭州市西湖区文三路 100 号',
} satisfies CompanyLookupResult & { Name: string }

/**
 * IDs of demo members: one for each onboarding stage, both as a supplier and as a store. For
 * example, 1101 signs in with 13800138101. The members `licence` and `payout` have not completed
 * the step of that name. The main demo member (1001) has completed both onboardings, and has a
 * settlement card for the store.
 */
export const demoSellers = {
  licence: 1101,
  payout: 1102,
  review: 1103,
  rejected: 1104,
  ineligible: 1105,
  signing: 1106,
  expired: 1107,
  signingFailed: 1108,
  signed: 1109,
}
type DemoStage = keyof typeof demoSellers

const region = { province_id: 330000, city_id: 330100, area_id: 330106 }
const storeName = '岚栖小馆（文三路店）'
function seedOnboarding(member: Member, type: 'supply' | 'locallife', stage: DemoStage) {
  const name = type === 'supply' ? '岚栖食品供应链' : storeName
  const onboarding = saveStep(member, type, 'application', name)
  onboarding.create_time = daysAgo(6)
  if (stage === 'licence') return
  saveStep(member, type, 'licence')
  if (stage === 'payout') return
  saveStep(member, type, 'payout')
  moveToStage(onboarding, stage)
}
/** Adds a member's onboarding as a supplier and as a store, and the store itself. */
export function seedSeller(member: Member, stage: DemoStage) {
  seedOnboarding(member, 'supply', stage)
  seedOnboarding(member, 'locallife', stage)
  sellers.stores[member.member_id] = {
    ...region,
    name: storeName,
    business_type: 'locallife',
    pic: picture('goods', '🏪'),
    images: [1, 2, 3].map(view => picture('goods', '🍲', view)),
    discount: '5',
    desc: '家常小馆，食材当天采买。',
    category_id: 1,
    category_name: '美食',
    week_start: 1,
    week_end: 7,
    work_time_start: '09:00',
    work_time_end: '21:00',
    is_self: 0,
    address: '文三路 100 号',
    lng: '120.13026',
    lat: '30.27415',
    phone: member.mobile,
    contact: idCard.name,
    email: 'store@example.com',
  }
}
addSeed(() => {
  const [demoMember] = accounts.members
  seedSeller(demoMember, 'signed')
  bindCard(demoMember, {
    ...region,
    province_name: '浙江省',
    city_name: '杭州市',
    area_name: '西湖区',
    business_type: 'locallife',
    is_public: 1,
    account_name: company.Name,
    bank_account: '1202020409900012345',
    bank_type_code: banks[0].code,
    bank_type_name: banks[0].name,
    bank_open_code: branches[0].code,
    bank_open_name: branches[0].name,
  })
  for (const [stage, member_id] of Object.entries(demoSellers)) {
    const mobile = `13800138${member_id - 1000}`
    accounts.cloud[mobile] = `9${member_id}`
    const member = addMember(mobile, {
      member_id,
      member_no: `LX2026${member_id}`,
      password: '123456',
      pay_password: '123456',
      voucher: '150.00',
    })
    seedSeller(member, stage as DemoStage)
  }
})
