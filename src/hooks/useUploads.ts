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
import { failureText, needsMember } from '@/request/client'
import { setLoginBack } from '@/utils/navigation'
import { check, type Rule } from '@/utils/rules'
import { logBug } from './useLoad'
import { useStillHere } from './useStillHere'

/** A picked file that is not stored yet. */
export interface Upload extends PickedFile {
  state: 'waiting' | 'sending' | 'failed'
  percent: number
}

interface Field {
  isBusy: boolean
  hasFailed: boolean
}
const fieldsKey: InjectionKey<Set<Field>> = Symbol('uploads')

/** The chosen files themselves, by the paths at which they are stored. */
const filesKey: InjectionKey<Map<string, string>> = Symbol('files')
function useFiles() {
  const files = shallowReactive(new Map<string, string>())
  onScopeDispose(() => files.forEach(url => URL.revokeObjectURL(url)))
  return files
}

/** Why a form cannot go out with these fields; empty when it can. */
export const uploadObstacle = (fields: Field[], running: string) =>
  fields.some(({ hasFailed }) => hasFailed)
    ? '有文件上传失败，请重试或删除'
    : fields.some(({ isBusy }) => isBusy)
      ? running
      : ''

/** For a form: the uploads of all fields that are drawn below the calling component. None may be lost by sending it. */
export function useUploads() {
  const fields = shallowReactive(new Set<Field>())
  provide(fieldsKey, fields)
  provide(filesKey, useFiles())
  const isStillHere = useStillHere()
  let isGone = false
  onScopeDispose(() => (isGone = true))

  /** For `check`: fails while an upload runs, and while one has failed. */
  function rule(running = '图片上传中，请稍候'): Rule {
    const obstacle = uploadObstacle([...fields], running)
    return [!obstacle, obstacle]
  }
  /** Waits for what runs. Answers whether the form can go out: not with a failed upload, which is told, nor from a page that was left. */
  async function finish() {
    await until(() => [...fields].some(({ isBusy }) => isBusy)).toBe(false)
    return !isGone && (await isStillHere()) && check(rule())
  }
  return { rule, finish }
}

/**
 * For a field: sends its files one after the other, so that each has the line to itself. One that fails stays until it is
 * sent again or dropped; where a member is missing, it leads to the sign-in and back. One that was dropped stores nothing.
 * The form also waits for what `onStored` goes on to do.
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
      if (needsMember(failure)) setLoginBack()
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

  /** The phone cannot draw the file: only the stored one is left. */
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
