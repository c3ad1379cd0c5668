import type { SignedIn } from '@/api/signIn'
import { cpsPost } from '@/request/partner'

/** Signs in with a single-use code that the host app obtained for this planet id. */
export const authorize = (form: { planet_id: string; auth_code: string }) =>
  cpsPost<SignedIn>('/cloud/authorized', form, { silent: true })
