import { requestClient } from '@/request/client'

/** Loads the voucher balance of the member's cloud account, which has the ID `planet_id`. */
export const getVoucherBalance = (planet_id: string) =>
  requestClient.read<{ total_balance: string }>(
    'saas_common/agent_money/getVoucherBalance',
    { planet_id },
    { silent: true },
  )
export const getGoldBeanBalance = (planet_id: string) =>
  requestClient.read<{ gold_bean: number }>(
    'saas_common/agent_money/getGoldBeanBalance',
    { planet_id },
    { silent: true },
  )

/** Number of orders in each state. */
export type OrderCounts = Record<
  'wait_pay' | 'wait_shipping' | 'wait_take' | 'evaluate' | 'refund',
  number
>
export const getShopOrderNum = () =>
  requestClient.get<Partial<OrderCounts>>('shop/order/num', {}, { silent: true })

export const bindInviteCode = (bind_code: string) =>
  requestClient.post('cloud/bind_invite_code', { bind_code }, { showErrorMessage: false })
