import { isPhone } from './system'

/** The app stands upright; only a video in full screen turns with the phone. A browser decides for itself. */
export async function allowTurning(isAllowed: boolean) {
  if (!isPhone) return
  const { ScreenOrientation } = await import('@capacitor/screen-orientation')
  await (isAllowed ? ScreenOrientation.unlock() : ScreenOrientation.lock({ orientation: 'portrait' })).catch(() => {})
}
