import { findCentralScroller } from './keyboard'

interface MousePress {
  target: Element
  x: number
  y: number
  /** The horizontally scrolling row that was pressed, and its scroll position. */
  row: Element | null
  rowScrollLeft: number
}
// Swipeable components only listen to touch events, so a mouse press is translated into a touch.
let press: MousePress | undefined
/**
 * Whether the mouse press still counts as a click. Like a touch, it no longer does after a drag, or
 * if a touch handler has called `preventDefault`.
 */
let isClick = true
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
  isClick = true
  isSelectingText = false
  press = undefined
  const isMainMouseButton = event.pointerType === 'mouse' && event.button === 0
  if (!isMainMouseButton || !(target instanceof Element)) return
  const row = target.closest('.overflow-x-auto')
  press = { target, x, y, row, rowScrollLeft: row?.scrollLeft ?? 0 }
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
  if (Math.hypot(event.clientX - x, event.clientY - y) >= 10) isClick = false
  if (isClick || isSelectingText) return
  const isAccepted = dispatchTouch(target, 'touchmove', event)
  if (isAccepted && row) row.scrollLeft = rowScrollLeft + x - event.clientX
}

function onPointerEnd(event: PointerEvent) {
  if (!press) return
  const isDrag = !isClick
  const touchType = event.type === 'pointerup' ? 'touchend' : 'touchcancel'
  const isAccepted = dispatchTouch(press.target, touchType, event)
  isClick = isAccepted && !isDrag
  press = undefined
  // Browsers send `pointercancel` when a finger swipes. Do the same for a drag, so that the next
  // click does not count as a double tap.
  if (isDrag) dispatchEvent(new Event('pointercancel'))
}

/** Stops the click that browsers send after a drag. Clicks by keyboard have a `detail` of 0. */
function stopClickAfterDrag(event: MouseEvent) {
  if (isClick || event.detail === 0) return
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
addEventListener('click', stopClickAfterDrag, true)
addEventListener('wheel', onWheel, { passive: true })
