import type { BackOfficeLogins, SellerType } from '@/api/seller'

export const backOfficeNames: Record<SellerType, string> = {
  supply: '供应链后台',
  locallife: '门店后台',
}

/**
 * Returns the text that the button "一键复制" copies. It contains no passwords, which can only be
 * copied one by one.
 */
export function loginsText(seller: SellerType, { login_url, data }: BackOfficeLogins) {
  const accounts = (data ?? []).map(
    ({ user_account }, index) => `账号${index + 1}：${user_account}\n`,
  )
  return `${backOfficeNames[seller]}：${login_url}\n\n${accounts.join('')}`
}
