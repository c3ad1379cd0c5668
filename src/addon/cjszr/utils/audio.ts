import { pickFiles } from '@/platform/media'
import { hideLoading, showLoading, showToast } from '@/platform/messages'
import { uploadVoice } from '../api'

/** The member's own audio after its upload. */
export interface OwnAudio {
  url: string
  name: string
}

/**
 * Uploads an audio file. Without a `name`, as for a recording, the server's file name is displayed.
 */
export async function storeAudio(file: File, name?: string): Promise<OwnAudio> {
  showLoading('上传中...')
  const { url } = (await uploadVoice(file).finally(hideLoading)).data
  showToast('文件上传成功')
  return { url, name: name ?? url.split('/').at(-1)! }
}

/** Lets the member pick a file and uploads it. Returns undefined if the member cancels. */
export async function pickAudio(): Promise<OwnAudio | undefined> {
  const [picked] = await pickFiles({ accept: 'audio/*,.mp3,.m4a,.wav' })
  return picked && storeAudio(picked.file, picked.file.name)
}
