import { confirm, hideLoading, showLoading, showToast } from '@/platform/messages'
import { copyToClipboard } from '@/platform/clipboard'
import { deleteVideoJob, getVideoJob, queryVideoJob, type VideoJob } from '../api'

interface JobState {
  text: string
  /** Colour of the status tag. */
  type?: 'primary' | 'success' | 'danger'
}
const failed: JobState = { text: '失败', type: 'danger' }
const running = 0
const finished = 1
const states: Record<number, JobState> = {
  [running]: { text: '生成中', type: 'primary' },
  [finished]: { text: '已完成', type: 'success' },
  2: failed,
  3: failed,
}
export const stateOf = ({ state }: VideoJob): JobState => states[state] ?? { text: '未知状态' }
export const isRunning = ({ state }: VideoJob) => Number(state) === running
export const isFinished = ({ state }: VideoJob) => Number(state) === finished
export const isPlayable = (job: VideoJob) => isFinished(job) && !!job.file_url

/**
 * Makes the server update the status of a video. The page must then load the video again to show
 * the new status.
 */
export async function refreshJob({ id }: VideoJob) {
  showLoading('正在刷新...')
  await queryVideoJob(id).finally(hideLoading)
  showToast('刷新成功', { icon: 'success' })
}

/**
 * Updates the status of a video, and reloads the list that contains it. If a sheet shows the video
 * (`isShown`), also loads its data separately: a list of running videos no longer contains it once
 * it is finished.
 */
export async function refreshRow(
  job: VideoJob,
  list: { refresh(): Promise<unknown> },
  isShown: () => unknown,
) {
  await refreshJob(job)
  await list.refresh()
  if (!isShown()) return
  const { data: updatedJob } = await getVideoJob(job.id)
  Object.assign(job, updatedJob)
}

/** Deletes the video if the member confirms it. Returns whether it was deleted. */
export async function removeJob({ id }: VideoJob): Promise<boolean> {
  const options = { title: '确认删除', confirmText: '删除' }
  if (!(await confirm('确定删除吗？该操作不可撤销', options))) return false
  await deleteVideoJob(id)
  return true
}

export function copyText(text = '') {
  const trimmed = String(text ?? '').trim()
  if (!trimmed) return showToast('无可复制文案')
  return copyToClipboard(trimmed, undefined, '已复制')
}
