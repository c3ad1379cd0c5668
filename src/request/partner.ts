import { buildSettings as settings } from '@/config/settings'
import { send } from '@/platform/http'
import { showToast } from '@/platform/messages'
import { getStorage } from '@/platform/storage'
import type { ApiReply } from './client'

interface PartnerOptions {
  header?: Record<string, string>
}

/** The partner road: the reply comes back as the server sent it, and the caller tests its `code`. */
export async function cpsRequest<T = any>(method: 'GET' | 'POST', path: string, data: Record<string, any> = {}, options: PartnerOptions = {}): Promise<ApiReply<T>> {
  const token = getStorage<string>('saas_token')
  try {
    return await send(settings.APP_BASE_URL + path, {
      method,
      data,
      header: { Authorization: token, Token: token, 'access-token': token, [settings.REQUEST_HEADER_SITEID_KEY]: settings.SITE_ID, ...options.header },
    })
  } catch (failure) {
    showToast('当前网络不佳', { icon: 'error' })
    throw failure
  }
}

export const cpsGet = <T = any>(path: string, data?: Record<string, any>, options?: PartnerOptions) => cpsRequest<T>('GET', path, data, options)
export const cpsPost = <T = any>(path: string, data?: Record<string, any>, options?: PartnerOptions) => cpsRequest<T>('POST', path, data, options)
