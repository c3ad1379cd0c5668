const { classList } = document.documentElement
window.visualViewport?.addEventListener('resize', () =>
  classList.toggle('pinched', visualViewport!.scale > 1),
)

/**
 * Leaves pinch gestures, and swipes on a zoomed page, to the browser, even above swipeable
 * components. Popups keep their own gestures.
 */
function leaveToBrowser(event: TouchEvent) {
  const isPinch = event.touches.length > 1 || classList.contains('pinched')
  if (isPinch && !(event.target as Element).closest('.van-popup')) event.stopPropagation()
}
addEventListener('touchmove', leaveToBrowser, { capture: true, passive: true })
