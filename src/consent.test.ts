import { LiveUpdate } from '@capawesome/capacitor-live-update'
import { expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import { promptVersion } from './config/consent'
import { askConsent } from './consent'
import { getStorage, setStorage } from './platform/storage'
import { exitApp } from './platform/system'

vi.mock('@capawesome/capacitor-live-update', () => ({
  LiveUpdate: { ready: vi.fn(async () => ({})) },
}))
vi.mock('./platform/system', async original => ({
  ...(await original<object>()),
  exitApp: vi.fn(),
}))

async function tapButton(text: string) {
  const buttons = [...document.querySelectorAll('button')]
  buttons.find(button => button.textContent!.includes(text))!.click()
  await nextTick()
}

/** Starts the app for a new member, who sees the privacy prompt. */
function openPrompt() {
  document.body.innerHTML = '<div id="app"></div>'
  return askConsent()
}

it('exits the app after a second refusal, without having stored anything', async () => {
  openPrompt()
  await tapButton('不同意')
  expect(exitApp).not.toHaveBeenCalled()
  await tapButton('退出应用')
  expect(exitApp).toHaveBeenCalledOnce()
  expect(localStorage).toHaveLength(0)
})

it('still accepts the agreement after a second refusal, if the app has not exited', async () => {
  const agreed = openPrompt()
  await tapButton('不同意')
  await tapButton('退出应用')
  await tapButton('同意并继续')
  await agreed
  const promptText = document.body.textContent
  expect(promptText).toBe('')
  expect(getStorage('privacy_consent')).toBe(promptVersion)
})

it('reports the start of an update before the member accepts its privacy prompt', async () => {
  setStorage('privacy_consent', 'accepted in the previous version')
  openPrompt()
  await vi.waitFor(() => expect(LiveUpdate.ready).toHaveBeenCalledOnce())
  expect(document.body.textContent).toContain('同意并继续')
})
