import { Capacitor, registerPlugin } from '@capacitor/core'
import { isAndroid } from './system'

/** Our own native plug-in, on Android only; a browser and a package without it have none. */
interface UnionPayPlugin {
  /** Whether the package `com.unionpay` is on the phone. */
  isInstalled(): Promise<{ installed: boolean }>
  /**
   * Starts `com.unionpay.uppayplugin.JARActivity` of the app's own package with the extra `tn`, and answers with the extra
   * `pay_result` of the one `unionpay_result` broadcast that follows: "success" is paid.
   */
  pay(payment: { tn: string }): Promise<{ pay_result: string }>
}
let plugin: UnionPayPlugin | undefined
const unionPay = () =>
  isAndroid && Capacitor.isPluginAvailable('UnionPay') ? (plugin ??= registerPlugin<UnionPayPlugin>('UnionPay')) : undefined

export const hasUnionPay = async () =>
  !!(
    await unionPay()
      ?.isInstalled()
      .catch(() => undefined)
  )?.installed

/** Whether the member paid the transaction in the UnionPay app. */
export const payByUnionPay = async (tn: string) =>
  (
    await unionPay()
      ?.pay({ tn })
      .catch(() => undefined)
  )?.pay_result === 'success'
