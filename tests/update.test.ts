import { Capacitor, registerPlugin } from '@capacitor/core'
import { expect, it, vi } from 'vitest'
import type { VersionInfo } from '@/api/site'
import { openApp, see, seeNot, tap } from './app'

const version: VersionInfo = {
  version_code: 120,
  version_name: '1.2.0',
  version_desc: '更快\\n更稳',
  is_forced_upgrade: 0,
  upgrade_type: 'app',
  package_path: 'https://files.test/app.wgt',
}
const putOff = { 120: true }
const stored = () => JSON.parse(localStorage.getItem('app:update_version_close_lock') ?? '{}')

async function offer(change: Partial<VersionInfo> = {}) {
  await openApp('/app/pages/index/develop')
  const { useSystemStore } = await import('@/stores/system')
  useSystemStore().versionInfo = { ...version, ...change }
}

it('offers a version until the member puts it off', async () => {
  await offer()
  expect((await see('更稳')).textContent).toBe('更快\n更稳')
  await tap('下次更新')
  await seeNot('发现新版本')
  expect(stored()).toEqual(putOff)
  await offer()
  await new Promise(resolve => setTimeout(resolve, 100))
  await seeNot('发现新版本')
})

it('holds a forced version open against a former delay, the back key and an outside tap', async () => {
  localStorage.setItem('app:update_version_close_lock', JSON.stringify(putOff))
  await offer({ is_forced_upgrade: 1, package_path: '/app.apk' })
  await see('发现新版本')
  await seeNot('下次更新')
  const { pressBackKey } = await import('@/platform/pages')
  expect(pressBackKey()).toBe(true)
  await tap(document.querySelector('.van-overlay')!)
  const open = vi.spyOn(window, 'open').mockReturnValue(null)
  await tap('下载更新')
  expect(open).toHaveBeenCalledWith(expect.stringMatching(/^https?:.*\/app\.apk$/), '_blank', 'noopener')
  await see('发现新版本')
})

it('installs a package only when our key signed it', async () => {
  const install = vi.fn()
  registerPlugin('Update', { web: { install } })
  expect(Capacitor.isPluginAvailable('Update')).toBe(true)
  const algorithm = { name: 'RSASSA-PKCS1-v1_5', modulusLength: 2048, publicExponent: new Uint8Array([1, 0, 1]), hash: 'SHA-256' }
  const { publicKey, privateKey } = await crypto.subtle.generateKey(algorithm, true, ['sign', 'verify'])
  const base64 = (bytes: ArrayBuffer) => Buffer.from(bytes).toString('base64')
  const signature = base64(await crypto.subtle.sign(algorithm.name, privateKey, Buffer.from('package')))
  const sandbox = fetch
  let body = ''
  vi.stubGlobal('fetch', async (url: string, init: RequestInit) => {
    if (url !== version.package_path) return sandbox(url, init)
    if (!body) throw new TypeError('Failed to fetch')
    return new Response(body)
  })

  await offer({ signature })
  const { buildSettings } = await import('@/config/settings')
  buildSettings.UPDATE_KEY = base64(await crypto.subtle.exportKey('spki', publicKey))
  await tap('下载更新')
  await see('下载失败，请检查网络后重试')
  body = 'forged'
  await tap('下载更新')
  await see('安装包校验失败')
  expect(install).not.toHaveBeenCalled()
  body = 'package'
  await tap('下载更新')
  await seeNot('发现新版本')
  expect(install).toHaveBeenCalledWith({ type: 'app', base64: base64(Buffer.from('package') as any) })
})
