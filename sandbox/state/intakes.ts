/*
 * Stores two records per member, a business application with its review and a local merchant's
 * details, and seeds examples of both. A stage name selects the status values, so callers never
 * pass raw numbers. The seeding at the end builds both records from shared data and stores them
 * through the same two save functions that are exported.
 */
import type { MerchantReviewStatus, SavedIntake } from '../../src/addon/merchantEnter/api/intake'
import type { LocalLifeMerchantDetail } from '../../src/api/merchant'
import { addSeed, dateText, daysAgo, seeded } from '../basics'
import { picture } from '../pictures'
import { banks, branches } from './banks'
import { seedMember } from './members'
import { idCard } from './realNames'
import { company } from './sellers'

/**
 * Data by member ID. `saved` contains the application of a business and its review; `details`
 * contains the record of a local merchant.
 */
export const intakes = seeded(() => ({
  saved: {} as Record<number, { record: SavedIntake; review: MerchantReviewStatus } | undefined>,
  details: {} as Record<number, LocalLifeMerchantDetail | undefined>,
}))

/**
 * Three status values for each stage: `status` of the review, `business_status` of opening the
 * business, and `expirationStatus`, the signing status of a local merchant.
 */
export const intakeStages = {
  review: [1, 0, 0],
  rejected: [3, 0, 0],
  passed: [2, 0, 1],
  signing: [2, 2, 2],
  failed: [2, 3, 3],
}
/**
 * Derived from the keys above, so a new stage is accepted by both save functions and also gets a
 * seeded member of its own.
 */
export type IntakeStage = keyof typeof intakeStages
const rejectionReason = (stage: IntakeStage) =>
  stage === 'rejected' ? '门头照不清晰，请重新上传' : ''

/**
 * Replaces the member's whole application and review. The status fields come after the spread, so
 * values for them in `record` are overridden.
 */
export function saveIntake(member_id: number, record: SavedIntake, stage: IntakeStage) {
  // The third value is left out, as it matters only to local merchants: 'failed' gives status 2
  // and business status 3 here.
  const [status, business_status] = intakeStages[stage]
  // 2 locks a section of the form. After a rejection, only the shop's own section (info_status)
  // stays editable.
  const sectionStatus = stage === 'review' ? 1 : 2
  // In review, all four section values are 1. After a rejection, three are 2 and `info_status` is
  // 3.
  intakes.saved[member_id] = {
    record: {
      ...record,
      merchant_manage_id: member_id,
      business_status: sectionStatus,
      legal_status: sectionStatus,
      bank_status: sectionStatus,
      info_status: status,
    },
    review: { status, business_status, self_examine_err_msg: rejectionReason(stage) },
  }
}
export function saveMerchantDetail(id: number, record: object, stage: IntakeStage) {
  // Skips `business_status`: 'passed' gives status 2 and signing status 1.
  const [status, , expirationStatus] = intakeStages[stage]
  const now = dateText(daysAgo(0))
  const review = { id, status, expirationStatus, reason: rejectionReason(stage), update_time: now }
  // The order of the spreads matters. A `create_time` in `record` replaces the default, while ID,
  // status, reason and update time always come from this call. The cast means that the compiler
  // doesn't check `record` for completeness.
  intakes.details[id] = { create_time: now, ...record, ...review } as LocalLifeMerchantDetail
}

const name = '岚栖小馆（文三路店）'
/**
 * Names and emoji are matched by position, so both lists must change together.
 */
const [storefront, interior, cashDesk, licence, bankCard] = ['🏪', '🍲', '🧾', '📜', '💳'].map(
  emoji => picture('goods', emoji),
)
const [idCardFront, idCardBack] = [1, 2].map(side => picture('goods', '🪪', side))
/** Returns the IDs of a region under the given field names. */
const regionFields = (province: string, city: string, area: string) => ({
  [province]: 330000,
  [city]: 330100,
  [area]: 330106,
})

