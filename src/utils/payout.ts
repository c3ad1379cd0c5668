/** Icons and texts for each kind of account that a withdrawal can be paid to. */
export const payoutKinds = {
  bank: {
    icon: 'card',
    name: '银行卡',
    add: '添加银行卡',
    edit: '编辑银行卡',
    ownerHint: '持卡人本人的银行卡',
    realname: '持卡人姓名',
    number: '银行卡号',
  },
  alipay: {
    icon: 'alipay',
    name: '支付宝收款码',
    add: '添加支付宝收款码',
    edit: '编辑支付宝收款码',
    ownerHint: '已实名的支付宝账号',
    realname: '真实姓名',
    number: '支付宝账号',
  },
  wechat_code: {
    icon: 'wechat-pay',
    name: '微信收款码',
    add: '添加微信收款码',
    edit: '编辑微信收款码',
    ownerHint: '已实名的微信账号',
    realname: '真实姓名',
    number: '微信账号',
  },
}
