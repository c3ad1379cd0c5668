import { promiseTimeout } from '@vueuse/core'
import { computed, onUnmounted, reactive, ref, toRefs } from 'vue'
import {
  aggregatePay,
  confirmCommonQuickPay,
  confirmProtocolPay,
  confirmQuickPay,
  getOrderPayMoney,
  getPayType,
  lacksPayPassword,
  resendProtocolPaySms,
  sendVoucherCode,
  setPayPassword,
  type PaidTrade,
  type PayTypeItem,
  type QuickPayKeys,
} from '@/api/payment'
import { confirm, hideToast, showToast } from '@/platform/messages'
import { onRetry, onShow } from '@/platform/page'
import { openAppLink, openBrowser } from '@/platform/outside'
import { holdTaps } from '@/platform/taps'
import { hasUnionPay, payByUnionPay } from '@/platform/unionpay'
import { failureText, isUnanswered, needsMember, type ApiReply } from '@/request/client'
import { toFen } from '@/utils/money'
import { openPage } from '@/utils/navigation'
import { check } from '@/utils/rules'
import { readJson } from '@/utils/text'
import { useCountdown } from './useCountdown'
import { useLatest } from './useLatest'
import { useOutsidePayment } from './useOutsidePayment'
import { useSubmit } from './useSubmit'

/** What is paid. */
export interface PaymentOrder {
  order_no: string
  /** Yuan due before a way is chosen. */
  money: number | string
  /** What the ways are asked for with: it decides which are offered. */
  offer: { trade_type: number | string }
  trade(): PaidTrade
  /** What else goes along when an amount, and when a voucher code is asked for. */
  amount?: { channel_type: number }
  voucher?: { order_no: string }
  /** The only way that this order can be paid with. */
  way?: string
}

/** What the member is asked for on the way. */
export type PaymentStep = 'password' | 'voucher' | 'sms'
/** What a payment was confirmed by; "server": it says so, outside any step; "earlier": it was paid before this page sent anything. */
export type PaidBy = PaymentStep | 'unionpay' | 'server' | 'earlier'

const emptyMessages = { password: '请输入支付密码', voucher: '请输入授权码', sms: '请输入验证码' }
const protocolWays = ['PAY_WAY_BANK', 'PAY_WAY_DCP_AND_BANK']
const quickWays = ['PAY_WAY_HUIPAY_BANK', 'PAY_WAY_KUAIPAY_BANK']

/** The member has no card yet that the way could take. */
export const needsCard = ({ is_bind }: PayTypeItem) => Number(is_bind ?? 1) === 0
/** The way leads to an app that is not on this phone. */
export const needsUnionPay = (
  { isUnionPayInstalled }: { isUnionPayInstalled: boolean },
  type: string,
) => type === 'huijubankpay' && !isUnionPayInstalled

/** Where the outcome is open: whether the member would rather look at the order than go on paying. */
export const wantsOrder = (message: string, confirmText = '查看订单') =>
  confirm(message, { confirmText, cancelText: '继续支付' })

/** No code tells this refusal from others. "订单已支付或已关闭" would prove nothing. */
const saysPaid = (failure: unknown) => /订单已支付(?!或)/.test(failureText(failure))
const saysClosed = (failure: unknown) =>
  /订单(已(关闭|取消|失效|过期)|不存在)/.test(failureText(failure))

interface PaymentHost {
  onPaid(by: PaidBy): unknown
  /** Whether the server counts the order as paid, where it tells; asked when a payment failed or its answer was lost. */
  isPaid?(): Promise<boolean>
  /** Nobody knows how it went: the member is back from an outside address or app, or the answer was lost and `isPaid` cannot tell. */
  onReturn(): unknown
  /** Before anything outside opens: as `useOutsidePayment` has it. */
  awaitOutcome(): () => void
  /** The server has accepted a way that has no further step. Whether that has paid the order only the order tells. */
  onAccepted(message: string): unknown
  /** The first way is chosen at the start. */
  choosesFirst?: boolean
  /** Milliseconds in which the message of a success stands alone. */
  pause?: number
  /** What the member reads who has chosen none. */
  noWay: string
}

