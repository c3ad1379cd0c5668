import { scrollerInFront } from './keyboard'

// Whatever can be swiped listens to touches: here a mouse's press is one.
let press: { target: Element; x: number; y: number; row: Element | null; left: number } | undefined
/** A finger that has moved makes no click, nor does one whose touch was answered. */
let isClick = true
let isMarkingText = false

/** Answers whether nobody has prevented it. */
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
  // The cross that empties a field leaves the cursor there.
  if (!touch('touchstart', event)) event.preventDefault()
}

function move(event: PointerEvent) {
  // A menu may have swallowed the release.
  if (!press || !event.buttons) return
  const { x, y, row, left } = press
  // A hand that clicks trembles, and an open sheet prevents each move.
  if (Math.hypot(event.clientX - x, event.clientY - y) >= 10) isClick = false
  if (isClick || isMarkingText) return
  if (touch('touchmove', event) && row) row.scrollLeft = left + x - event.clientX
}

function end(event: PointerEvent) {
  if (!press) return
  const isDrag = !isClick
  isClick = touch(event.type === 'pointerup' ? 'touchend' : 'touchcancel', event) && !isDrag
  press = undefined
  // As a browser tells of a finger's swipe: the next click is no second tap.
  if (isDrag) dispatchEvent(new Event('pointercancel'))
}

function drop(event: MouseEvent) {
  if (isClick || !event.detail) return
  event.stopPropagation()
  event.preventDefault()
}

/** Beside the app's column the wheel moves what it moves there. */
function scroll({ target, deltaY, ctrlKey }: WheelEvent) {
  // With Ctrl the browser enlarges the page.
  const part = ctrlKey || (target as Element).closest('#app') ? undefined : scrollerInFront()
  // Short videos go on by themselves.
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
