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
  /** Replaced fields of replies, by route and field name: "site_info[wap_url]". */
  replies: {} as Record<string, Record<string, unknown>>,
}))
