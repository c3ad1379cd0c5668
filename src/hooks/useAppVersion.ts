import { ref } from 'vue'
import { buildSettings } from '@/config/settings'
import { getAppVersion } from '@/platform/system'

/** Version of the installed app; in a browser, the version of the build. */
export function useAppVersion() {
  const version = ref(buildSettings.APP_VERSION)
  getAppVersion().then(installedVersion => {
    if (installedVersion) version.value = installedVersion
  })
  return version
}
