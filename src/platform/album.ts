import { isAndroid, isPhone } from './system'

const albumName = '岚栖优选'

/** Saves a picture or video to the phone's album; a browser downloads it. Rejects when the member refuses. */
export async function saveToAlbum(url: string, kind: 'photo' | 'video' = 'photo') {
  if (!isPhone) {
    const link = Object.assign(document.createElement('a'), { href: url, download: url.split('/').pop(), target: '_blank' })
    return link.click()
  }
  const { Media } = await import('@capacitor-community/media')
  const find = async () => (await Media.getAlbums()).albums.find(({ name }) => name === albumName)?.identifier
  // Only Android asks where to.
  if (isAndroid && !(await find())) await Media.createAlbum({ name: albumName })
  const options = { path: url, albumIdentifier: isAndroid ? await find() : undefined }
  await (kind === 'photo' ? Media.savePhoto(options) : Media.saveVideo(options))
}
