import { ref } from 'vue'
import { buildSettings } from '@/config/settings'
import { getAppVersion } from '@/platform/system'

/** The app's version on this phone; a browser has none and shows that of the build. */
export function useAppVersion() {
  const version = ref(buildSettings.APP_VERSION)
  getAppVersion().then(installed => installed && (version.value = installed))
  return version
}
