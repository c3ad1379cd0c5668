import { computed } from 'vue'
import type { DiyBlockBase, DiyEntry, DiyFont, DiyGlobal, DiyItem } from '@/api/diy'
import { useDiyStore } from '@/stores/diy'
import { resolveImageUrl } from './address'
import { rpx } from './sizes'

/** Props of every block on a designed page. */
export interface DiyBlock {
  component: DiyItem
  index: number
  global?: DiyGlobal
  scrollBool?: boolean
}

/**
 * Returns the settings of a block; `Own` are those of its kind. In the design preview they come
 * from the design that is being edited.
 */
export function useBlockSettings<Own = Record<string, any>>(props: DiyBlock) {
  const diy = useDiyStore()
  return computed(
    () =>
      ((diy.mode === 'decorate' && diy.value[props.index]) || props.component) as DiyBlockBase &
        Own,
  )
}

/** Returns the entries of a block. In the design preview, an empty block shows samples. */
export function useEntries(props: DiyBlock, samples = 4) {
  const diy = useDiyStore()
  const settings = useBlockSettings(props)
  return computed<DiyEntry[]>(() => {
    const list: DiyEntry[] = settings.value.list ?? []
    return list.length || diy.mode !== 'decorate'
      ? list
      : Array.from({ length: samples }, (_, at) => ({ id: `sample-${at}`, title: `示例${at + 1}` }))
  })
}

export function background(start?: string, end?: string, angle = 'to bottom') {
  return start && end ? `linear-gradient(${angle}, ${start}, ${end})` : start || undefined
}

/** Converts a size from a page layout, where one unit is 2 rpx. */
export const unit = (size?: number | string) => rpx(2 * (Number(size) || 0))

export function corners(top?: number, bottom?: number) {
  return top || bottom
    ? { borderRadius: `${unit(top)} ${unit(top)} ${unit(bottom)} ${unit(bottom)}` }
    : {}
}

/**
 * Returns the style of a block's box: its background colour, or its picture darkened by a
 * transparent layer, and its rounded corners.
 */
export function boxStyle(settings: DiyBlockBase) {
  const veil = `rgba(0,0,0,${(settings.componentBgAlpha || 0) / 10})`
  return {
    background: settings.componentBgUrl
      ? `linear-gradient(${veil}, ${veil}), url("${resolveImageUrl(settings.componentBgUrl)}") center / cover no-repeat`
      : background(
          settings.componentStartBgColor || settings.componentBgColor,
          settings.componentEndBgColor,
          settings.componentGradientAngle,
        ),
    ...corners(settings.topRounded, settings.bottomRounded),
  }
}

export const elementStyle = (settings: DiyBlockBase) => ({
  background: settings.elementBgColor || undefined,
  ...corners(settings.topElementRounded, settings.bottomElementRounded),
})

export const fontStyle = ({ size, weight, color }: DiyFont = {}) => ({
  fontSize: size ? unit(size) : undefined,
  fontWeight: weight,
  color,
})
