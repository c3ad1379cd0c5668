import { seeded } from '../basics'

/**
 * Settings of the site. PUT /api/sandbox with any of these fields changes them while the sandbox
 * runs.
 */
export const site = seeded(() => ({
  status: 1,
  is_pro_global: 1,
  is_reviewing: 0,
  agreement_show: 1,
  /** Route of the request that the sandbox rejects: "GET /member/address". */
  refused: '',
  /**
   * Requests that get a gateway's error page. An entry may add the name of a parameter: it then
   * applies only to requests with a value for it, "GET /shop/order_create/calculate discount[coupon_id]".
   */
  unavailable: [] as string[],
  /** Replaced fields of replies, by route and field name: "site_info[wap_url]". */
  replies: {} as Record<string, Record<string, unknown>>,
}))