function seedRecords(member_id: number, stage: IntakeStage) {
  // The formula would give member 1001 the number 13800138001, hence the exception. For the others
  // it yields the number that `seedMember` assigns by default: 1201 has 13800138201.
  const phone = member_id === 1001 ? '13800138000' : String(13800137000 + member_id)
  const shared = {
    ...regionFields('province_id', 'city_id', 'area_id'),
    name,
    phone,
    address: '文三路 100 号',
    email: 'store@example.com',
  }
  // The shop, the registered business and the bank all get the same region, under different field
  // names. `merchant_name` is the company here, but the shop in the detail below.
  const intake = {
    ...shared,
    ...regionFields(
      'business_register_province_id',
      'business_register_city_id',
      'business_register_area_id',
    ),
    ...regionFields('bank_provice_id', 'bank_city_id', 'bank_area_id'),
    business_types: 'locallife',
    is_business: 1,
    merchant_type: '02',
    mcc_name: '餐馆',
    mcc_code: '5812',
    merchant_name: company.Name,
    business_licence: licence,
    business_code: company.CreditCode,
    business_type: 0,
    business_expire: '20190618',
    business_failure: '20490617',
    business_reg_capital: '100.00',
    business_scope: company.Scope,
    business_register_address: company.Address,
    legal_image: idCardFront,
    legal_pic_back: idCardBack,
    legal_number: idCard.num,
    legal_type: 0,
    legal_expired: idCard.start_date,
    legal_failure: idCard.end_date,
    legal_address: idCard.address,
    legal_work: '企业负责人',
    legal_name: idCard.name,
    contacts: idCard.name,
    bank_card_type: 0,
    bank_acc_license: licence,
    bank_open_licence_no: 'J3310012345601',
    bank_card: '1202020409900012345',
    bank_type: banks[0].code,
    bank_type_name: banks[0].name,
    bank_open_name: branches[0].name,
    bank_open_no: branches[0].code,
    card_phone: phone,
    door_frony_pic: storefront,
    scene_pic: interior,
    cashier_pic: cashDesk,
  }
  // Reuses the card number and start date from `intake`, which must therefore be built first.
  const detail = {
    ...shared,
    merchant_name: name,
    merchantType: 2,
    mccCode: '5812',
    province_name: '浙江省',
    city_name: '杭州市',
    area_name: '西湖区',
    lng: 120.13026,
    lat: 30.27415,
    desc: '家常小馆，食材当天采买。',
    images: [1, 2, 3].map(view => picture('goods', '🍲', view)).join(),
    category_id: 1,
    discount: '90',
    onner_name: idCard.name,
    onner_number: idCard.num,
    lawyerIdExpired: idCard.start_date,
    lawyerIdFailure: idCard.end_date,
    work_time_start: '09:00',
    work_time_end: '21:00',
    onner_image: idCardFront,
    lawyerIdPicBack: idCardBack,
    lawyerIdHandFront: picture('goods', '🤳'),
    doorFrontPic: storefront,
    cashierPic: cashDesk,
    scenePic: interior,
    accountCardPicFront: bankCard,
    openAccProvince: '浙江省',
    openAccCity: '杭州市',
    openAccID: 330100,
    openAccType: banks[0].name,
    bank_name: branches[0].name,
    card_city_id: branches[0].code,
    card_number: intake.bank_card,
    card_user_name: company.Name,
    is_public: 1,
    business_licence: licence,
    lawyerWork: '5',
    lawyerSex: 2,
    lawyerAddress: idCard.address,
    businessCode: company.CreditCode,
    businessName: company.Name,
    businessAddress: company.Address,
    businessExpire: intake.business_expire,
    businessFailure: '29991231',
    create_time: dateText(daysAgo(6)),
  }
  // Both records get the same stage, so that their review statuses agree.
  saveIntake(member_id, intake, stage)
  saveMerchantDetail(member_id, detail, stage)
}

// Gets no records below, unlike the members for the stages.
seedMember(1200, '准备入驻的商家')
/**
 * Keys keep the order in which they are declared, so 'review' belongs to 1201, 'rejected' to 1202,
 * and so on up to 'failed' with 1205. Reordering the stages moves them to other members.
 */
const stages = Object.keys(intakeStages) as IntakeStage[]
// `seedMember` registers a seed itself, so it is called outside the `addSeed` callback.
stages.forEach((_, index) => seedMember(1201 + index, `入驻商家${index + 1}`))
addSeed(() => {
  seedRecords(1001, 'passed')
  stages.forEach((stage, index) => seedRecords(1201 + index, stage))
})
