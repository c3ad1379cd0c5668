import { defineStore } from 'pinia'
import {
  getInit,
  getNewVersion,
  getSite,
  type Copyright,
  type InitInfo,
  type SiteInfo,
  type VersionInfo,
} from '@/api/site'
import { pageTable } from '@/config/pages'
import { buildSettings } from '@/config/settings'
import { getStorage, removeStorage, setStorage } from '@/platform/storage'
import {
  getAppBuild,
  getAppVersion,
  getSystemInfo,
  isPhone,
  platform,
  type SystemInfo,
} from '@/platform/system'
import type { RequestOptions } from '@/request/client'
import { useConfigStore } from './config'
import { useMemberStore } from './member'

/** Place that the member has chosen. `valid_time` is when it expires, in Unix seconds. */
export interface PlaceInfo {
  latitude?: number | string
  longitude?: number | string
  valid_time?: number
  [field: string]: any
}

export interface StoredShare {
  wechatOptions: { title?: string; desc?: string; link?: string; imgUrl?: string }
  weappOptions: { title?: string; path?: string; query?: string; imageUrl?: string }
}

/** Returns the stored mode of the app (1: professional), or that of the build if none is stored. */
function readProType(): string | number {
  const stored = getStorage('pro_type')
  return stored === '' ? buildSettings.PRO_TYPE : stored
}

/** Whether this phone can install a new version of the app. */
async function canInstall(version: VersionInfo | null): Promise<boolean> {
  if (!version?.version_name) return false
  if (version.upgrade_type !== 'hot') return true
  const { isUsableUpdate } = await import('@/platform/update')
  return isUsableUpdate(version.signature)
}

const tabs = pageTable.tabBar.list.map((tab, id) => ({ ...tab, id }))

export const useSystemStore = defineStore('system', {
  state: () => ({
    site: null as SiteInfo | null,
    siteApps: [] as unknown[],
    siteAddons: [] as string[],
    currRoute: '',
    mapConfig: { is_open: 1, valid_time: 0 },
    initStatus: 'wait' as 'wait' | 'finish',
    menuButtonInfo: { height: 0, top: 0, right: 0, width: 0 },
    shareCallback: null as null | (() => void),
    defaultPositionAddress: '定位中',
    diyAddressInfo: null as PlaceInfo | null,
    systemInfo: null as SystemInfo | null,
    topTabbarInfo: { height: 0, fullHeight: '' as string | number },
    appConfig: { wechat_app_id: '', weapp_original: '' },
    shareOptions: { wechatOptions: {}, weappOptions: {} } as StoredShare,
    versionInfo: null as VersionInfo | null,
    updateVersionPopup: false,
    copyright: null as Copyright | null,
    aiAssistantEnabled: false,
    proType: readProType(),
    /** Whether the server allows the professional mode, according to its last response. */
    allowsPro: true,
  }),
  getters: {
    /**
     * Visible tabs. The first and the last are always visible, the others only in professional mode
     * if the server allows it.
     */
    tabs(state) {
      const isPro = Number(state.proType) === 1 && state.allowsPro
      const isFirstOrLast = (id: number) => id === 0 || id === tabs.length - 1
      return tabs.filter(({ id }) => isPro || isFirstOrLast(id))
    },
  },
  actions: {
    setProType(value: string | number) {
      this.proType = value
      setStorage('pro_type', value)
    },
    setSite(site: SiteInfo) {
      this.site = site
      this.siteApps = site.app ?? []
      this.siteAddons = (site.site_addons ?? []).map(({ key }) => key)
    },
    applyInit(init: InitInfo) {
      const config = useConfigStore()
      config.tabbarList = init.tabbar_list ?? []
      if (init.map_config) {
        this.mapConfig = {
          is_open: init.map_config.is_open,
          valid_time: init.map_config.valid_time,
        }
        setStorage('mapConfig', this.mapConfig)
      }
      if (init.theme_list) config.setTheme(init.theme_list)
      if (init.site_info) this.setSite(init.site_info)
      this.copyright = init.copyright ?? null
      useMemberStore().levelList = init.member_level ?? null
      if (init.login_config) config.setLogin(init.login_config)
      setStorage('member_exist', init.member_exist)
      if (init.app_config) this.appConfig = init.app_config
      this.initStatus = 'finish'
      this.fetchAiAssistantStatus()
      removeStorage('isBindMobile')
    },
    /**
     * Loads and applies the site's settings, then runs `callback`. Does nothing if the request
     * fails.
     */
    async getInitFn(callback?: () => void) {
      const reply = await getInit({ url: '', openid: getStorage('openid') }).catch(() => undefined)
      if (!reply?.data) return
      this.applyInit(reply.data)
      callback?.()
    },
    fetchAiAssistantStatus() {
      this.aiAssistantEnabled = false
    },
    async getSiteInfoFn() {
      const reply = await getSite().catch(() => undefined)
      if (reply?.data) this.setSite(reply.data)
    },
    /**
     * Stores the chosen place for as long as the site's settings allow. Without a place, removes
     * the stored one.
     */
    setAddressInfo(address: PlaceInfo = {}) {
      const validMinutes = this.mapConfig.valid_time
      const expiry = new Date()
      // The period starts with the current minute, because `setSeconds` replaces its seconds.
      expiry.setSeconds(60 * validMinutes)
      const place = { ...address, valid_time: expiry.getTime() / 1000 }
      this.diyAddressInfo = { ...this.diyAddressInfo, ...place }
      const hasPlace = Object.keys(address).length > 0
      if (hasPlace) setStorage('location_address', place)
      else removeStorage('location_address')
    },
    setTopTabbar(info: { height?: number }) {
      const height = info.height || 0
      this.topTabbarInfo = {
        ...this.topTabbarInfo,
        ...info,
        height,
        fullHeight: height && `${height}px`,
      }
    },
    readSystemInfo() {
      this.systemInfo = getSystemInfo()
    },
    /**
     * Checks for a newer version of the app, and stores its data only if this phone can install it.
     * Does nothing in a browser.
     */
    async getVersionInfoFn(options?: RequestOptions) {
      if (!isPhone) return
      const installed = {
        platform,
        version_name: await getAppVersion(),
        version_code: await getAppBuild(),
      }
      const { data } = await getNewVersion(installed, options)
      const newest = data as VersionInfo | null
      this.versionInfo = (await canInstall(newest)) ? newest : null
    },
    showUpdateVersion() {
      this.updateVersionPopup = true
    },
  },
})
