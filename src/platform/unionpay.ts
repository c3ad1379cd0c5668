import { isAndroid } from './system'

/** Our own native plug-in, only for Android: `scripts/phone/UnionPayPlugin.java`. */
interface UnionPayPlugin {
  /** Whether the package `com.unionpay` is installed on the phone. */
  isInstalled(): Promise<{ installed: boolean }>
  /**
   * Opens the payment with the transaction number `tn` in the UnionPay app. Resolves to the result
   * that UnionPay reports afterwards: "success" means paid.
   */
  pay(payment: { tn: string }): Promise<{ pay_result: string }>
}
let plugin: UnionPayPlugin | undefined

/** Calls the plug-in. Resolves to undefined if the phone does not have it, or if the call fails. */
async function callUnionPay<Result>(
  run: (unionPay: UnionPayPlugin) => Promise<Result>,
): Promise<Result | undefined> {
  if (!isAndroid) return
  const { Capacitor, registerPlugin } = await import('@capacitor/core')
  if (!Capacitor.isPluginAvailable('UnionPay')) return
  plugin ??= registerPlugin<UnionPayPlugin>('UnionPay')
  return run(plugin).catch(() => undefined)
}

/** Returns whether the member can pay in the UnionPay app. */
export async function hasUnionPay(): Promise<boolean> {
  const result = await callUnionPay(unionPay => unionPay.isInstalled())
  return !!result?.installed
}

/** Opens the payment in the UnionPay app and returns whether the member has paid. */
export async function payByUnionPay(tn: string): Promise<boolean> {
  const result = await callUnionPay(unionPay => unionPay.pay({ tn }))
  return result?.pay_result === 'success'
}