/** Pays an order, step by step. It has no face: a popup or page draws what it holds and calls it. */
export function usePayment({
  onPaid,
  isPaid,
  onReturn,
  awaitOutcome,
  onAccepted,
  choosesFirst = false,
  pause = 0,
  noWay,
}: PaymentHost) {
  const fresh = () => ({
    ways: [] as PayTypeItem[],
    isLoading: false,
    /** Why the ways could not be had. */
    failure: undefined as unknown,
    /** Why the server lets nobody pay the order. */
    refusal: '',
    /** The chosen way's code; empty when none. */
    chosen: '',
    /** The way that the member has gone to bind a card for. */
    binding: '',
    money: '' as number | string,
    step: '' as PaymentStep | '',
    /** What the member types for the step. */
    typed: '',
    /** The member has no pay password yet: the one that is typed becomes it. */
    lacksPassword: false,
    /** A payment is on its way: nobody may leave it unseen. */
    isPaying: false,
    /** An answer was lost, or tells only that the payment has begun: the order may be paid, and a later refusal may mean just that. */
    isUnsure: false,
    /** The server has taken the payment; `onPaid` follows after the pause. */
    isTaken: false,
  })
  const state = reactive(fresh())
  const isUnionPayInstalled = ref(false)
  const countdown = useCountdown()
  const latestAmount = useLatest()
  const outside = useOutsidePayment(onReturn, awaitOutcome)

  let order: PaymentOrder | undefined
  /** The way that is being paid with. */
  let way: PayTypeItem
  let password = ''
  let keys: Partial<QuickPayKeys> & { paygateBizSn?: string } = {}

  hasUnionPay().then(isInstalled => (isUnionPayInstalled.value = isInstalled))

  /** Nothing of the order follows after this. */
  function stop() {
    order = undefined
    closeStep()
    countdown.stop()
    outside.forget()
  }
  onUnmounted(stop)

  /** Asks for the ways to pay. For the same order the choice stays, and the doubt. */
  async function start(given: PaymentOrder) {
    const { chosen, binding, isUnsure } = state
    const kept = order?.order_no === given.order_no && { chosen, binding, isUnsure }
    if (!kept) stop()
    order = given
    Object.assign(state, fresh(), { money: given.money, isLoading: true }, kept)
    let failure: unknown
    checkPassword()
    const reply = await getPayType({ ...given.offer, order_no: given.order_no }).catch(
      told => void (failure = told ?? true),
    )
    if (order !== given) return
    const ways = (reply?.data ?? []).filter(({ type }) => !given.way || type === given.way)
    Object.assign(state, { isLoading: false, failure, ways })
    if (saysPaid(failure)) return void (await onPaid('earlier'))
    if (failure && !isUnanswered(failure) && !needsMember(failure)) refuse(failure)
    if (ways.length) await chooseAgain(ways, choosesFirst || !!given.way)
  }

  /** Without an answer a refused password asks again: whoever has none yet would be told for ever that it is wrong. */
  async function checkPassword() {
    const asked = order
    const lacksOne = await lacksPayPassword()
    if (order === asked) state.lacksPassword = lacksOne ?? state.lacksPassword
  }

  /** Whose session has ended is led to the sign-in. */
  async function restart() {
    // What comes needs a look: the second tap of a double tap pays nothing.
    holdTaps()
    if (order) await start(order)
    if (needsMember(state.failure)) throw state.failure
  }

  function refuse(failure: unknown) {
    closeStep()
    state.refusal = failureText(failure, '订单暂时无法支付')
  }

  /** Whether the server has answered for the chosen way's amount. After a refusal the order's own stands. */
  let isAmountKnown = Promise.resolve(true)
  function askAmount(type: string) {
    const asked = order!
    state.money = asked.money
    const reply = latestAmount(
      getOrderPayMoney({ order_no: asked.order_no, pay_type: type, ...asked.amount }),
    )
    return (isAmountKnown = reply.then(
      told => {
        if (told && order === asked) state.money = told.data ?? asked.money
        return true
      },
      failure => !isUnanswered(failure),
    ))
  }
  function choose(type: string) {
    state.chosen = type
    return askAmount(type)
  }

  /** The way that a card has just been bound for, else the chosen one while it is offered. What only pays along takes no other's place. */
  function chooseAgain(ways: PayTypeItem[], choosesOne: boolean) {
    const bound = ways.find(
      one => one.type === state.binding && !needsCard(one) && one.pay_type !== 'mix_pay',
    )
    const wanted =
      bound ?? ways.find(one => one.type === state.chosen) ?? (choosesOne ? ways[0] : undefined)
    Object.assign(state, { chosen: wanted?.type ?? '', binding: '' })
    return askAmount(state.chosen || ways[0].type)
  }

  /** Opens the page that binds a card for a way; back here, the ways are asked for again. */
  function bindCard(type: string) {
    state.binding = type
    return openPage({ url: '/addon/merchant/pages/yinhangka/yinhangka_index/yinhangka_index' })
  }
  onShow(() => {
    // What failed is tried again: the member may have signed in meanwhile.
    if ((state.binding || state.failure) && order) start(order)
  })
  onRetry(() => state.failure && order && start(order))

  /** A refusal ends the run, and so does an order that has been left meanwhile. */
  async function accepted<T>(request: Promise<ApiReply<T>>): Promise<ApiReply<T>> {
    const asked = order
    const reply = await request
    if (order !== asked) throw reply
    return reply
  }
  /** A payment whose answer was lost may have been taken: then the order is paid, and nothing is left to do. */
  async function taken<T>(request: Promise<ApiReply<T>>): Promise<ApiReply<T>> {
    const asked = order
    state.isPaying = true
    try {
      return await accepted(request)
    } catch (failure) {
      if (order !== asked) throw failure
      const by = state.step || 'server'
      if (isUnanswered(failure)) {
        state.isUnsure = true
        closeStep()
      }
      // A password that went along with a voucher code is found wrong only here.
      else if (by === 'password' || (password && failureText(failure).includes('密码'))) {
        ask('password')
        checkPassword()
      }
      const isDone = saysPaid(failure) || (await isPaid?.())
      if (order !== asked) throw failure
      // The road has said that it failed, which is not so, or which nobody knows.
      if (isUnanswered(failure) && (isDone || !isPaid)) hideToast()
      if (isDone) {
        closeStep()
        await onPaid(by)
      } else if (saysClosed(failure)) refuse(failure)
      else if (!isPaid && state.isUnsure) await onReturn()
      throw failure
    } finally {
      if (order === asked) state.isPaying = false
    }
  }

  function ask(step: PaymentStep) {
    state.step = step
    state.typed = ''
  }
  function closeStep() {
    state.step = ''
    state.typed = ''
    password = ''
  }

  const pay = (more: { authCode?: string } = {}) =>
    taken(
      aggregatePay({
        ...order!.trade(),
        type: way.type,
        order_no: order!.order_no,
        pay_password: password,
        ...more,
      }),
    )

  async function finish(message: string, by: PaymentStep) {
    const asked = order
    closeStep()
    state.isTaken = true
    // After a pause the next page shows the outcome as well: the toast makes way for it.
    showToast(message, { duration: pause || undefined })
    if (pause) await promiseTimeout(pause)
    if (order === asked) await onPaid(by)
  }

  async function askVoucher() {
    await accepted(sendVoucherCode(order!.voucher))
    ask('voucher')
  }
  function askSms(given: typeof keys) {
    keys = given
    ask('sms')
    countdown.start(60)
  }

  /** UnionPay has to know of the transaction first. Its app may take its time: nothing waits for that. */
  async function startUnionPay(tn: string) {
    const asked = order
    await promiseTimeout(2000)
    if (order !== asked) return
    outside.expect()
    payByUnionPay(tn).then(isPaid => {
      if (order !== asked) return
      if (isPaid) onPaid('unionpay')
      else outside.fail('银联支付失败')
    })
  }

  /** An amount that never came is asked for again; one that the member has not seen yet needs another tap. */
  async function isAmountAgreed() {
    const asked = order
    if (await isAmountKnown) return order === asked
    const shown = toFen(state.money)
    if (order !== asked || !(await askAmount(state.chosen)) || order !== asked) return false
    return check([toFen(state.money) === shown, '支付金额已更新，请确认后支付'])
  }

  async function begin() {
    if (state.failure) return restart()
    const chosen = state.ways.find(({ type }) => type === state.chosen)
    if (!chosen) return showToast(noWay)
    if (!(await isAmountAgreed())) return
    way = chosen
    const pwdpay = Number(way.pwdpay)
    if (pwdpay === 1) return ask('password')
    if (pwdpay === 3) return askVoucher()
    const { data, msg } = await pay()
    if (pwdpay === 2) await outside.leave(() => openBrowser(String(data)))
    else if (way.type === 'huijubankpay') await startUnionPay(data)
    else if (way.type === 'PAY_WAY_HUIPAY_WECHAT') {
      const link: string = readJson(data)?.scheme_code ?? ''
      await outside.leave(
        () => openAppLink(link),
        link.startsWith('weixin:') ? '请先安装微信' : undefined,
      )
    } else if (protocolWays.includes(way.type)) askSms({ paygateBizSn: data })
    else if (quickWays.includes(way.type))
      askSms({ req_date: data.req_date, req_seq_id: data.req_seq_id })
    else {
      state.isUnsure = true
      await onAccepted(msg || '支付请求已提交')
    }
  }

  async function setFirstPassword() {
    const asked = order
    try {
      await accepted(setPayPassword(password))
    } catch (failure) {
      const lacksOne = order === asked && (await lacksPayPassword())
      if (order !== asked) throw failure
      state.lacksPassword = lacksOne !== false
      // Only its answer was lost.
      if (state.lacksPassword || !isUnanswered(failure)) throw failure
      hideToast()
    }
    state.lacksPassword = false
  }

  const steps: Record<PaymentStep, () => Promise<unknown>> = {
    async password() {
      password = state.typed
      if (state.lacksPassword) await setFirstPassword()
      if (way.type === 'propmoneypay') return askVoucher()
      const { msg } = await pay()
      return finish(msg, 'password')
    },
    async voucher() {
      const { data, msg } = await pay({ authCode: state.typed })
      if (protocolWays.includes(way.type)) return askSms({ paygateBizSn: data })
      return finish(msg, 'voucher')
    },
    async sms() {
      const { paygateBizSn = '', req_date = '', req_seq_id = '' } = keys
      const quick = { req_date, req_seq_id, sms_code: state.typed }
      const confirmation =
        {
          PAY_WAY_HUIPAY_BANK: () => confirmQuickPay(quick),
          PAY_WAY_KUAIPAY_BANK: () => confirmCommonQuickPay({ ...quick, type: way.type }),
        }[way.type] ?? (() => confirmProtocolPay({ paygateBizSn, smsCode: state.typed }))
      // Right or wrong, a code is good for one answer.
      const { msg } = await taken(confirmation().finally(closeStep))
      return finish(msg, 'sms')
    },
  }

  function refuseResend(failure: unknown): never {
    showToast('发送失败')
    throw failure
  }
  async function resend() {
    if (countdown.seconds.value) return
    if (quickWays.includes(way.type)) return begin()
    const { msg } = await accepted(
      resendProtocolPaySms({ paygateBizSn: keys.paygateBizSn! }).catch(refuseResend),
    )
    showToast(msg)
    countdown.start(60)
  }

  // One lock for every step: a payment on its way is never sent twice.
  const { submit, busy } = useSubmit((run: () => unknown) => run())

  return reactive({
    ...toRefs(state),
    isUnionPayInstalled,
    busy,
    /** Until another SMS may be asked for. */
    seconds: computed(() => countdown.seconds.value),
    start,
    stop,
    /** Asks for the ways again. */
    retry: () => submit(restart),
    choose: async (type: string) => order && !busy.value && !state.step && choose(type),
    bindCard,
    /** "确认支付" */
    confirm: () => submit(begin),
    /** The member has typed what the step asks for. */
    give: () =>
      submit(() => {
        const { step, typed, lacksPassword } = state
        const empty =
          step === 'password' && lacksPassword
            ? '支付密码不能为空'
            : emptyMessages[step || 'password']
        const isGiven =
          step &&
          check(
            [typed, empty],
            [step !== 'password' || /^\d{6}$/.test(typed), '支付密码必须是6位数字'],
          )
        return isGiven && steps[step]()
      }),
    resend: () => submit(resend),
    closeStep: () => busy.value || closeStep(),
  })
}
export type Payment = ReturnType<typeof usePayment>
/** What `pay-steps` needs of a payment. */
export type PaymentSteps = Pick<
  Payment,
  'step' | 'typed' | 'busy' | 'seconds' | 'give' | 'resend' | 'closeStep'
> &
  Partial<Pick<Payment, 'lacksPassword'>>
