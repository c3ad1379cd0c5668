import { appWidth } from '@/platform/system'

/** Converts a length in rpx (the app's width is 750 rpx) for an inline style. */
export const rpx = (size: number | string) => `calc(var(--rpx) * ${Number(size) || 0})`

/** Converts a length in px to rpx, for the current width of the app. */
export const pxToRpx = (px: number) => (px * 750) / appWidth()

/**
 * Returns the top padding of a page with its own header, below the status bar. `navBarHeight` is in
 * px, `safeMargin` in rpx.
 */
export const navBarTopPadding = ({ navBarHeight = 0, safeMargin = 10 } = {}) =>
  `calc(var(--safe-top) + ${navBarHeight}px + ${rpx(safeMargin)})`
