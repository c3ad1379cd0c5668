import { saveToAlbum, type AlbumFailure } from '@/platform/album'
import { hideLoading, showLoading, showModal, showToast } from '@/platform/messages'
import { resolveImageUrl } from './address'

const kinds = {
  photo: { noun: '图片', waiting: '下载中...', fileName: 'ai_image_' },
  video: { noun: '视频', waiting: '正在下载视频中\n请稍候，马上就好...', fileName: 'sora_' },
}
const places = { album: '已保存到相册', downloads: '已保存到下载目录' }

/** A screen may have its own words. */
interface Words {
  waiting?: string
  /** For what lies in the album. */
  album?: string
  fileName?: string
  /** The file did not arrive. */
  notLoaded?: string
  /** In place of the note that the album is barred. */
  onDenied?(): unknown
}

async function save(path: string | undefined, kind: keyof typeof kinds, words?: Words) {
  if (!path) return showToast('无可下载地址')
  const { noun, waiting, fileName } = { ...kinds[kind], ...words }
  showLoading(waiting)
  try {
    const place = await saveToAlbum(resolveImageUrl(path), kind, fileName + Date.now())
    hideLoading()
    if (place) showToast({ ...places, ...words }[place], { icon: 'success' })
  } catch (failure) {
    hideLoading()
    const { code = 'downloadError' } = failure as AlbumFailure
    if (code === 'accessDenied' && words?.onDenied) await words.onDenied()
    else if (code === 'accessDenied')
      await showModal({
        title: '需要存储权限',
        content: `保存${noun}需要存储权限，请在系统设置中允许访问`,
        showCancel: false,
      })
    else
      showToast(
        code === 'downloadError'
          ? (words?.notLoaded ?? '下载失败，请检查网络')
          : '保存失败，请重试',
      )
  }
}

/** Save a picture or video of the server to the album, and tell how it went. */
export const savePicture = (path?: string, words?: Words) => save(path, 'photo', words)
export const saveVideo = (path?: string, words?: Words) => save(path, 'video', words)
