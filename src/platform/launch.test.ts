import { expect, it, vi } from 'vitest'

const launchLink = 'vexa://open?path=/a'
const laterLink = 'vexa://open?path=/b'

it.each([
  { platform: 'Android', isAndroid: true, reportedAfterReload: launchLink },
  { platform: 'iOS, which then reports the latest link', reportedAfterReload: laterLink },
])(
  'opens every link once, even if the phone reports it again after a reload: $platform',
  async ({ isAndroid = false, reportedAfterReload }) => {
    sessionStorage.clear()
    let reportedLaunchLink = launchLink
    // Both platforms also send the launch link as an event, to the first listener.
    const pendingEvents = [{ url: launchLink }]
    let sendLink!: (event: { url: string }) => void
    vi.doMock('./system', () => ({ isPhone: true, isAndroid }))
    vi.doMock('@capacitor/app', () => ({
      App: {
        async addListener(_: string, listener: typeof sendLink) {
          sendLink = listener
          pendingEvents.splice(0).forEach(sendLink)
        },
        getLaunchUrl: async () => ({ url: reportedLaunchLink }),
      },
    }))
    vi.resetModules()
    const { onLaunchLink } = await import('./launch')

    const openedLinks: string[] = []
    const startApp = () => onLaunchLink(link => openedLinks.push(link))
    await startApp()
    expect(openedLinks).toEqual([launchLink])
    sendLink({ url: laterLink })
    expect(openedLinks).toEqual([launchLink, laterLink])

    // The app reloads.
    reportedLaunchLink = reportedAfterReload
    await startApp()
    expect(openedLinks).toEqual([launchLink, laterLink])
  },
)
