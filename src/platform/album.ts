import { isAndroid, isPhone } from './system'

const albumName = '岚栖优选'

/** Error of a failed save: no permission, an error while writing the file, or a failed download. */
export interface AlbumFailure {
  code?: 'accessDenied' | 'filesystemError' | 'argumentError' | 'downloadError'
}

async function fetchFile(url: string): Promise<Blob> {
  const response = await fetch(url)
  if (!response.ok) throw { code: 'downloadError' } satisfies AlbumFailure
  return response.blob()
}
const toDataUrl = (file: Blob) =>
  new Promise<string>((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(reader.result as string)
    reader.onerror = reject
    reader.readAsDataURL(file)
  })

/**
 * Fetches a file. Returns undefined if the app may not read it, because its host sends no CORS
 * headers.
 */
async function fetchReadableFile(url: string): Promise<Blob | undefined> {
  try {
    return await fetchFile(url)
  } catch (failure) {
    const hasResponse = !!(failure as AlbumFailure).code
    if (hasResponse || !navigator.onLine) throw failure
  }
}

async function download(url: string, fileName: string): Promise<'downloads' | undefined> {
  const file = await fetchReadableFile(url)
  // Open a file that the app cannot read in a new tab, from which the member can save it.
  const href = file ? URL.createObjectURL(file) : url
  const [extension = ''] = /\.\w+$/.exec(new URL(url, location.href).pathname) ?? []
  const link = document.createElement('a')
  Object.assign(link, { href, download: fileName + extension, target: '_blank' })
  link.click()
  if (!file) return
  setTimeout(() => URL.revokeObjectURL(href), 60000)
  return 'downloads'
}

/** Returns the ID of the app's album, which only Android requires. Creates it if it is missing. */
async function findOrCreateAlbum(): Promise<string | undefined> {
  const { Media } = await import('@capacitor-community/media')
  async function findAlbum() {
    const { albums } = await Media.getAlbums()
    return albums.find(({ name }) => name === albumName)?.identifier
  }
  const identifier = await findAlbum()
  if (identifier) return identifier
  await Media.createAlbum({ name: albumName })
  return findAlbum()
}

/**
 * Saves a picture or video to the phone's album, or in a browser to the downloads. Returns where
 * the file was saved, or undefined if the browser only opened it in a new tab. Rejects with an
 * `AlbumFailure`.
 */
export async function saveToAlbum(
  url: string,
  kind: 'photo' | 'video' = 'photo',
  fileName = String(Date.now()),
): Promise<'album' | 'downloads' | undefined> {
  if (!isPhone) return download(url, fileName)
  const { Media } = await import('@capacitor-community/media')
  // Only Android requires an album. An iPhone saves to its photo library.
  const albumIdentifier = isAndroid ? await findOrCreateAlbum() : undefined
  if (kind === 'photo') {
    await Media.savePhoto({ path: url, albumIdentifier, fileName })
    return 'album'
  }
  // On iOS the plug-in crashes the app if its download of a video fails, so download the video
  // here.
  const path = isAndroid ? url : await toDataUrl(await fetchFile(url))
  await Media.saveVideo({ path, albumIdentifier, fileName })
  return 'album'
}
