import { saveToAlbum, type AlbumFailure } from '@/platform/album'
import { hideLoading, showLoading, showModal, showToast } from '@/platform/messages'
import { resolveImageUrl } from './address'

const kinds = {
  photo: { noun: '图片', waiting: '下载中...', fileName: 'ai_image_' },
  video: { noun: '视频', waiting: '正在下载视频中\n请稍候，马上就好...', fileName: 'sora_' },
}
const places = { album: '已保存到相册', downloads: '已保存到下载目录' }

/** Texts and names that a page can replace with its own. */
interface Words {
  waiting?: string
  /** Message after saving to the album. */
  album?: string
  fileName?: string
  /** Message if the download has failed. */
  notLoaded?: string
  /** Runs instead of the dialog about the missing storage permission. */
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

/** Saves a picture or video from the server to the album, and shows whether it worked. */
export const savePicture = (path?: string, words?: Words) => save(path, 'photo', words)
export const saveVideo = (path?: string, words?: Words) => save(path, 'video', words)
