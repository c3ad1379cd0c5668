import { expect, it, vi } from 'vitest'
import { saveToAlbum } from '@/platform/album'
import { layer } from '@/platform/messages'
import { savePicture, saveVideo } from './album'

vi.mock('@/platform/album')

it.each([
  ['filesystemError', '保存失败，请重试'],
  ['downloadError', '下载失败，请检查网络'],
  [undefined, '下载失败，请检查网络'],
])('tells why nothing was saved: %s', async (code, message) => {
  vi.mocked(saveToAlbum).mockRejectedValueOnce({ code })
  await saveVideo('upload/video/1.mp4')
  expect([layer.loading, layer.toast?.title]).toEqual([null, message])
})

it('asks for the permission that the member refused', async () => {
  vi.mocked(saveToAlbum).mockRejectedValueOnce({ code: 'accessDenied' })
  const saved = savePicture('upload/1.jpg')
  await vi.waitFor(() => expect(layer.modal?.content).toBe('保存图片需要存储权限，请在系统设置中允许访问'))
  layer.modal!.answer('confirm')
  await saved
})
