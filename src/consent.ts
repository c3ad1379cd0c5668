import { createApp } from 'vue'
import { privacyPrompt } from './config/phone'
import ConsentPrompt from './consent-prompt.vue'
import { getStorage, setStorage } from './platform/storage'
import { exitApp } from './platform/system'

const key = 'privacy_consent'

/** Done once the member has agreed. Loaded when the prompt is new to them. */
export async function askConsent() {
  await new Promise<void>(resolve => {
    const prompt = createApp(ConsentPrompt, {
      onAccept() {
        prompt.unmount()
        resolve()
      },
      onRefuse: exitApp,
    })
    prompt.mount('#app')
    // New files may bring a new prompt. They start well, however long the member reads.
    if (getStorage(key)) import('./platform/update').then(({ reportStart }) => reportStart())
  })
  setStorage(key, privacyPrompt.version)
}
