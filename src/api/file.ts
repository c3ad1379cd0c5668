import { buildSettings as settings } from '@/config/settings'
import { createRoad, mainRoad, requestClient, session, type RequestOptions } from '@/request/client'

export interface UploadedFile {
  /** The path on the image host. */
  url: string
}
export type FileKind = 'image' | 'video' | 'document'
type UploadOptions = Pick<RequestOptions, 'onProgress' | 'silent'>

const longest = 1800000
/** A minute, and the time that the file takes on a poor line of 20 KB a second. */
const timeFor = ({ size }: File) => Math.min(60000 + Math.round(size / 20), longest)

/** Stores a picked picture, video or other file on the image host. */
export const uploadFile = (file: File, kind: FileKind = 'image', options: UploadOptions = {}) =>
  requestClient.upload<UploadedFile>(`file/${kind}`, { file }, { ...options, timeout: kind === 'video' ? longest : timeFor(file) })

const sellerClient = createRoad({
  ...mainRoad,
  token: () => session.partnerToken(),
  header: token => ({ [settings.REQUEST_HEADER_SITEID_KEY]: settings.SITE_ID, Token: token }),
})
const sellerUpload =
  (path: string) =>
  (file: File, _kind?: FileKind, options: UploadOptions = {}) =>
    sellerClient.upload<UploadedFile>(path, { file }, { ...options, timeout: timeFor(file) })

/** A picture of a seller's form: it goes out with the partner token. */
export const uploadOnboardingPicture = sellerUpload('file/image')
/** The same, and the server makes it smaller. */
export const uploadCompressedPicture = sellerUpload('saas_merchant/compressImage')
