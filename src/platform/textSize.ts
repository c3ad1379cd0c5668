// Only iPhones import this module: Android applies the system's text size to web views
// automatically.
import { TextZoom } from '@capacitor/text-zoom'

/** Largest text size that the app's layout supports, as a multiple of the normal size. */
const maximumZoom = 2

async function applyTextSize() {
  // A live update replaces the app's files, but not the installed package, which may lack the
  // plug-in.
  const { value } = await TextZoom.getPreferred().catch(() => ({ value: 1 }))
  await TextZoom.set({ value: Math.min(value, maximumZoom) })
}

/**
 * Applies the text size that the member has set for the whole phone, now and on each return to the
 * app. Resolves after at most half a second, so that a slow phone does not delay the start.
 */
export async function followTextSize() {
  document.addEventListener('visibilitychange', () => {
    if (!document.hidden) applyTextSize()
  })
  const timeout = new Promise(resolve => setTimeout(resolve, 500))
  await Promise.race([applyTextSize(), timeout])
}
