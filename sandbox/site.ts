/*
 * Serves the data that the app loads at its start, such as site details, tab bar, login options
 * and theme, along with notices and a few small replies. The settings live in the shared `site`
 * object, which `PUT /sandbox` changes. `siteInfo` and `loginConfig` are functions so that each
 * request reads the current settings.
 */
import type { Announcement, InitInfo } from '../src/api/site'
import { endpoints } from '../src/config/endpoints'
import { api, dateText, daysAgo, ok, paged, params, picture, seeded, site } from './core'
import { signedInMember } from './member'

/**
 * The web address is built from the origin of the request, without its path and query, so it fits
 * whichever host and port the client used.
 */
const siteInfo = (address: string): InitInfo['site_info'] => ({
  status: site.status,
  site_name: '岚栖优选',
  wap_url: `${new URL(address).origin}/wap`,
  phone: '400-800-1234',
  app: [],
  site_addons: ['shop', 'recharge', 'shop_impulse_buy'].map(key => ({ key })),
})
const loginConfig = (): InitInfo['login_config'] => ({
  is_username: '1',
  is_mobile: '1',
  is_auth_register: 1,
  is_force_access_user_info: 0,
  is_bind_mobile: 0,
  agreement_show: site.agreement_show,
  wechat_error: '',
  bg_url: '',
  logo: '',
  desc: '',
})

// Merges the sent fields into the existing object and leaves the others alone. The object must not
// be replaced, because the importing modules share this one.
api.put('/sandbox', async c => ok(c, Object.assign(site, await params(c))))

api.get('/init', c => {
  const init: InitInfo = {
    tabbar_list: [{
      key: 'app',
      value: {
        textColor: '#606266',
        textHoverColor: '#ff4a2b',
        list: [
          { text: '首页', link: { url: '/app/pages/index/index' }, iconPath: 'upload/icon/home.png', iconSelectPath: 'upload/icon/home-heart.png' },
          { text: '我的', link: { url: '/app/pages/member/index' }, iconPath: 'upload/icon/user.png', iconSelectPath: 'upload/icon/user-heart.png' },
        ],
      },
    }],
    map_config: { is_open: 1, valid_time: 30 },
    theme_list: { '--primary-color': '#ff4a2b', '--price-text-color': '#e6211b' },
    site_info: siteInfo(c.req.url),
    copyright: { logo: '', copyright_desc: '岚栖优选 提供技术支持', copyright_link: '', icp: '演示备案号', gov_record: '', gov_url: '' },
    member_level: [{ level_id: 1, level_name: '普通会员' }, { level_id: 2, level_name: '黄金会员' }],
    login_config: loginConfig(),
    member_exist: 1,
    app_config: { wechat_app_id: '', weapp_original: '' },
  }
  return ok(c, init)
})
// Uses the same builder as `/init`, so the two replies agree.
api.get('/site', c => ok(c, siteInfo(c.req.url)))
api.get(`/${endpoints.loginConfig}`, c => ok(c, loginConfig()))
api.post(`/${endpoints.visitReport}`, c => ok(c))
api.get('/diy/share', c => ok(c, {}))
api.get('/saas_common/common_config/get_config', c => ok(c, site))
// The code follows from the signed-in member's id: member 12 gets LX12.
api.get('/cloud/invite_code_info', c => ok(c, { invite_code: `LX${signedInMember(c).member_id}` }))

/**
 * The list is built inside a function because its dates are relative to the moment at which it
 * runs.
 */
export const notices = seeded((): { list: Announcement[] } => ({
  list: [
    {
      id: 1,
      title: '春节期间发货安排通知',
      description: '春节期间仓库照常发货，偏远地区时效顺延两天，祝您选购愉快',
      is_modal: 1,
      create_time: dateText(daysAgo(1)),
      content: '<p>亲爱的会员：</p><p>春节期间仓库<strong>照常发货</strong>，偏远地区时效顺延两天。</p><p>客服在线时间调整为每日 9:00 至 18:00。</p>',
    },
    {
      id: 2,
      title: '会员积分兑换规则调整',
      description: '自下月起，积分有效期延长至两年',
      is_modal: 0,
      create_time: dateText(daysAgo(9)),
      content: '<p>自下月起，积分有效期延长至两年。</p>',
    },
  ],
}))
api.get('/saas_common/content/getContentList', async c => ok(c, await paged(c, notices.list)))

api.get(`/${endpoints.poster}`, c => ok(c, { url: picture('poster', 'qrcode') }))
