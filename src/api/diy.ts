import type { JsonText } from './types'
import type { Query } from '@/platform/urls'
import { loadCached, removeCached } from '@/request/cache'
import { requestClient } from '@/request/client'

/** Link target of a block or of one of its entries. */
export interface DiyLink {
  name?: string
  title?: string
  url?: string
  mobile?: string
  appid?: string
  parent?: string
  action?: string
}

/** An entry in a block's list: a picture, a title or both, with its link. */
export interface DiyEntry {
  id?: string
  title?: string
  imageUrl?: string
  imgWidth?: number
  imgHeight?: number
  link?: DiyLink
  [setting: string]: any
}

/** Carousel settings of a block: autoplay and indicators. */
export interface DiySwiper {
  /** Autoplay interval in seconds; without an interval, the slides do not advance automatically. */
  interval?: number
  indicatorColor?: string
  indicatorActiveColor?: string
  /** "style-2": bars instead of dots. */
  indicatorStyle?: string
  indicatorAlign?: 'left' | 'center' | 'right'
}

export interface DiyFont {
  size?: number
  weight?: string
  color?: string
}

/**
 * Settings common to all blocks of a custom page, whose layout the server defines. Sizes are in
 * layout units of 2 rpx.
 */
export interface DiyBlockBase {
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
  /** Appearance of the block itself (`component…`) and of the boxes inside it (`element…`). */
  componentStartBgColor?: string
  componentEndBgColor?: string
  componentGradientAngle?: string
  componentBgColor?: string
  componentBgUrl?: string
  componentBgAlpha?: number
  topRounded?: number
  bottomRounded?: number
  elementBgColor?: string
  topElementRounded?: number
  bottomElementRounded?: number
  list?: DiyEntry[]
}
/** A block of a custom page. Each block type declares its own settings next to its template. */
export interface DiyItem extends DiyBlockBase {
  [setting: string]: any
}

/** Top bar of a custom page. */
export interface TopStatusBar {
  isShow?: boolean
  bgColor?: string
  textColor?: string
  /**
   * "style-2": title on the left; "style-3": picture and search box; "style-4": name of a nearby
   * store.
   */
  style?: string
  imageUrl?: string
  placeholder?: string
  /** Link of the search box or of the store name. */
  link?: DiyLink
}

export interface DiyGlobal {
  title?: string
  pageStartBgColor?: string
  pageEndBgColor?: string
  pageGradientAngle?: string
  bgUrl?: string
  bgHeightScale?: number
  topStatusBar?: TopStatusBar
  /** Popup. Shown once per picture, or on every visit if `isAlways` is set. */
  popWindow?: {
    show?: boolean | number
    id?: number
    imageUrl?: string
    link?: DiyLink
    isAlways?: boolean
  }
  copyright?: { isShow?: boolean; textColor?: string }
  bottomTabBar?: { isShow?: boolean; designNav?: { title?: string; key?: string } }
  /** On a goods page: the query parameters that identify the goods. */
  goodsParameter?: Query
}

export interface DiyLayout {
  pageMode: string
  title: string
  global: DiyGlobal
  value: DiyItem[]
}

/** Page layout as stored by the server. `value` and `share` are JSON text. */
export interface DiyPage {
  id: number
  title: string
  mode: string
  value: JsonText<Pick<DiyLayout, 'global' | 'value'>>
  share: string
  page: string
}

export const getDiyInfo = (params: { id?: string | number; name?: string } = {}) =>
  loadCached(`diyInfo:${JSON.stringify(params)}`, () =>
    requestClient.get<DiyPage>('diy/diy', params),
  )
/** Drops the cached page layouts. Call this after a change of member data that layouts contain. */
export const dropCachedLayouts = () => removeCached('diyInfo:')
