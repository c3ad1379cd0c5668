import { computed, onUnmounted, reactive, toRefs } from 'vue'
import { createLocalLifeOrder } from '@/api/merchant'
import { useCountdown } from '@/hooks/useCountdown'
import type { PaymentStep } from '@/hooks/usePayment'
import { sendOnce, useSubmit } from '@/hooks/useSubmit'
import { showToast } from '@/platform/messages'
import { leaveFor, openAppLink } from '@/platform/outside'
import { getStorage } from '@/platform/storage'
import { isInWechat, miniProgramLink, payOnWechatPage } from '@/platform/wechat'
import { openPage } from '@/utils/navigation'
import { check } from '@/utils/rules'
import { confirmCard, confirmProtocolCard, resendCardCode, sendCardCode, startWechatPay } from '../api'

/** What a member pays a merchant. */
export interface LocalLifeTrade {
  money: string
  merchantMemberId: string
  merchantName: string
  /** "1": paid with the pay password. */
  source: string
  /** What WeChat let the member in with. */
  wechatCode: string
}

/** The older service lists no orders. */
const outcome = { what: '付款', seenAt: '请先向商家确认是否到账，以免重复付款。' }

/** Pays a merchant through the older payment service, step by step; `pay-steps` draws the steps. `signIn` is for whom the service does not know. */
export function useLocalLifePayment(trade: LocalLifeTrade, signIn: () => unknown) {
  const state = reactive({ chosen: 3, step: '' as PaymentStep | '', typed: '', isPaid: false })
  const countdown = useCountdown()
  onUnmounted(countdown.stop)
  /** The way that is being paid with. */
  let way = 3
  /** What the code of a card payment belongs to. */
  let reference = ''

  function ask(step: PaymentStep | '') {
    state.step = step
    state.typed = ''
  }
  /** The step is closed and emptied, however it ends. */
  const pay = <Reply>(send: () => Promise<Reply>) => sendOnce(() => send().finally(() => ask('')), outcome)
  const showResult = () => openPage({ url: '/addon/merchant/pages/result/result' })
  function finish(message: string) {
    ask('')
    state.isPaid = true
    showToast(message)
    return showResult()
  }
  function askCode(order: string, isSent: boolean) {
    reference = order
    ask('sms')
    if (isSent) countdown.start(60)
    else countdown.stop()
  }
  async function payInWechat(order_no: string) {
    if (!isInWechat()) return showToast('请在微信中打开本页面支付')
    payOnWechatPage(JSON.parse((await startWechatPay(order_no, trade.wechatCode)).data))
  }
  async function openMiniProgram({ appid, path, order_no, type, goods_money }: Record<string, string>) {
    const values = [order_no, type, goods_money].map(encodeURIComponent)
    const link = miniProgramLink(appid, path, `data=${[...values, way, 'locallife', 0].join('_')}`)
    if (!(await openAppLink(link))) showToast('请先安装微信')
  }

  async function createOrder(password?: string) {
    way = state.chosen
    const { money: tradeAmount, merchantMemberId, merchantName, source } = trade
    const order = { userId: getStorage('login_name'), orderType: way, tradeAmount, merchantMemberId, merchantName }
    const { data, msg } = await pay(() => createLocalLifeOrder<any>(password ? { ...order, password, source } : order)).catch(failure => {
      if (Number(failure?.status) === 1000) signIn()
      throw failure
    })
    if (way === 2) return leaveFor(data)
    if (way === 3 || way === 5) return finish(msg)
    if (way === 6 || way === 8) return askCode(data, way === 6 || !!password)
    if (way === 7 && !password) return payInWechat(data.order_no)
    if (way === 9) return openMiniProgram(data)
  }

  async function give() {
    const { step, typed } = state
    if (!check([typed, step === 'sms' ? '请输入验证码' : '请输入支付密码'])) return
    if (step === 'password') return createOrder(typed)
    // Right or wrong, a code is good for one answer.
    const { msg } = await pay(() => (way === 6 ? confirmProtocolCard : confirmCard)(reference, typed))
    return finish(msg)
  }
  async function resend() {
    if (countdown.seconds.value) return
    const { msg } = await (way === 6 ? resendCardCode : sendCardCode)(reference).catch(failure => {
      showToast('发送失败')
      throw failure
    })
    showToast(msg)
    countdown.start(60)
  }

  const { submit, busy } = useSubmit((run: () => unknown) => run())
  return reactive({
    ...toRefs(state),
    busy,
    seconds: computed(() => countdown.seconds.value),
    showResult,
    /** "确认支付" */
    confirm: () => (trade.source === '1' ? ask('password') : submit(createOrder)),
    give: () => submit(give),
    resend: () => submit(resend),
    closeStep: () => busy.value || ask(''),
  })
}
