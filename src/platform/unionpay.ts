import { isAndroid } from './system'

/**
 * Our own native plug-in for Android. Browsers do not have it, nor do packages built without it.
 */
interface UnionPayPlugin {
  /** Whether the package `com.unionpay` is installed on the phone. */
  isInstalled(): Promise<{ installed: boolean }>
  /**
   * Starts the activity `com.unionpay.uppayplugin.JARActivity` of the app's own package with the
   * extra `tn`. Resolves to the extra `pay_result` of the single `unionpay_result` broadcast that
   * follows. "success" means paid.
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
