/**
 * API paths that this project has defined itself. For a server with other paths, change them here.
 * A feature whose endpoint is missing does not affect the rest of the app.
 */
export const endpoints = {
  visitReport: 'site/visit',
  captcha: 'captcha',
  sendSms: 'send_mobile_code',
  registerLocalAccount: 'register',
  usernameRegister: 'register/username',
  bindAccount: 'bind',
  resetLoginPassword: 'reset_password',
  loginConfig: 'login/config',
  poster: 'poster',
  verifyConfirm: 'verify',
  verifyRecords: 'verify/records',
  friendsPay: 'pay/friend',
  invoiceSettings: 'shop/invoice/config',
  shopGoods: 'shop/goods',

  // withdrawals
  payoutAccounts: 'member/cashout_account',
  cashOuts: 'member/cash_out',

  // shop orders
  verifyCodes: 'verify/codes',
  orderEvaluations: 'shop/order/evaluate',
  goodsEvaluations: 'shop/goods/evaluate',
  exchangeGoods: 'shop/exchange/detail',
  // goods pages
  collectGoods: 'shop/goods/collect',
  couponDetail: 'shop/coupon/info',

  // membership
  memberLevels: 'member/level',
  dailySign: 'member/sign',

  // AI pictures
  imageModels: 'ai_image/aiimagemodel',
  imageConfig: 'ai_image/config/getconfig',
  imageJobs: 'ai_image/aiimagecreate',
  imagePolish: 'ai_image/sendtext',

  // community; the post's id is appended where a request needs one
  posts: 'sow_community/content',
  postViews: 'sow_community/content/view',
  postShares: 'sow_community/content/share',
  postCategories: 'sow_community/category',
  followedMembers: 'sow_community/follow',
  fans: 'sow_community/fans',
  memberPosts: 'sow_community/member/content',
  likedPosts: 'sow_community/member/like',
} as const
