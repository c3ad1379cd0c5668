import { createApp } from 'vue'
import { privacyPrompt } from './config/phone'
import ConsentPrompt from './consent-prompt.vue'
import { getStorage, setStorage } from './platform/storage'
import { exitApp } from './platform/system'

const key = 'privacy_consent'

/**
 * Shows the privacy prompt and resolves when the member accepts it. This file is loaded only if the
 * member has not accepted the current version yet.
 */
export async function askConsent() {
  const accepted = showPrompt()
  // An update may contain a new prompt. Report the update's successful start now: the shell would
  // otherwise roll the update back while the member is still reading the prompt.
  const isUpdate = !!getStorage(key)
  if (isUpdate) import('./platform/update').then(({ reportStart }) => reportStart())
  await accepted
  setStorage(key, privacyPrompt.version)
}

/** Resolves when the member accepts the prompt. */
const showPrompt = () =>
  new Promise<void>(resolve => {
    const prompt = createApp(ConsentPrompt, {
      onAccept() {
        prompt.unmount()
        resolve()
      },
      onRefuse: exitApp,
    })
    prompt.mount('#app')
  })
