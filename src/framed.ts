import { createApp, h } from 'vue'
import { appName } from './config/routes'

/**
 * Renders only a link that opens the app outside the frame, because unknown sites must not embed
 * the app itself.
 */
export function renderLink() {
  const attributes = {
    href: location.href,
    target: '_top',
    class: 'block pt-[40vh] text-center text-primary',
  }
  const app = createApp(() => h('a', attributes, `打开${appName}`))
  app.mount('#app')
  return app
}
