import type { SignedIn } from '@/api/signIn'
import { cpsPost } from '@/request/partner'

/**
 * Signs in with a single-use code that the host app has obtained. `planet_id` is the ID of the
 * member's cloud account.
 */
export const authorize = (form: { planet_id: string; auth_code: string }) =>
  cpsPost<SignedIn>('/cloud/authorized', form, { silent: true })
