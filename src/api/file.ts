import { buildSettings as settings } from '@/config/settings'
import { reencodePhoto } from '@/platform/media'
import { showToast } from '@/platform/messages'
import {
  createApiClient,
  mainClientSettings,
  requestClient,
  session,
  type RequestOptions,
} from '@/request/client'

export interface UploadedFile {
  /** Path on the image host. */
  url: string
}
export type FileKind = 'image' | 'video' | 'document'
type UploadOptions = Pick<RequestOptions, 'onProgress' | 'silent'>

const maxTimeout = 30 * 60 * 1000
/** Upload timeout in ms: one minute, plus the transfer time on a slow connection of 20 KB/s. */
const timeoutFor = ({ size }: File) => Math.min(60000 + Math.round(size / 20), maxTimeout)

/** Re-encodes JPEG photos to remove the GPS position: uploaded files are public. */
async function removePosition(file: File, { silent }: UploadOptions) {
  const cleanFile = file.type === 'image/jpeg' ? await reencodePhoto(file) : file
  if (cleanFile) return cleanFile
  const msg = '图片无法读取，请换一张'
  if (!silent) showToast(msg)
  throw { code: 0, msg }
}

/** Uploads a selected picture, video or document to the image host. */
export async function uploadFile(
  selectedFile: File,
  kind: FileKind = 'image',
  options: UploadOptions = {},
) {
  const file = await removePosition(selectedFile, options)
  const timeout = kind === 'video' ? maxTimeout : timeoutFor(file)
  return requestClient.upload<UploadedFile>(`file/${kind}`, { file }, { ...options, timeout })
}

const sellerClient = createApiClient({
  ...mainClientSettings,
  token: () => session.partnerToken(),
  header: token => ({ [settings.REQUEST_HEADER_SITEID_KEY]: settings.SITE_ID, Token: token }),
})
/** Returns a function like `uploadFile` that uploads to another path, with the partner token. */
const sellerUpload =
  (path: string) =>
  async (selectedFile: File, _kind?: FileKind, options: UploadOptions = {}) => {
    const file = await removePosition(selectedFile, options)
    const timeout = timeoutFor(file)
    return sellerClient.upload<UploadedFile>(path, { file }, { ...options, timeout })
  }

/** Uploads a picture for a seller's form, with the partner token. */
export const uploadOnboardingPicture = sellerUpload('file/image')
/** Like `uploadOnboardingPicture`, but the server also compresses the picture. */
export const uploadCompressedPicture = sellerUpload('saas_merchant/compressImage')
