import { findCentralScroller } from './keyboard'

// Swipeable components only listen to touch events, so a mouse press is translated into a touch.
let press: { target: Element; x: number; y: number; row: Element | null; left: number } | undefined
/**
 * Whether the press still counts as a click. As with a finger, it does not after a drag, or if a
 * touch handler has called `preventDefault`.
 */
let isClick = true
let isMarkingText = false

/**
 * Dispatches a touch event for the mouse. Returns false if a handler has called `preventDefault`.
 */
function touch(type: string, event: PointerEvent) {
  const touches = event.buttons ? [event] : []
  const given = { touches, targetTouches: touches, changedTouches: [event] }
  return press!.target.dispatchEvent(
    Object.assign(new Event(type, { bubbles: true, cancelable: true }), given),
  )
}

function start(event: PointerEvent) {
  const { target, clientX: x, clientY: y } = event
  isClick = true
  isMarkingText = false
  press = undefined
  if (event.pointerType !== 'mouse' || event.button || !(target instanceof Element)) return
  const row = target.closest('.overflow-x-auto')
  press = { target, x, y, row, left: row?.scrollLeft ?? 0 }
  // A field's clear icon cancels the touch, so that the cursor stays in the field: cancel the mouse
  // press, too.
  if (!touch('touchstart', event)) event.preventDefault()
}

function move(event: PointerEvent) {
  // The button may have been released without an event, over a context menu.
  if (!press || !event.buttons) return
  const { x, y, row, left } = press
  // Only a movement of 10 px is a drag, because a hand trembles while it clicks. Whether a handler
  // prevents the move says nothing: an open sheet prevents every one.
  if (Math.hypot(event.clientX - x, event.clientY - y) >= 10) isClick = false
  if (isClick || isMarkingText) return
  if (touch('touchmove', event) && row) row.scrollLeft = left + x - event.clientX
}

function end(event: PointerEvent) {
  if (!press) return
  const isDrag = !isClick
  isClick = touch(event.type === 'pointerup' ? 'touchend' : 'touchcancel', event) && !isDrag
  press = undefined
  // Browsers send `pointercancel` when a finger swipes. Do the same for a drag, so that the next
  // click does not count as a double tap.
  if (isDrag) dispatchEvent(new Event('pointercancel'))
}

function drop(event: MouseEvent) {
  if (isClick || !event.detail) return
  event.stopPropagation()
  event.preventDefault()
}

/** Lets the mouse wheel scroll the app even beside its column. */
function scroll({ target, deltaY, ctrlKey }: WheelEvent) {
  // With Ctrl the wheel zooms the page.
  const part = ctrlKey || (target as Element).closest('#app') ? undefined : findCentralScroller()
  // The short videos handle the wheel event themselves and prevent scrolling.
  if (part?.dispatchEvent(new WheelEvent('wheel', { deltaY, cancelable: true })))
    part.scrollTop += deltaY
}

addEventListener('pointerdown', start, true)
addEventListener('pointermove', move, true)
addEventListener('pointerup', end, true)
addEventListener('pointercancel', end, true)
addEventListener('selectstart', () => (isMarkingText = true), true)
addEventListener('dragstart', event => event.preventDefault(), true)
addEventListener('click', drop, true)
addEventListener('wheel', scroll, { passive: true })
