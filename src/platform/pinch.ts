const { classList } = document.documentElement
window.visualViewport?.addEventListener('resize', () => {
  const isZoomed = visualViewport!.scale > 1
  classList.toggle('pinched', isZoomed)
})

/**
 * Leaves pinch gestures, and swipes on a zoomed page, to the browser, even above swipeable
 * components. Popups keep their own gestures.
 */
function leaveToBrowser(event: TouchEvent) {
  const isPinch = event.touches.length > 1
  const isPageZoomed = classList.contains('pinched')
  const isInPopup = (event.target as Element).closest('.van-popup')
  if ((isPinch || isPageZoomed) && !isInPopup) event.stopPropagation()
}
addEventListener('touchmove', leaveToBrowser, { capture: true, passive: true })
