import { requestClient } from '@/request/client'

export interface UploadedFile {
  /** The path on the image host. */
  url: string
}

/** Stores a picked picture, video or other file on the image host. A video may take long. */
export const uploadFile = (file: File, kind: 'image' | 'video' | 'document' = 'image', onProgress?: (percent: number) => void) =>
  requestClient.upload<UploadedFile>(`file/${kind}`, { file }, kind === 'video' ? { onProgress, timeout: 1800000 } : {})
