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
  refused: '',
}))
