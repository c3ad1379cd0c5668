import { findCentralScroller } from './keyboard'

// Swipeable components only listen to touch events, so a mouse press is translated into a touch.

interface MousePress {
  target: Element
  x: number
  y: number
  isDrag: boolean
  /** The horizontally scrolling row that was pressed, and its scroll position. */
  row: Element | null
  rowScrollLeft: number
}
/** The current press of the main mouse button. */
let press: MousePress | undefined
/**
 * Whether to stop the click that follows the last press of the mouse button. As with a finger,
 * there is no click after a drag, or if a touch handler has called `preventDefault`.
 */
let isClickPrevented = false
let isSelectingText = false

/**
 * Dispatches a touch event for the mouse. Returns false if a handler has called `preventDefault`.
 */
function dispatchTouch(target: Element, type: string, event: PointerEvent): boolean {
  const touches = event.buttons ? [event] : []
  const touchEvent = new Event(type, { bubbles: true, cancelable: true })
  Object.assign(touchEvent, { touches, targetTouches: touches, changedTouches: [event] })
  return target.dispatchEvent(touchEvent)
}

function onPointerDown(event: PointerEvent) {
  const { target, clientX: x, clientY: y } = event
  isClickPrevented = false
  isSelectingText = false
  press = undefined
  const isMainMouseButton = event.pointerType === 'mouse' && event.button === 0
  if (!isMainMouseButton || !(target instanceof Element)) return
  const row = target.closest('.overflow-x-auto')
  press = { target, x, y, isDrag: false, row, rowScrollLeft: row?.scrollLeft ?? 0 }
  // A field's clear icon cancels the touch, so that the cursor stays in the field: cancel the mouse
  // press, too.
  const isAccepted = dispatchTouch(target, 'touchstart', event)
  if (!isAccepted) event.preventDefault()
}

function onPointerMove(event: PointerEvent) {
  // The button may have been released without an event, over a context menu.
  if (!press || !event.buttons) return
  const { target, x, y, row, rowScrollLeft } = press
  // Only a movement of 10 px is a drag, because a hand trembles while it clicks. Do not check
  // whether a handler has prevented the move, because an open sheet prevents every move.
  if (Math.hypot(event.clientX - x, event.clientY - y) >= 10) press.isDrag = true
  if (!press.isDrag || isSelectingText) return
  const isAccepted = dispatchTouch(target, 'touchmove', event)
  if (isAccepted && row) row.scrollLeft = rowScrollLeft + x - event.clientX
}

function onPointerEnd(event: PointerEvent) {
  if (!press) return
  const { target, isDrag } = press
  const touchType = event.type === 'pointerup' ? 'touchend' : 'touchcancel'
  const isAccepted = dispatchTouch(target, touchType, event)
  isClickPrevented = isDrag || !isAccepted
  press = undefined
  // Browsers send `pointercancel` when a finger swipes. Do the same for a drag, so that the next
  // click does not count as a double tap.
  if (isDrag) dispatchEvent(new Event('pointercancel'))
}

function stopPreventedClick(event: MouseEvent) {
  const isByKeyboard = event.detail === 0
  if (!isClickPrevented || isByKeyboard) return
  event.stopPropagation()
  event.preventDefault()
}

/** Lets the mouse wheel scroll the app even if the pointer is beside the app's column. */
function onWheel({ target, deltaY, ctrlKey }: WheelEvent) {
  // With Ctrl the wheel zooms the page.
  if (ctrlKey || (target as Element).closest('#app')) return
  const scroller = findCentralScroller()
  // The short videos handle the wheel event themselves and prevent scrolling.
  const isAccepted = scroller?.dispatchEvent(new WheelEvent('wheel', { deltaY, cancelable: true }))
  if (scroller && isAccepted) scroller.scrollTop += deltaY
}

addEventListener('pointerdown', onPointerDown, true)
addEventListener('pointermove', onPointerMove, true)
addEventListener('pointerup', onPointerEnd, true)
addEventListener('pointercancel', onPointerEnd, true)
addEventListener('selectstart', () => (isSelectingText = true), true)
addEventListener('dragstart', event => event.preventDefault(), true)
addEventListener('click', stopPreventedClick, true)
addEventListener('wheel', onWheel, { passive: true })
