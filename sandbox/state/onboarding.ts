import type {
  BusinessLicence,
  PayMaterial,
  SellerType,
  SupplierApplication,
} from '../../src/api/seller'
import { addSeed, seeded } from '../basics'
import { picture } from '../pictures'
import { branches } from './banks'
import { accounts, memberById, seedMember, type Member } from './members'
import { idCard } from './realNames'
import { company, demoSellers, onboardingOf, seedSeller } from './sellers'

/** A member who has not applied for anything yet. */
export const newSeller = seedMember(1100, '新商家')

export const companyRegister = [
  company,
  {
    ...company,
    Name: '杭州市西湖区小栖面馆',
    EconKind: '个体工商户',
    OperName: '陈小满',
    CreditCode: '92330106MA2DEM0002',
    RegisteredCapital: '5',
    TermEnd: '',
    Scope: '小餐饮；外卖递送服务',
  },
]

/**
 * Data saved by the steps of an onboarding. The application of a store is in `sellers.stores`
 * instead.
 */
interface Papers {
  application?: Partial<SupplierApplication>
  licence?: BusinessLicence
  payout?: PayMaterial
}
const papers = seeded(() => ({ all: {} as Record<string, Papers> }))
export function papersOf({ member_id }: Pick<Member, 'member_id'>, type: SellerType): Papers {
  const key = `${member_id} ${type}`
  papers.all[key] ??= {}
  return papers.all[key]
}

/** Adds the data of the steps that the member has completed. */
function seedPapers(member: Member, business_type: SellerType) {
  const { id, business_licence_status, apply_add_status } = onboardingOf(member, business_type)!
  const ownPapers = papersOf(member, business_type)
  const isSupplier = business_type === 'supply'
  const license_img = [2, 3].map(view => picture('goods', '📜', view)).join(',')
  const hasLicence = Number(business_licence_status)
  const hasPayoutDetails = Number(apply_add_status)
  if (isSupplier)
    ownPapers.application = {
      business_type,
      logo: picture('goods', '🥬'),
      recharge_type: 1,
      province_id: 330000,
      city_id: 330100,
      area_id: 330106,
      address: '文三路 100 号',
      phone: member.mobile,
      contact_name: idCard.name,
      license_img,
    }
  if (hasLicence)
    ownPapers.licence = {
      id,
      business_type,
      business_name: company.Name,
      business_licence: picture('goods', '📜'),
      license_img: isSupplier ? license_img : '',
      merchant_type: '02',
      legal_name: company.OperName,
      business_code: company.CreditCode,
      business_reg_capital: company.RegisteredCapital,
      business_reg_capital_unit: company.RegisteredCapitalUnit,
      type: '0',
      business_expire: company.TermStart,
      business_failure: company.TermEnd,
      business_establish_date: company.StartDate,
      business_scope: company.Scope,
      business_register_province_id: company.Area.Province,
      business_register_city_id: company.Area.City,
      business_register_area_id: company.Area.County,
      business_register_address: company.Address,
    }
  if (hasPayoutDetails)
    ownPapers.payout = {
      id,
      business_type,
      occupation: 2,
      mcc_code: '5812',
      is_public: 1,
      account_name: company.Name,
      bank_account: '1202020409900012345',
      bank_open_code: branches[0].code,
      bank_open_name: branches[0].name,
      bank_acc_license: picture('frame', '🏦'),
      legal_name: company.OperName,
      // Suppliers have not entered this phone number yet, so that the app prompts for it.
      legal_phone: isSupplier ? '' : member.mobile,
    }
}
addSeed(() => {
  const ids = [1001, ...Object.values(demoSellers)]
  for (const member of accounts.members.filter(({ member_id }) => ids.includes(member_id))) {
    seedPapers(member, 'supply')
    seedPapers(member, 'locallife')
  }
})

/** Adds a member who has completed the onboarding both as a supplier and as a store. */
export function seedSignedSeller(...args: Parameters<typeof seedMember>) {
  const seller = seedMember(...args)
  addSeed(() => {
    const member = memberById(seller.member_id)!
    seedSeller(member, 'signed')
    seedPapers(member, 'supply')
    seedPapers(member, 'locallife')
  })
  return seller
}

const agreement = (id: number, party: string, duty: string) => ({
  id,
  title: `${party}入驻协议`,
  description: '',
  is_modal: 0,
  create_time: '2026-01-01 00:00:00',
  content: `<p>本协议由岚栖优选（平台）与申请入驻的${party}订立。提交申请前请仔细阅读。</p>
    <h3>一、入驻条件</h3><p>${party}应持有合法有效的营业执照及所经营类目要求的许可证，并保证所提交的资料真实、完整。</p>
    <h3>二、经营规范</h3><p>${duty}</p>
    <h3>三、结算</h3><p>款项结算至${party}提交的银行账户。账户变更时，应及时更新入件信息。</p>
    <h3>四、生效</h3><p>本协议自平台审核通过并完成短信签约之日起生效。</p>`,
})
/**
 * The server treats these agreements as announcements: it returns them by ID, but does not list
 * them.
 */
export const sellerAgreements = [
  agreement(1, '门店', '门店应按公示的营业时间和让利比例接待顾客，不得另行加价。'),
  agreement(2, '供应商', '供应商应保证商品质量，在承诺的时间内发货，并承担售后责任。'),
]
