import { promptVersion } from './config/consent'
import { earlyReplies } from './platform/early'
import { getStorage } from './platform/storage'
import { isAndroid, isPhone } from './platform/system'
import { start } from './start'
import './styles.css'

// Not at the top level: the pages' files wait for this one to end.
async function main() {
  // On Android nothing runs, asks or stores before the member has agreed.
  if (isAndroid && getStorage('privacy_consent') !== promptVersion) await (await import('./consent')).askConsent()
  await earlyReplies()
  await start()
  if (!isPhone) return
  const [{ connectBackKey }, { reportStart }] = await Promise.all([import('./platform/launch'), import('./platform/update')])
  connectBackKey()
  reportStart()
}
main()
