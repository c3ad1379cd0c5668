import { isAndroid, isPhone } from './system'

const albumName = '岚栖优选'

/** Error of a failed save: no permission, an error while writing the file, or a failed download. */
export interface AlbumFailure {
  code?: 'accessDenied' | 'filesystemError' | 'argumentError' | 'downloadError'
}

async function load(url: string): Promise<Blob> {
  const reply = await fetch(url)
  if (!reply.ok) throw { code: 'downloadError' } satisfies AlbumFailure
  return reply.blob()
}
const asDataUrl = (file: Blob) =>
  new Promise<string>((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(reader.result as string)
    reader.onerror = reject
    reader.readAsDataURL(file)
  })

async function download(url: string, fileName: string) {
  // Hosts without CORS headers do not let the app read their files: open the file in a new tab,
  // from which the member can save it.
  const file = await load(url).catch((failure: AlbumFailure): undefined => {
    if (failure.code || !navigator.onLine) throw failure
  })
  const href = file ? URL.createObjectURL(file) : url
  const ending = /\.\w+$/.exec(new URL(url, location.href).pathname)?.[0] ?? ''
  Object.assign(document.createElement('a'), {
    href,
    download: fileName + ending,
    target: '_blank',
  }).click()
  if (file) setTimeout(() => URL.revokeObjectURL(href), 60000)
  return file && ('downloads' as const)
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
  const find = async () =>
    (await Media.getAlbums()).albums.find(({ name }) => name === albumName)?.identifier
  // Only Android requires an album; an iPhone saves to its photo library.
  if (isAndroid && !(await find())) await Media.createAlbum({ name: albumName })
  const albumIdentifier = isAndroid ? await find() : undefined
  if (kind === 'photo') await Media.savePhoto({ path: url, albumIdentifier, fileName })
  // On iOS the plug-in crashes the app if its download of a video fails, so download the video
  // here.
  else
    await Media.saveVideo({
      path: isAndroid ? url : await asDataUrl(await load(url)),
      albumIdentifier,
      fileName,
    })
  return 'album'
}
