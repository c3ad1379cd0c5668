import type { SignedIn } from '@/api/signIn'
import { cpsPost } from '@/request/partner'

/** Signs in with a code that the host app got for this planet id; it counts once. */
export const authorize = (form: { planet_id: string; auth_code: string }) =>
  cpsPost<SignedIn>('/cloud/authorized', form, { silent: true })
