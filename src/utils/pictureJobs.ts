import { deleteImageJob, imageStates, queryImageJob, type ImageJob } from '@/api/ai'
import { confirm, showToast } from '@/platform/messages'
import { failureText } from '@/request/client'

export const thumbnailOf = ({ images, image_urls }: ImageJob) => images || image_urls?.[0]

/** Loads the current status of an AI picture, and shows it in a toast. */
export async function refreshPictureStatus(job: ImageJob) {
  try {
    const { data } = await queryImageJob(job.id, { silent: true })
    Object.assign(job, data)
    const status = Number(data.status)
    if (status === imageStates.failed) showToast('生成失败')
    else if (status === imageStates.finished) showToast('生成完成', { icon: 'success' })
    else showToast('状态已更新', { icon: 'success' })
  } catch (failure) {
    showToast(failureText(failure, '刷新失败，请重试'))
    throw failure
  }
}

/** Deletes a picture if the member confirms this. Returns whether it was deleted. */
export async function confirmAndDeletePicture({ id }: ImageJob): Promise<boolean> {
  const isConfirmed = await confirm('确定要删除这张图片吗？')
  if (!isConfirmed) return false
  await deleteImageJob(id)
  showToast('删除成功', { icon: 'success' })
  return true
}
