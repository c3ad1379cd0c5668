import { useConfigStore } from '@/stores/config'

/** The business area (addon) of a page path: the folder below "addon", else "app". */
export function addonOf(path: string): string {
  const [first, second] = path.replace(/^\//, '').split('/')
  return first === 'addon' && second ? second : 'app'
}

export function selectAddonByPath(path: string) {
  const config = useConfigStore()
  if (config.addon !== addonOf(path)) config.addon = addonOf(path)
}
