import { expect, it, vi } from 'vitest'

const launchLink = 'vexa://open?path=/a'
const laterLink = 'vexa://open?path=/b'

/** Simulates a phone that has launched the app with `launchLink`. */
function simulatePhone({ isAndroid = false }) {
  // Phones also send the launch link as an event, to the first listener.
  const pendingEvents = [{ url: launchLink }]
  const phone = {
    /** The link that the phone currently reports as the launch link. */
    reportedLink: launchLink,
    openLink(_event: { url: string }) {},
  }
  vi.doMock('./system', () => ({ isPhone: true, isAndroid }))
  vi.doMock('@capacitor/app', () => ({
    App: {
      async addListener(_: string, listener: typeof phone.openLink) {
        phone.openLink = listener
        pendingEvents.splice(0).forEach(listener)
      },
      getLaunchUrl: async () => ({ url: phone.reportedLink }),
    },
  }))
  return phone
}

it.each([
  { platform: 'Android', isAndroid: true, reportedAfterReload: launchLink },
  { platform: 'iOS, which then reports the latest link', reportedAfterReload: laterLink },
])(
  'opens every link once, even if the phone reports it again after a reload: $platform',
  async ({ isAndroid, reportedAfterReload }) => {
    sessionStorage.clear()
    vi.resetModules()
    const phone = simulatePhone({ isAndroid })
    const { onLaunchLink } = await import('./launch')
    const openedLinks: string[] = []
    const startApp = () => onLaunchLink(link => openedLinks.push(link))
    await startApp()
    expect(openedLinks).toEqual([launchLink])
    phone.openLink({ url: laterLink })
    expect(openedLinks).toEqual([launchLink, laterLink])

    // The app reloads.
    phone.reportedLink = reportedAfterReload
    await startApp()
    expect(openedLinks).toEqual([launchLink, laterLink])
  },
)
