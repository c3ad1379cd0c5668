import { isAndroid, isPhone } from './system'

/** The app stands upright; only a video in full screen turns with the phone. A browser decides for itself. */
export async function allowTurning(isAllowed: boolean) {
  if (!isPhone) return
  const [{ SystemBars }, { ScreenOrientation }] = await Promise.all([
    import('@capacitor/core'),
    import('@capacitor/screen-orientation'),
  ])
  await Promise.allSettled([
    isAllowed ? ScreenOrientation.unlock() : ScreenOrientation.lock({ orientation: 'portrait' }),
    // An iPhone's own player lies above the bars; Android's stays between them.
    isAndroid && (isAllowed ? SystemBars.hide() : SystemBars.show()),
  ])
}
