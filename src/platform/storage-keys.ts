// Every key of the storage stands in one of these lists. A name that ends in "_" is the beginning of many keys.

const olderAccount = ['access_token', 'login_name'] as const

const sessionKeys = [
  'wapToken',
  'saas_token',
  'wap_member_info',
  'wap_member_mobile',
  'mobile',
  'auth_info',
  'auth_planet_id',
  'unionid',
  'nickname',
  'avatar',
  'isBindMobile',
  'is_invitation_code',
  // searches
  'goodsSearchHistory',
  'nearby_history',
  'history',
  'historys',
  'historys_cheer',
  'historys_housewifery',
  'performanceHistory',
  'factoryHistory',
  // places
  'nearby_location_params',
  'area_id',
  // from one page to the next
  'openPages',
  'openedMerchant',
  'addressInfo',
  'addressInfo1',
  'addressInfo2',
  'teethCleanInfo',
  'live_data',
  'live_info',
  'personalFormRecordId',
  'isIndividual',
  'clonedModels',
  'awaitedAnswers',
  'diyFormStorageByOrderPayment',
  'diyFormStorageByGoodsDetail_',
  // payments
  'payCodeOpened',
  'money',
  'merchantMemberId',
  'merchantName',
] as const

/** What waits for its member when the session has ended: notes by which nothing is paid twice, and what has been paid. */
export const waitingKeys = [
  // whose all that is stored is
  'wap_member_id',
  'unansweredSends',
  'merchantPayments',
  'openPayments',
  'payReturn',
  'storyboard_',
] as const

/** What goes, by who comes next. After an ended session nobody knows; after a sign-out it counts as another member. */
export const goesFor = {
  same: olderAccount,
  unknown: [...olderAccount, ...sessionKeys],
  other: [...olderAccount, ...sessionKeys, ...waitingKeys],
} as const

/** These stay on the phone. */
type PhonesKey =
  // the session
  | 'openid'
  | 'planet_id'
  | 'autoLoginLock'
  | 'loginBack'
  // who led here
  | 'pid'
  | 'source'
  | 'inviteCode'
  // places
  | 'location_address'
  | 'latlng'
  | 'live_city'
  | 'live_province'
  | 'movieCity'
  | 'performanceCity'
  | 'performanceAdcode'
  | 'performanceLocation'
  // from one page to the next; what is the phone's outlasts a sign-in on the way
  | 'live_type'
  | 'selectAddressCallback'
  | 'orderCreateData'
  | 'tempSkuList'
  | 'seckill0rderCreateData'
  | 'performanceDetail'
  | 'performanceCreateInfo'
  | 'distributionType'
  | 'goods_id'
  | 'movieInfo'
  | 'cashOutAccountType'
  | 'dataList'
  | 'featuredVideosItem'
  | 'show_img'
  | 'warning'
  // payments
  | 'paymenting'
  | 'pay_trade_type'
  | 'financeTypePage'
  // these name their member themselves
  | 'gofly_last_agent_'
  | 'meiqia_last_agent_'
  // the site
  | 'login_config'
  | 'theme_color_list'
  | 'pro_type'
  | 'mapConfig'
  | 'member_exist'
  | 'wap_site_id'
  | 'develop_before_path'
  | 'diyPageBlank'
  | 'nearbyBanners'
  | 'nearbyServices'
  | 'shopAds'
  | 'shopAnnouncements'
  | 'shopCategories'
  | 'shopHotLayout'
  | 'shopPopularFeaturesLayout'
  | 'shopRecommend'
  | 'videoNotice'
  // what has been seen and chosen on this phone
  | 'privacy_consent'
  | 'announcementId'
  | 'seen_pop_windows'
  | 'push_reward_popup'
  | 'update_version_close_lock'
  | 'broken_update'
  | 'ai_assistant_enabled'
  | 'nowTimeEmojiList'

type KeysOf<Name> = Name extends `${string}_` ? `${Name}${string}` : Name
export type StorageKey = KeysOf<(typeof goesFor.other)[number] | PhonesKey>
