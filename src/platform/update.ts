import { buildSettings } from '@/config/settings'
import { getStorage, setStorage } from './storage'

/** New files for the app itself: a zip of the phone build, signed for our key. */
export interface FilesPackage {
  url: string
  signature: string
}

/** The shell keeps a package under this name: the same one is not loaded twice, and another one never takes its place. */
const nameOf = (signature: string) => signature.replace(/\W/g, '').slice(0, 40)

/** Whether this phone can use a package: it is signed, not the one that runs already, and has not failed to start here before. */
export async function isUsable(signature = ''): Promise<boolean> {
  const name = nameOf(signature)
  if (!name || !buildSettings.UPDATE_KEY || name === getStorage('broken_update')) return false
  const { LiveUpdate } = await import('@capawesome/capacitor-live-update')
  return LiveUpdate.getCurrentBundle().then(
    ({ bundleId }) => bundleId !== name,
    () => false,
  )
}

/** Loads a package for the next start of the app. The shell takes none that our key has not signed. */
export async function loadFiles({ url, signature }: FilesPackage) {
  const { LiveUpdate } = await import('@capawesome/capacitor-live-update')
  const bundleId = nameOf(signature)
  try {
    await LiveUpdate.downloadBundle({ url, signature, bundleId }).catch(error => {
      if (!error.message.includes('already exists')) throw error
    })
    await LiveUpdate.setNextBundle({ bundleId })
  } catch (cause) {
    const isForged = /signature|public key|index\.html/i.test((cause as Error).message)
    throw new Error(isForged ? '安装包校验失败' : '下载失败，请检查网络后重试', { cause })
  }
}

/** Starts the app anew, with the files that were loaded last. */
export async function startNewFiles() {
  const { LiveUpdate } = await import('@capawesome/capacitor-live-update')
  await LiveUpdate.reload()
}

/** Told by every start that shows something: without it the shell takes new files for broken, and goes back to the package's own. */
export async function reportStart() {
  if (!document.querySelector('#app > *')) return
  const { LiveUpdate } = await import('@capawesome/capacitor-live-update')
  const { rollback, previousBundleId } = await LiveUpdate.ready()
  if (rollback && previousBundleId) setStorage('broken_update', previousBundleId)
}
