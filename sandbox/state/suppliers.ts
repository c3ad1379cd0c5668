/*
 * Keeps one supplier record per member, and hands it out through `supplierOf`, which creates it on
 * first use. Callers get the stored object and change the state by writing to it. While a record
 * has no qualification, each access checks whether the member has meanwhile signed as a supplier,
 * and if so copies the data from that onboarding.
 */
import type {
  QualificationApplication,
  WalletCard,
} from '../../src/addon/saas_supply_chain/api/account'
import type { CompanyLookupResult, SupplyInfo, SupplyMerchantInfo } from '../../src/api/seller'
import { daysAgo, seeded } from '../basics'
import { picture } from '../pictures'
import { branches } from './banks'
import { seedMember, type Member } from './members'
import { papersOf, companyRegister } from './onboarding'
import { idCard } from './realNames'
import { company, onboardingOf } from './sellers'

/** A change of a balance, in fen. */
export interface BalanceChange {
  /**
   * Signed in `dcp`, where -3650 means that 36.50 was spent. The entries of `bac` are positive,
   * and their `type` tells the direction.
   */
  fen: number
  time: number
}
export interface Supplier {
  account: Omit<SupplyInfo, 'dcp_money'>
  business?: SupplyMerchantInfo | QualificationApplication
  /**
   * The card is optional because the wallet is registered first and the card is bound in a later
   * request.
   */
  wallet?: { lawyerPhone: string; card?: WalletCard }
  /** Newest first. */
  dcp: BalanceChange[]
  /**
   * The monthly totals count type 1 as added and type 2 as subtracted; type 3 is in neither.
   */
  bac: (BalanceChange & { type: 1 | 2 | 3 })[]
  /** Whether an authorisation code was sent. The code is valid for one top-up. */
  hasCode?: boolean
  warningLevel?: string
}

const businessOf = (
  company: CompanyLookupResult & { Name: string },
  bank_account: string,
): SupplyMerchantInfo => ({
  businessName: company.Name,
  businessCode: company.CreditCode,
  businessPic: picture('goods', '📜'),
  businessBegin: company.TermStart,
  businessEnd: '',
  businessAddress: company.Address,
  idName: idCard.name,
  idNumber: idCard.num,
  idPicFont: picture('goods', '🪪'),
  idPIcBack: picture('goods', '🪪', 2),
  idBegin: '2020-05-18',
  idEnd: '2040-05-17',
  bank_account,
})
/**
 * Shared by the qualification and the wallet card of member 1001, so both show the same account
 * number.
 */
const business = businessOf(company, '1202020409900012345')

/** A member without a verified identity, qualification, wallet or balance. */
export const newSupplier = seedMember(1150, '新供应商')

const suppliers = seeded<Record<number, Supplier>>(() => ({
  1001: {
    account: {
      logo: picture('goods', '🥬'),
      name: '岚栖食品供应链',
      phone: '13800138000',
      status: 2,
      type: 1,
    },
    business,
    wallet: {
      lawyerPhone: '13800138000',
      card: {
        accountNo: business.bank_account,
        accountName: company.Name,
        openAccBanktype: branches[0].code,
        openAccBankname: branches[0].name,
        openAccCityCode: 330100,
      },
    },
    dcp: [
      [-3650, 1],
      [50000, 3],
      [-12800, 9],
      [-4700, 36],
      [100000, 40],
    ].map(([fen, days]) => ({ fen, time: daysAgo(days) })),
    bac: [
      { type: 2, fen: 1825, time: daysAgo(1) },
      { type: 1, fen: 25000, time: daysAgo(3) },
      { type: 3, fen: 6000, time: daysAgo(33) },
      { type: 1, fen: 50000, time: daysAgo(40) },
    ],
  },
}))

type Owner = Pick<Member, 'member_id' | 'mobile'>

/** Returns the data from the onboarding of a member who has signed as a supplier. */
function onboardedSupplier(member: Owner): Pick<Supplier, 'account' | 'business'> | undefined {
  const onboarding = onboardingOf(member, 'supply')
  // `status` alone is not enough: in the stage 'signing' it is already 2, but `sign_status` is
  // still 1.
  if (onboarding?.sign_status !== 2) return
  // Any of the papers may be absent, for example when the onboarding was seeded without them. An
  // unknown company name falls back to the demo company, whose kind leads to `type` 1.
  const { application, licence, payout } = papersOf(member, 'supply')
  const registeredCompany =
    companyRegister.find(({ Name }) => Name === licence?.business_name) ?? company
  return {
    account: {
      logo: application?.logo ?? '',
      name: onboarding.name,
      phone: application?.phone ?? member.mobile,
      status: 2,
      type: registeredCompany.EconKind === '个体工商户' ? 2 : 1,
    },
    business: businessOf(registeredCompany, payout?.bank_account ?? ''),
  }
}
/**
 * Returns the member's supplier account. Until the member has a qualification, the account is that
 * of a small shop.
 */
export function supplierOf(member: Owner): Supplier {
  const { member_id, mobile } = member
  suppliers[member_id] ??= {
    account: { logo: '', name: '小店', phone: mobile, status: 0, type: 2 },
    dcp: [],
    bac: [],
  }
  const supplier = suppliers[member_id]
  // Does nothing while the member has not signed, since assigning undefined adds no fields. After
  // signing, it replaces the whole placeholder `account`, including edits made to it. Once
  // `business` is set, by this line or by an application, the onboarding is no longer read, so
  // later edits of the account persist.
  if (!supplier.business) Object.assign(supplier, onboardedSupplier(member))
  return supplier
}
