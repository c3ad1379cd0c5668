import { isAndroid, isPhone } from './system'

const albumName = '岚栖优选'

/** Why something did not get into the album: the member refused, there was no room for it, or it did not arrive. */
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
  // A browser lets no page read the files of some hosts: it shows them, and the member keeps them from there.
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
 * Saves a picture or video to the phone's album; a browser takes it into its downloads. Answers where it is now, and
 * rejects with an `AlbumFailure`.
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
  // Only Android asks where to.
  if (isAndroid && !(await find())) await Media.createAlbum({ name: albumName })
  const albumIdentifier = isAndroid ? await find() : undefined
  if (kind === 'photo') await Media.savePhoto({ path: url, albumIdentifier, fileName })
  // On iOS the plug-in ends the app when a video does not arrive.
  else
    await Media.saveVideo({
      path: isAndroid ? url : await asDataUrl(await load(url)),
      albumIdentifier,
      fileName,
    })
  return 'album'
}
