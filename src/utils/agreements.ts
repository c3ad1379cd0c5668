import { buildSettings } from '@/config/settings'
import type { OpenPage } from './navigation'

const ofSite = (title: string, path: string): OpenPage => ({
  url: '/addon/agreement/pages/agreement/index',
  param: { title, url: buildSettings.AGREEMENT_URL + path },
})
const ofShop = (key: string): OpenPage => ({ url: '/app/pages/auth/agreement', param: { key } })

/** What a member agrees to: pages of the agreement site, and texts that the shop keeps on its server. */
export const agreements = {
  user: ofSite('用户协议', '/xieyi/consumer.html'),
  privacy: ofSite('隐私协议', '/xieyi/privcy-tovn.html'),
  shopUser: ofShop('service'),
  shopPrivacy: ofShop('privacy'),
}
