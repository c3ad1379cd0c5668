import { useConfigStore } from '@/stores/config'

/** The business area (addon) of a page path: the folder below "addon", else "app". */
export function addonOf(path: string): string {
  const [first, second] = path.replace(/^\//, '').split('/')
  return first === 'addon' && second ? second : 'app'
}

/** Selects the business area of a page path as the current one. */
export function selectAddonByPath(path: string) {
  const config = useConfigStore()
  const addon = addonOf(path)
  if (config.addon !== addon) config.addon = addon
}
