import { connectBackKey } from './platform/launch'
import { isAndroid } from './platform/system'
import { start } from './start'
import './styles.css'

// On Android nothing runs, asks or stores before the member has agreed.
if (isAndroid) await (await import('./consent')).askConsent()
await start()
connectBackKey()
