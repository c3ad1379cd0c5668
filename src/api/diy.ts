import { cached } from '@/request/cache'
import { requestClient } from '@/request/client'

/** What a block carries for a tap. */
export interface DiyLink {
  name?: string
  title?: string
  url?: string
  mobile?: string
  appid?: string
  parent?: string
  action?: string
}

/** One block of a decorated page; each kind adds settings of its own. */
export interface DiyItem {
  id: string
  componentName: string
  componentTitle?: string
  margin?: { top: number; bottom: number; both: number }
  pageStartBgColor?: string
  pageEndBgColor?: string
  pageGradientAngle?: string
  position?: string
  pageStyle?: string
  componentIsShow?: boolean
  [setting: string]: any
}

export interface DiyGlobal {
  title?: string
  pageStartBgColor?: string
  pageEndBgColor?: string
  pageGradientAngle?: string
  bgUrl?: string
  bgHeightScale?: number
  topStatusBar?: { isShow?: boolean; bgColor?: string; textColor?: string; [setting: string]: any }
  popWindow?: { show?: boolean | number; id?: number; [setting: string]: any }
  copyright?: { isShow?: boolean; textColor?: string }
  bottomTabBar?: { isShow?: boolean; designNav?: { title?: string; key?: string } }
  goodsParameter?: unknown
}

export interface DiyLayout {
  pageMode: string
  title: string
  global: DiyGlobal
  value: DiyItem[]
}

/** A page's design as the server keeps it; `value` and `share` are JSON text. */
export interface DiyPage {
  id: number
  title: string
  mode: string
  value: string
  share: string
  page: string
}

export const getDiyInfo = (params: { id?: string | number; name?: string } = {}) =>
  cached(`diyInfo:${JSON.stringify(params)}`, () => requestClient.get<DiyPage>('diy/diy', params))
