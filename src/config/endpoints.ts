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

  // withdrawals
  payoutAccounts: 'member/cashout_account',
  cashOuts: 'member/cash_out',

  // shop orders
  verifyCodes: 'verify/codes',
  orderEvaluations: 'shop/order/evaluate',
  goodsEvaluations: 'shop/goods/evaluate',
  exchangeGoods: 'shop/exchange/detail',
}
