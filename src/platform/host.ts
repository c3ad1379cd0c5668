import { useEventListener } from '@vueuse/core'
import { hostOrigins } from '@/config/settings'
import { tellHost } from './outside'
import { isPhone } from './system'
import { parseQuery } from './urls'

// Named events between this app and a host app that shows it travel both ways as `{ event, data }`.

export const hostSettings = {
  /** What the host knows this app by. */
  CLIENT_ID: (import.meta.env.VITE_HOST_CLIENT_ID as string) || '',
  HOST_HIDE_EVENT: (import.meta.env.VITE_HOST_HIDE_EVENT as string) || 'app_hide',
}

export const sendHostEvent = (event: string, data: object = {}) => tellHost({ event, data })

/** Whether a host app shows this one, in its web view or in a frame. */
export const isInHost = () => 'mobileApp' in window || parent !== window

function isFromHost({ source, origin }: MessageEvent) {
  // A web view's owner posts from within the page itself.
  if ('mobileApp' in window) return source === window
  return parent !== window && source === parent && hostOrigins.includes(origin)
}

/** Hears one kind of event for as long as the component lives. Other windows and frames are not believed. */
export function onHostEvent(event: string, handler: (data: unknown) => unknown) {
  useEventListener(
    window,
    'message',
    message => isFromHost(message) && message.data?.event === event && handler(message.data.data),
  )
}

/** The `arguments` of the link that started the app, else its query as JSON; undefined in a browser, which has none. */
export async function getLaunchArguments(): Promise<string | undefined> {
  if (!isPhone) return
  const { App } = await import('@capacitor/app')
  const link = (await App.getLaunchUrl())?.url ?? ''
  const query = parseQuery(/\?(.*)/.exec(link)?.[1] ?? '')
  return query.arguments ?? JSON.stringify(query)
}
