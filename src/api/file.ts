import { requestClient } from '@/request/client'

export interface UploadedFile {
  /** The path on the image host. */
  url: string
}

/** Stores a picked picture, video or other file on the image host. */
export const uploadFile = (file: File, kind: 'image' | 'video' | 'document' = 'image') => requestClient.upload<UploadedFile>(`file/${kind}`, { file })
