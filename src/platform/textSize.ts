// Only iPhones import this module: Android applies the system's text size to web views by itself.
import { TextZoom } from '@capacitor/text-zoom'

async function fit() {
  // An installed package that is older than these files may lack the plug-in.
  const { value } = await TextZoom.getPreferred().catch(() => ({ value: 1 }))
  await TextZoom.set({ value: Math.min(value, 2) })
}

/**
 * Applies the text size that the member has set for the whole phone, now and on each return to the
 * app. A slow phone starts without waiting for it.
 */
export async function followTextSize() {
  document.addEventListener('visibilitychange', () => document.hidden || fit())
  await Promise.race([fit(), new Promise(done => setTimeout(done, 500))])
}
