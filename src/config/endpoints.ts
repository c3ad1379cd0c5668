/**
 * Paths that are this project's own choice. Another server's paths can be put in here; one that it lacks does not
 * disturb the member.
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
  // what a goods page asks for
  collectGoods: 'shop/goods/collect',
  couponDetail: 'shop/coupon/info',

  // what membership brings
  memberLevels: 'member/level',
  dailySign: 'member/sign',

  // AI pictures
  imageModels: 'ai_image/aiimagemodel',
  imageConfig: 'ai_image/config/getconfig',
  imageJobs: 'ai_image/aiimagecreate',
  imagePolish: 'ai_image/sendtext',

  // the community; a post's id follows where there is one
  posts: 'sow_community/content',
  postViews: 'sow_community/content/view',
  postShares: 'sow_community/content/share',
  postCategories: 'sow_community/category',
  followedMembers: 'sow_community/follow',
  fans: 'sow_community/fans',
  memberPosts: 'sow_community/member/content',
  likedPosts: 'sow_community/member/like',
}
