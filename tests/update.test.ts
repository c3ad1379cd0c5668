import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { VersionInfo } from '@/api/site'
import { latestVersion } from '../sandbox/app/site'
import { openApp, refuseOnce, see, waitUntilGone, tap, sleep } from './app'
import { plugins, rejectWith } from './native'

const version: VersionInfo = {
  version_code: 120,
  version_name: '1.2.0',
  version_desc: '更快\\n更稳',
  is_forced_upgrade: 0,
  upgrade_type: 'hot',
  package_path: 'files/1.2.0.zip',
  signature: 'c2ln+/bmF0dXJl==',
}
const putOff = { 120: true }
const lock = 'app:update_version_close_lock'

/**
 * State of the simulated native shell: running and next bundle, downloaded bundles, opened links.
 */
const shell = {
  running: null as string | null,
  next: null as string | null,
  bundles: [] as string[],
  opened: [] as string[],
}
beforeEach(() => {
  Object.assign(shell, { running: null, next: null, bundles: [], opened: [] })
  const open = (url: string) => void shell.opened.push(url)
  plugins.Browser = { open: ({ url }) => open(url) }
  plugins.AppLauncher = {
    openUrl: ({ url }) => (open(url), { completed: url.startsWith('market:') }),
  }
  plugins.LiveUpdate = {
    getCurrentBundle: () => ({ bundleId: shell.running }),
    downloadBundle: ({ bundleId }) =>
      shell.bundles.includes(bundleId)
        ? rejectWith('bundle already exists.')
        : void shell.bundles.push(bundleId),
    setNextBundle: ({ bundleId }) =>
      shell.bundles.includes(bundleId)
        ? void (shell.next = bundleId)
        : rejectWith('bundle not found.'),
    reload: () => void (shell.running = shell.next),
  }
  vi.stubEnv('VITE_UPDATE_KEY', 'key')
})
afterEach(() => vi.unstubAllEnvs())

async function offer(change: Partial<VersionInfo> = {}) {
  latestVersion.version = { ...version, ...change }
  await openApp('/')
}
async function staysAway() {
  await see('官方立减')
  await sleep(100)
  await waitUntilGone('发现新版本')
}

it('offers a new version until the member postpones it', async () => {
  await offer()
  expect((await see('更稳')).textContent).toBe('更快\n更稳')
  await tap('下次更新')
  await waitUntilGone('发现新版本')
  expect(JSON.parse(localStorage.getItem(lock)!)).toEqual(putOff)
  await offer()
  await staysAway()
})

it('runs new files after a restart, and does not offer them again', async () => {
  const download = vi.spyOn(plugins.LiveUpdate, 'downloadBundle')
  // The second time, the files are already downloaded.
  for (const _ of [1, 2]) {
    await offer()
    await tap('下载更新')
    await see('新版本已经准备好，请重启应用')
  }
  await tap('确定')
  await vi.waitFor(() => expect(shell.running).toMatch(/^\w+$/))
  expect(download).toHaveBeenCalledWith(
    expect.objectContaining({
      url: expect.stringMatching(/^http.*\/files\/1\.2\.0\.zip$/),
      signature: version.signature,
    }),
  )
  await offer()
  await staysAway()
})

it('keeps the dialog of a forced update open until the installation has failed', async () => {
  localStorage.setItem(lock, JSON.stringify(putOff))
  await offer({ is_forced_upgrade: 1 })
  await see('发现新版本')
  await waitUntilGone('下次更新')
  const { pressBackKey } = await import('@/platform/pages')
  expect(pressBackKey()).toBe(true)
  await tap(document.querySelector('.van-overlay')!)
  plugins.LiveUpdate.downloadBundle = () => rejectWith('Signature verification failed.')
  await tap('下载更新')
  await see('安装包校验失败')
  await tap('下次更新')
  await waitUntilGone('发现新版本')
})

it.each([
  ['without a signature', { signature: '' }, {}],
  ['without a public key', {}, { VITE_UPDATE_KEY: '' }],
])('offers no new files %s', async (_, change, settings) => {
  for (const [name, value] of Object.entries(settings)) vi.stubEnv(name, value)
  await offer({ is_forced_upgrade: 1, ...change })
  await staysAway()
})

it('does not offer files again that the shell had to roll back', async () => {
  await offer()
  await tap('下载更新')
  await tap('确定')
  await vi.waitFor(() => expect(shell.running).toBeTruthy())
  plugins.LiveUpdate.ready = () => ({
    rollback: true,
    previousBundleId: shell.next,
    currentBundleId: null,
  })
  shell.running = null
  await (await import('@/platform/update')).reportStart()
  await offer({ is_forced_upgrade: 1 })
  await staysAway()
})

it.each([
  ['app', '/app.wgt', /^https?:.*\/app\.wgt$/],
  ['market', 'market://details?id=shop', /^market:\/\/details\?id=shop$/],
] as const)(
  'leaves a full app package of type "%s" to the phone',
  async (upgrade_type, package_path, opened) => {
    await offer({ is_forced_upgrade: 1, upgrade_type, package_path })
    await tap('下载更新')
    await waitUntilGone('发现新版本')
    expect(shell.opened).toEqual([expect.stringMatching(opened)])
  },
)

it('checks for a newer version on demand, and reports a failed check', async () => {
  await openApp('/app/pages/setting/index')
  await tap('检查版本更新')
  await see('当前版本已是最新版本！')
  latestVersion.version = version
  refuseOnce('new_version', '系统繁忙')
  await tap('检查版本更新')
  await see('系统繁忙')
  await tap('检查版本更新')
  await see('发现新版本')
})
