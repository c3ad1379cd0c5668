import { useIntervalFn } from '@vueuse/core'
import { shallowRef } from 'vue'
import { logBug } from '@/hooks/useLoad'
import { showToast } from '@/platform/messages'
import { onUnload } from '@/platform/page'
import { failureText, hasNoResponse } from '@/request/client'
import { payCodeAsker } from '@/utils/paymentCode'
import { unionPayApplyQuota, unionPayCheckStatus, type PayCodeStatus } from '../api'
import { isProcessing } from '../utils/payCode'

const mostTicks = 31

/**
 * Polls the member's payment-code account while the server processes it, and applies for its quota
 * when this step is due.
 */
export function usePayCodeStatus(tell: {
  onStatus(status: PayCodeStatus): unknown
  onFailure(failure: unknown): unknown
}) {
  const account = shallowRef<PayCodeStatus>()
  let ticks = 0
  let hasApplied = false
  let isLeft = false
  onUnload(() => (isLeft = true))
  // Checks overlap: a slow response must not replace the result of a later check.
  const turns = { asked: 0, answered: 0 }

  /**
   * Checks the status, and applies for the quota if that is due. Returns whether both succeeded.
   */
  async function ask(): Promise<boolean> {
    const turn = ++turns.asked
    const isStale = () => isLeft || turn < turns.answered
    try {
      const { data } = await unionPayCheckStatus(await payCodeAsker())
      if (isStale()) return false
      turns.answered = turn
      account.value = { ...data, status: Number(data.status) }
    } catch (failure) {
      logBug(failure)
      if (!isStale()) tell.onFailure(failure)
      return false
    }
    tell.onStatus(account.value)
    return account.value.status === 3 && !hasApplied ? applyForQuota() : true
  }

  async function applyForQuota() {
    hasApplied = true
    try {
      await unionPayApplyQuota()
    } catch (failure) {
      if (!isLeft && !hasNoResponse(failure)) showToast(failureText(failure, '申请额度失败'))
      return false
    }
    return !isLeft && ask()
  }

  const polling = useIntervalFn(
    () => {
      ask()
      if (++ticks >= mostTicks || (account.value && !isProcessing(account.value))) polling.pause()
    },
    3000,
    { immediate: false },
  )
  function poll() {
    if (polling.isActive.value || isLeft) return
    ticks = 0
    polling.resume()
  }

  /** Checks the status now, and keeps polling while the account is being processed. */
  async function checkPayCodeStatus() {
    if (!polling.isActive.value) hasApplied = false
    if ((await ask()) && isProcessing(account.value!)) poll()
  }
  /**
   * Starts polling for an account that was just applied for: its former status no longer counts.
   */
  function startStatusPolling() {
    account.value = undefined
    hasApplied = false
    poll()
  }

  return {
    account,
    isPolling: polling.isActive,
    checkPayCodeStatus,
    startStatusPolling,
    stopPolling: polling.pause,
  }
}
