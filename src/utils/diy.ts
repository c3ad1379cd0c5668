import { computed } from 'vue'
import type { DiyBlockBase, DiyEntry, DiyFont, DiyGlobal, DiyItem } from '@/api/diy'
import { useDiyStore } from '@/stores/diy'
import { resolveImageUrl } from './address'
import { rpx } from './sizes'

/** Props of every block on a custom page. */
export interface DiyBlock {
  component: DiyItem
  index: number
  global?: DiyGlobal
  scrollBool?: boolean
}

/**
 * Returns the settings of a block. `Own` is the type of the settings that only this kind of block
 * has. In the design preview, the settings come from the page layout that is being edited.
 */
export function useBlockSettings<Own = Record<string, any>>(props: DiyBlock) {
  const diy = useDiyStore()
  return computed(() => {
    const editedBlock = diy.mode === 'decorate' ? diy.value[props.index] : undefined
    return (editedBlock || props.component) as DiyBlockBase & Own
  })
}

/** Returns the entries of a block. In the design preview, an empty block shows samples. */
export function useBlockEntries(props: DiyBlock, sampleCount = 4) {
  const diy = useDiyStore()
  const settings = useBlockSettings(props)
  return computed<DiyEntry[]>(() => {
    const entries: DiyEntry[] = settings.value.list ?? []
    if (entries.length || diy.mode !== 'decorate') return entries
    return Array.from({ length: sampleCount }, (_, index) => ({
      id: `sample-${index}`,
      title: `示例${index + 1}`,
    }))
  })
}

/** Returns a gradient between two colours, or the first colour if there is no second one. */
export function background(start?: string, end?: string, angle?: string) {
  if (start && end) return `linear-gradient(${angle || 'to bottom'}, ${start}, ${end})`
  return start || undefined
}

/** Converts a size from a page layout, where one unit is 2 rpx. */
export const layoutSize = (size?: number | string) => rpx(2 * (Number(size) || 0))

/**
 * Returns the style of rounded corners, with one radius for the two upper corners and one for the
 * two lower corners.
 */
export function roundedCorners(top?: number, bottom?: number) {
  if (!top && !bottom) return {}
  return {
    borderRadius: `${layoutSize(top)} ${layoutSize(top)} ${layoutSize(bottom)} ${layoutSize(bottom)}`,
  }
}

/**
 * Returns the style of a block's box: its background colour, or its picture darkened by a
 * transparent layer, and its rounded corners.
 */
export function boxStyle(settings: DiyBlockBase) {
  const picture = settings.componentBgUrl
  return {
    background: picture
      ? darkenedPicture(picture, settings.componentBgAlpha)
      : background(
          settings.componentStartBgColor || settings.componentBgColor,
          settings.componentEndBgColor,
          settings.componentGradientAngle,
        ),
    ...roundedCorners(settings.topRounded, settings.bottomRounded),
  }
}

/** Returns a background picture below a black layer, whose opacity is given in tenths. */
function darkenedPicture(path: string, opacity = 0) {
  const layer = `rgba(0,0,0,${opacity / 10})`
  return `linear-gradient(${layer}, ${layer}), url("${resolveImageUrl(path)}") center / cover no-repeat`
}

export const elementStyle = (settings: DiyBlockBase) => ({
  background: settings.elementBgColor || undefined,
  ...roundedCorners(settings.topElementRounded, settings.bottomElementRounded),
})

export const fontStyle = ({ size, weight, color }: DiyFont = {}) => ({
  fontSize: size ? layoutSize(size) : undefined,
  fontWeight: weight,
  color,
})
