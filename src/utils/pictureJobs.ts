import { deleteImageJob, queryImageJob, type ImageJob } from '@/api/ai'
import { confirm, showToast } from '@/platform/messages'
import { failureText } from '@/request/client'

export const thumbnailOf = ({ images, image_urls }: ImageJob) => images || image_urls?.[0]

/** Loads the current status of an AI picture, and shows it in a toast. */
export async function refreshPicture(job: ImageJob) {
  try {
    const { data } = await queryImageJob(job.id, { silent: true })
    Object.assign(job, data)
    if (Number(data.status) === 2) showToast('生成失败')
    else showToast(Number(data.status) === 1 ? '生成完成' : '状态已更新', { icon: 'success' })
  } catch (failure) {
    showToast(failureText(failure, '刷新失败，请重试'))
    throw failure
  }
}

/** Deletes a picture if the member confirms this. Returns whether it was deleted. */
export async function removePicture({ id }: ImageJob): Promise<boolean> {
  if (!(await confirm('确定要删除这张图片吗？'))) return false
  await deleteImageJob(id)
  showToast('删除成功', { icon: 'success' })
  return true
}
