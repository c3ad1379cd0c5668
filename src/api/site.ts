import { endpoints } from '@/config/endpoints'
import { cached } from '@/request/cache'
import { requestClient, type PagedData } from '@/request/client'
import { cpsGet } from '@/request/partner'

export interface SiteInfo {
  /** 1 is open. */
  status: number
  site_name?: string
  wap_url: string
  phone: string
  app: unknown[]
  site_addons: { key: string }[]
}

export interface LoginConfig {
  is_username: string | number
  is_mobile: string | number
  is_auth_register: number
  is_force_access_user_info: number
  is_bind_mobile: number
  agreement_show: number
  wechat_error: string
  bg_url: string
  logo: string
  desc: string
}

export interface Copyright {
  logo: string
  copyright_desc: string
  copyright_link: string
  icp: string
  gov_record: string
  gov_url: string
}

export interface MemberLevel {
  level_id: number
  level_name: string
}

export interface InitInfo {
  tabbar_list: TabbarDesign[]
  map_config: { is_open: number; valid_time: number }
  /** CSS variable to colour, such as "--primary-color". */
  theme_list: Record<string, string>
  site_info: SiteInfo
  copyright: Copyright
  member_level: MemberLevel[]
  login_config: LoginConfig
  member_exist: unknown
  app_config?: { wechat_app_id: string; weapp_original: string }
}

/** The bottom bar of one area. */
export interface TabbarDesign {
  key: string
  value: {
    textColor: string
    textHoverColor: string
    backgroundColor?: string
    list: { text: string; link: { url: string }; iconPath: string; iconSelectPath: string }[]
  }
}

export const getInit = (params: { url: string; openid: string }) =>
  cached(`initInfo:${JSON.stringify(params)}`, () => requestClient.get<InitInfo>('init', params))

export const getSite = () => requestClient.get<SiteInfo>('site', {}, { silent: true })

export const getLoginSwitches = () => requestClient.get<LoginConfig>(endpoints.loginConfig, {}, { silent: true })

export const reportVisit = (visit: { route: string; params: string; pre_route: string }) =>
  requestClient.post(endpoints.visitReport, visit, { silent: true }).catch(() => {})

export const SHOP_HOME = 1
export const PERSONAL_CENTER = 3

export const getPageConfigInfo = <T = any>(page_id: number | string) => requestClient.get<T>('saas_common/page/get_config_info', { page_id })

export interface Announcement {
  id: number
  title: string
  is_modal: number
  content?: string
  create_time: string
}

export const getCommonContentList = () => cpsGet<PagedData<Announcement>>('/saas_common/content/getContentList')
