const { classList } = document.documentElement
window.visualViewport?.addEventListener('resize', () =>
  classList.toggle('pinched', visualViewport!.scale > 1),
)

/** Two fingers enlarge a page and one moves it then, also on what can be swiped. What lies in a sheet keeps its own gestures. */
function leaveToBrowser(event: TouchEvent) {
  const isPinch = event.touches.length > 1 || classList.contains('pinched')
  if (isPinch && !(event.target as Element).closest('.van-popup')) event.stopPropagation()
}
addEventListener('touchmove', leaveToBrowser, { capture: true, passive: true })
