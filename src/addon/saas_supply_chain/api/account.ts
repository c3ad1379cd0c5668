import type { SupplyCategory } from '@/api/goods'
import type { MemberInfo } from '@/api/member'
import type { SupplyMerchantInfo } from '@/api/seller'
import { partnerClient } from '@/request/partner'

// A supplier's account: its data, qualification, wallet and balances.

/** Options for requests whose page shows the error message itself. */
const withoutErrorMessage = { showErrorMessage: false }

export const updateSupplyInfo = (account: {
  logo: string
  name: string
  type: number
  phone: string
}) => partnerClient.post('/saas_supply_chain/updateApply', account, { successCode: 0 })

export interface QualificationApplication extends SupplyMerchantInfo {
  merchantType?: string
  /** Validity of the business licence. 1: unlimited; 2: until `businessEnd`. */
  businessLimit: number
  /** Validity of the ID card. 1: unlimited; 2: until `idEnd`. */
  idLimit: number
  /** Region where the bank account was opened. */
  businessProvince: string
  businessCity: string
  businessRegion: string
  provinceName: string
  cityName: string
  regionName: string
  /** Address on the ID card. */
  address: string
  sex: string
  /** Authority that has issued the ID card. */
  authAgent: string
  regMoney: string
  regTime: string
  businessContent: string
  bank_img: string
  is_public: '1'
  /** Code, name and city of the bank branch. */
  openAccBankType: string
  bankname: string
  openAccCityCode: number | string
  lawyerPhone: string
  /** Images of further licences, separated by commas. */
  relate_file: string
}
export const applyMerchant = (application: QualificationApplication) =>
  partnerClient.post('/saas_supply_chain/applyMerchant', application, withoutErrorMessage)

export type LevelledCategory = SupplyCategory & { level: number | string }
/** Searches the categories of a level. `data` is the list, or an object with the list in `data`. */
export const findCategories = (level: number, name: string) =>
  partnerClient.get<LevelledCategory[] | { data: LevelledCategory[] }>(
    '/saas_supply_chain/categorySearch',
    { level, name },
  )

// ---- wallet ----

export const registerWallet = (lawyerPhone: string) =>
  partnerClient.post(
    '/aggregate_payment/register_qwallet',
    { lawyerPhone, bank_img: '' },
    withoutErrorMessage,
  )

export interface WalletCard {
  accountNo: string
  accountName: string
  /** Code, name and city of the bank branch. */
  openAccBanktype: string
  openAccBankname: string
  openAccCityCode: number | string
}
export const bindWalletCard = (card: WalletCard) =>
  partnerClient.post('/aggregate_payment/bind_card', card, withoutErrorMessage)

// ---- balances ----

/**
 * Loads the member whose partner token the app uses. This may be somebody else than the signed-in
 * member, because a partner's link can contain another token.
 */
export const getAccountOwner = () => partnerClient.get<MemberInfo>('/member/member')
export const sendTopUpCode = (memberId: number | string) =>
  partnerClient.get('/saas_common/send_pmo_auth_code', { type: 8, order_no: memberId })
export const payDcpMoney = (topUp: {
  dcp_money: string
  pay_password: string
  auth_code: string
}) => partnerClient.post('/saas_supply_chain/payDcpMoney', topUp, { showSuccessMessage: true })

type Amount = number | string
export interface DcpGroup {
  title: string
  summary?: { worn: Amount; recharge: Amount }
  records?: { remark: string; money: Amount; time: string }[]
}
export const getDcpLog = () =>
  partnerClient.get<DcpGroup[] | null>('/saas_supply_chain/dcp_money_log')

export interface BacGroup {
  /** Heading of the group. */
  money_str: string
  subMoney: Amount
  addMoney: Amount
  /**
   * `type` 1: top-up (充值); 2: deduction (销毁); 3: refund after a cancellation (注销退回). Types
   * 2 and 3 reduce the balance, but `money` has no minus sign.
   */
  records?: { type: number | string; money: Amount; create_time: string }[]
}
export const getBacLog = () =>
  partnerClient.get<BacGroup[] | null>('/saas_supply_chain/ledgeMoneyLog', {}, { successCode: 0 })

/** `tipPersent` includes the percent sign, e.g. "50%". */
export const setWarningLevel = (tipPersent: string) =>
  partnerClient.post('/saas_supply_chain/tipPersent', { tipPersent }, { successCode: 0 })
