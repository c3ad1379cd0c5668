/**
 * Paths that are this project's own choice. Another server's paths can be put in here; one that it lacks does not
 * disturb the member.
 */
export const endpoints = {
  visitReport: 'site/visit',
  captcha: 'captcha',
  sendSms: 'send_mobile_code',
  registerLocalAccount: 'register',
  loginConfig: 'login/config',
}
