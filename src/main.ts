import { promptVersion } from './config/consent'
import { earlyReplies } from './platform/early'
import { getStorage } from './platform/storage'
import { isAndroid, isPhone, platform } from './platform/system'
import { start } from './start'
import './styles.css'

const hasStyles = () => getComputedStyle(document.documentElement).getPropertyValue('--rpx')

// Not at the top level: the pages' files wait for this one to end.
async function main() {
  // Without them nothing would stand in its place. Lost ones are asked for again.
  while (!hasStyles()) await new Promise(resolve => setTimeout(resolve, 100))
  // On Android nothing runs, asks or stores before the member has agreed.
  if (isAndroid && getStorage('privacy_consent') !== promptVersion)
    await (await import('./consent')).askConsent()
  // Any later, the text would jump.
  if (platform === 'ios') await (await import('./platform/textSize')).followTextSize()
  await earlyReplies()
  await start()
  if (!isPhone) return
  const [{ connectBackKey }, { reportStart }] = await Promise.all([
    import('./platform/launch'),
    import('./platform/update'),
  ])
  connectBackKey()
  reportStart()
}
main()
