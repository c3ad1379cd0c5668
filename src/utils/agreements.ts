import { buildSettings } from '@/config/settings'
import type { OpenPage } from './navigation'

const ofSite = (title: string, path: string): OpenPage => ({
  url: '/addon/agreement/pages/agreement/index',
  param: { title, url: buildSettings.AGREEMENT_URL + path },
})
const ofShop = (key: string): OpenPage => ({ url: '/app/pages/auth/agreement', param: { key } })

/**
 * Agreements that a member accepts. Some are pages of the agreement site, others are texts on the
 * shop's server.
 */
export const agreements = {
  user: ofSite('用户协议', '/xieyi/consumer.html'),
  privacy: ofSite('隐私协议', '/xieyi/privcy-tovn.html'),
  shopUser: ofShop('service'),
  shopPrivacy: ofShop('privacy'),
}
