import { until } from '@vueuse/core'
import {
  computed,
  inject,
  onScopeDispose,
  provide,
  reactive,
  ref,
  shallowReactive,
  type InjectionKey,
} from 'vue'
import type { PickedFile } from '@/platform/media'
import { showToast } from '@/platform/messages'
import { failureText, needsSignIn } from '@/request/client'
import { setLoginBack } from '@/utils/navigation'
import { check, type Rule } from '@/utils/rules'
import { logBug } from './useLoad'
import { useIsActivePage } from './useIsActivePage'

/** Picked file that the server has not stored yet. */
export interface Upload extends PickedFile {
  state: 'waiting' | 'sending' | 'failed'
  percent: number
}

interface Field {
  isBusy: boolean
  hasFailed: boolean
}
const fieldsKey: InjectionKey<Set<Field>> = Symbol('uploads')

/** Object URLs of the picked files, by the path at which the server has stored each file. */
const filesKey: InjectionKey<Map<string, string>> = Symbol('files')
function useFiles() {
  const files = shallowReactive(new Map<string, string>())
  onScopeDispose(() => files.forEach(url => URL.revokeObjectURL(url)))
  return files
}

/**
 * Returns why a form with these fields cannot be sent, or an empty text if it can. `running` is the
 * message during an upload.
 */
export const uploadObstacle = (fields: Field[], running: string) =>
  fields.some(({ hasFailed }) => hasFailed)
    ? '有文件上传失败，请重试或删除'
    : fields.some(({ isBusy }) => isBusy)
      ? running
      : ''

/**
 * Tracks the uploads of all fields inside the calling component, so that its form is not sent
 * without them.
 */
export function useUploads() {
  const fields = shallowReactive(new Set<Field>())
  provide(fieldsKey, fields)
  provide(filesKey, useFiles())
  const isStillHere = useIsActivePage()
  let isGone = false
  onScopeDispose(() => (isGone = true))

  /** Returns a rule for `check` that fails if an upload is running or has failed. */
  function rule(running = '图片上传中，请稍候'): Rule {
    const obstacle = uploadObstacle([...fields], running)
    return [!obstacle, obstacle]
  }
  /**
   * Waits for running uploads, then returns whether the form can be sent. It cannot if an upload
   * has failed (shows a message) or if the member has left the page.
   */
  async function finish() {
    await until(() => [...fields].some(({ isBusy }) => isBusy)).toBe(false)
    return !isGone && (await isStillHere()) && check(rule())
  }
  return { rule, finish }
}

/**
 * Upload queue of a form field. Sends one file at a time, so that each has the full bandwidth. The
 * form also waits for the promise that `onStored` returns.
 *
 * A failed file stays in the queue until the member retries or removes it. If it failed because
 * nobody is signed in, the sign-in opens. A file that is removed during its upload is not stored in
 * the field.
 */
export function useUploadQueue(
  send: (file: File, onProgress: (percent: number) => void) => Promise<{ data: { url: string } }>,
  onStored: (path: string, file: File) => unknown,
) {
  const pending = reactive<Upload[]>([])
  const files = inject(filesKey, undefined) ?? useFiles()
  const following = ref(0)

  async function sendNext() {
    const upload = pending.find(({ state }) => state === 'waiting')
    if (!upload || pending.some(({ state }) => state === 'sending')) return
    upload.state = 'sending'
    try {
      const { data } = await send(upload.file, percent => (upload.percent = percent))
      if (!data?.url) throw { msg: '' }
      if (pending.includes(upload)) store(upload, data.url)
    } catch (failure) {
      logBug(failure)
      upload.state = 'failed'
      if (!pending.includes(upload)) return sendNext()
      if (needsSignIn(failure)) setLoginBack()
      else showToast(failureText(failure, '上传失败，请重试'))
      sendNext()
    }
  }
  async function store(upload: Upload, path: string) {
    following.value++
    files.set(path, upload.url)
    takeOut(upload)
    try {
      await onStored(path, upload.file)
    } catch (failure) {
      logBug(failure)
    } finally {
      following.value--
    }
  }
  function add(picked: PickedFile[]) {
    pending.push(...picked.map((one): Upload => ({ ...one, state: 'waiting', percent: 0 })))
    sendNext()
  }
  function retry(upload: Upload) {
    Object.assign(upload, { state: 'waiting', percent: 0 })
    sendNext()
  }
  function takeOut(upload: Upload) {
    pending.splice(pending.indexOf(upload), 1)
    sendNext()
  }
  function drop(upload: Upload) {
    if (!pending.includes(upload)) return
    URL.revokeObjectURL(upload.url)
    takeOut(upload)
  }

  /**
   * Drops the local copy of a file that the phone cannot display. The field then shows the file
   * stored on the server.
   */
  function forget(path: string) {
    URL.revokeObjectURL(files.get(path) ?? '')
    files.delete(path)
  }

  const queue = reactive({
    pending,
    urlOf: (path: string) => files.get(path),
    forget,
    isBusy: computed(() => following.value > 0 || pending.some(({ state }) => state !== 'failed')),
    hasFailed: computed(() => pending.some(({ state }) => state === 'failed')),
    add,
    retry,
    drop,
  })
  const form = inject(fieldsKey, undefined)
  form?.add(queue)
  onScopeDispose(() => {
    form?.delete(queue)
    for (const { url } of pending.splice(0)) URL.revokeObjectURL(url)
  })
  return queue
}
