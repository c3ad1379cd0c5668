import { isAndroid, isPhone } from './system'

/**
 * Allows the screen to rotate, or locks it in portrait. Only full-screen videos rotate with the
 * phone. Does nothing in a browser, which controls the rotation itself.
 */
export async function allowRotation(isAllowed: boolean) {
  if (!isPhone) return
  const [{ SystemBars }, { ScreenOrientation }] = await Promise.all([
    import('@capacitor/core'),
    import('@capacitor/screen-orientation'),
  ])
  const changes = [
    isAllowed ? ScreenOrientation.unlock() : ScreenOrientation.lock({ orientation: 'portrait' }),
  ]
  // An iPhone's video player covers the system bars; on Android they must be hidden.
  if (isAndroid) changes.push(isAllowed ? SystemBars.hide() : SystemBars.show())
  await Promise.allSettled(changes)
}
