// Loaded by iPhones alone: Android enlarges what a web view shows by itself.
import { TextZoom } from '@capacitor/text-zoom'

async function fit() {
  // A package that is older than these files cannot tell.
  const { value } = await TextZoom.getPreferred().catch(() => ({ value: 1 }))
  await TextZoom.set({ value: Math.min(value, 2) })
}

/** The text size that the member has chosen for the whole phone, as it is and as it changes. A slow phone starts without it. */
export async function followTextSize() {
  document.addEventListener('visibilitychange', () => document.hidden || fit())
  await Promise.race([fit(), new Promise(done => setTimeout(done, 500))])
}
