import { expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import { promptVersion } from './config/consent'
import { askConsent } from './consent'
import { getStorage } from './platform/storage'
import { exitApp } from './platform/system'

vi.mock('./platform/system', async original => ({
  ...(await original<object>()),
  exitApp: vi.fn(),
}))

async function tap(text: string) {
  ;[...document.querySelectorAll('button')]
    .find(button => button.textContent!.includes(text))!
    .click()
  await nextTick()
}

it('stores nothing before the member agrees, and exits the app after a second refusal', async () => {
  document.body.innerHTML = '<div id="app"></div>'
  const agreed = askConsent()
  await tap('不同意')
  await tap('退出应用')
  expect(exitApp).toHaveBeenCalledOnce()
  expect(localStorage).toHaveLength(0)
  await tap('同意并继续')
  await agreed
  expect(document.body.textContent).toBe('')
  expect(getStorage('privacy_consent')).toBe(promptVersion)
})
