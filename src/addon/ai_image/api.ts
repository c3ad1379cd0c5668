import type { ImageModel } from '@/api/ai'
import { endpoints } from '@/config/endpoints'
import { requestClient } from '@/request/client'

export const getImageModel = (id: string) =>
  requestClient.get<ImageModel>(`${endpoints.imageModels}/${id}`)
export const polishImagePrompt = (request: { prompt: string; model_id: number | '' }) =>
  requestClient.post<string>(endpoints.imagePolish, request)

export interface Ratio {
  label: string
  value: string
}
export const commonRatios: Ratio[] = [
  '1:1',
  '16:9',
  '9:16',
  '3:4',
  '4:3',
  '2:3',
  '3:2',
  '4:5',
  '21:9',
].map(value => ({
  label: value,
  value,
}))
export const getImageRatios = () => requestClient.get<Ratio[]>('ai_image/getimageproportion')
