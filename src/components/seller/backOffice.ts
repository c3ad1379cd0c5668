import type { BackOfficeLogins, SellerType } from '@/api/seller'

export const backOfficeNames: Record<SellerType, string> = {
  supply: '供应链后台',
  locallife: '门店后台',
}

/** Text that "一键复制" copies. It never contains passwords: they can only be copied one by one. */
export const loginsText = (seller: SellerType, { login_url, data }: BackOfficeLogins) =>
  `${backOfficeNames[seller]}：${login_url}\n\n${(data ?? []).map(({ user_account }, at) => `账号${at + 1}：${user_account}\n`).join('')}`
