import { pickFiles } from '@/platform/media'
import { hideLoading, showLoading, showToast } from '@/platform/messages'
import { uploadVoice } from '../api'

/** The member's own voice, as the server keeps it. */
export interface OwnAudio {
  url: string
  name: string
}

/** A recording has no name that would say anything: it gets the one that it is stored by. */
export async function storeAudio(file: File, name?: string): Promise<OwnAudio> {
  showLoading('上传中...')
  const { url } = (await uploadVoice(file).finally(hideLoading)).data
  showToast('文件上传成功')
  return { url, name: name ?? url.split('/').at(-1)! }
}

/** One of the phone's files; undefined when the member gave up. */
export async function pickAudio(): Promise<OwnAudio | undefined> {
  const [picked] = await pickFiles({ accept: 'audio/*,.mp3,.m4a,.wav' })
  return picked && storeAudio(picked.file, picked.file.name)
}
