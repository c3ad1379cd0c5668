import { buildSettings } from '@/config/settings'

export const isUrl = (text?: string) => /https?:\/\//.test(text || '')

/** Where a picture of the server is loaded from. */
export function resolveImageUrl(path?: string | null): string {
  const name = (path ?? '').replace(/^\//, '')
  return isUrl(name) || name.startsWith('data:') || name.startsWith('blob:')
    ? name
    : `${buildSettings.IMG_DOMAIN}/${name}`
}

/** An absolute address for the phone's browser. */
export const resolveFullUrl = resolveImageUrl

/** A picture that the app carries itself: `/static/…` below the build's base. */
export const carried = (path: string) => import.meta.env.BASE_URL.replace(/\/$/, '') + path
