import { seeded } from '../basics'

/** What the operator can switch while the sandbox runs: PUT /api/sandbox with any of these. */
export const site = seeded(() => ({
  status: 1,
  is_pro_global: 1,
  is_reviewing: 0,
  agreement_show: 1,
  refused: '',
}))
