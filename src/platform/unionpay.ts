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

/** Nothing where the phone has no such plug-in, or it fails. */
async function call<Answer>(
  ask: (unionPay: UnionPayPlugin) => Promise<Answer>,
): Promise<Answer | undefined> {
  if (!isAndroid) return
  const { Capacitor, registerPlugin } = await import('@capacitor/core')
  if (Capacitor.isPluginAvailable('UnionPay'))
    return ask((plugin ??= registerPlugin<UnionPayPlugin>('UnionPay'))).catch(() => undefined)
}

export const hasUnionPay = async () => !!(await call(unionPay => unionPay.isInstalled()))?.installed

/** Whether the member paid the transaction in the UnionPay app. */
export const payByUnionPay = async (tn: string) =>
  (await call(unionPay => unionPay.pay({ tn })))?.pay_result === 'success'
