import type { Query } from '@/platform/urls'
import { cached, dropCached } from '@/request/cache'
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

/** One entry of a block's list: a picture, a title or both, and where it leads. */
export interface DiyEntry {
  id?: string
  title?: string
  imageUrl?: string
  imgWidth?: number
  imgHeight?: number
  link?: DiyLink
  [setting: string]: any
}

/** How a block's slides follow each other, and the dots below them. */
export interface DiySwiper {
  /** Seconds; nothing moves by itself without it. */
  interval?: number
  indicatorColor?: string
  indicatorActiveColor?: string
  /** "style-2" draws bars. */
  indicatorStyle?: string
  indicatorAlign?: 'left' | 'center' | 'right'
}

export interface DiyFont {
  size?: number
  weight?: string
  color?: string
}

/** What every block of a decorated page may say of itself. Sizes are layout units of two rpx. */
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
  /** The block's own box, and the boxes inside it. */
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
/** One block of a decorated page; each kind types its own settings beside its template. */
export interface DiyItem extends DiyBlockBase {
  [setting: string]: any
}

/** "style-2" has its title on the left, "style-3" a picture and a search box, "style-4" the name of a nearby store. */
export interface TopStatusBar {
  isShow?: boolean
  bgColor?: string
  textColor?: string
  style?: string
  imageUrl?: string
  placeholder?: string
  /** Where the search box or the store leads. */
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
  /** Shows once for each picture, or with every opening of the page. */
  popWindow?: {
    show?: boolean | number
    id?: number
    imageUrl?: string
    link?: DiyLink
    isAlways?: boolean
  }
  copyright?: { isShow?: boolean; textColor?: string }
  bottomTabBar?: { isShow?: boolean; designNav?: { title?: string; key?: string } }
  /** What a goods page was opened with. */
  goodsParameter?: Query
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
/** After a change of what entries tell of the member. */
export const forgetDesigns = () => dropCached('diyInfo:')
