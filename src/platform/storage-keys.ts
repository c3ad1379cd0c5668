/** Goes when the member signs out, or another one signs in. */
const member = true
/** Stays on the phone. */
const phone = false

/** Every key of the storage, and whose it is. A name that ends in "_" is the beginning of many keys. */
export const isMembersKey = {
  // the session
  wapToken: member,
  saas_token: member,
  access_token: member,
  login_name: member,
  wap_member_info: member,
  wap_member_id: member,
  wap_member_mobile: member,
  mobile: member,
  auth_info: member,
  auth_planet_id: member,
  unionid: member,
  nickname: member,
  avatar: member,
  isBindMobile: member,
  is_invitation_code: member,
  unansweredSends: member,
  openid: phone,
  planet_id: phone,
  autoLoginLock: phone,
  loginBack: phone,

  // who led here
  pid: phone,
  source: phone,
  inviteCode: phone,
  sow_content_member_id: phone,

  // searches
  goodsSearchHistory: member,
  nearby_history: member,
  history: member,
  historys: member,
  historys_cheer: member,
  historys_housewifery: member,
  performanceHistory: member,
  factoryHistory: member,

  // places
  nearby_location_params: member,
  area_id: member,
  location_address: phone,
  latlng: phone,
  live_city: phone,
  live_province: phone,
  movieCity: phone,
  performanceCity: phone,
  performanceAdcode: phone,
  performanceLocation: phone,

  // from one page to the next; what is the phone's outlasts a sign-in on the way
  addressInfo: member,
  addressInfo1: member,
  addressInfo2: member,
  teethCleanInfo: member,
  live_data: member,
  live_info: member,
  live_type: phone,
  personalFormRecordId: member,
  isIndividual: member,
  selectAddressCallback: phone,
  orderCreateData: phone,
  tempSkuList: phone,
  seckill0rderCreateData: phone,
  performanceDetail: phone,
  performanceCreateInfo: phone,
  distributionType: phone,
  goods_id: phone,
  movieInfo: phone,
  cashOutAccountType: phone,
  dataList: phone,
  featuredVideosItem: phone,
  show_img: phone,
  warning: phone,

  // payments
  payReturn: phone,
  paymenting: phone,
  pay_trade_type: phone,
  payCodeOpened: member,
  financeTypePage: phone,
  money: phone,
  merchantMemberId: phone,
  merchantName: phone,

  // these name their member themselves
  diyFormStorageByOrderPayment: phone,
  diyFormStorageByGoodsDetail_: phone,
  gofly_last_agent_: phone,
  meiqia_last_agent_: phone,

  // the site
  login_config: phone,
  theme_color_list: phone,
  pro_type: phone,
  mapConfig: phone,
  member_exist: phone,
  wap_site_id: phone,
  develop_before_path: phone,
  diyPageBlank: phone,
  shopAds: phone,
  shopAnnouncements: phone,
  shopCategories: phone,
  shopHotLayout: phone,
  shopPopularFeaturesLayout: phone,
  shopRecommend: phone,

  // what has been seen and chosen on this phone
  privacy_consent: phone,
  announcementId: phone,
  seen_pop_windows: phone,
  push_reward_popup: phone,
  update_version_close_lock: phone,
  ai_assistant_enabled: phone,
  nowTimeEmojiList: phone,
}

type KeysOf<Name> = Name extends `${string}_` ? `${Name}${string}` : Name
export type StorageKey = KeysOf<keyof typeof isMembersKey>
