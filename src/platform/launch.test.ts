import { expect, it, vi } from 'vitest'

const [first, second] = ['vexa://open?path=/a', 'vexa://open?path=/b']

it.each([
  // Both platforms also send the launch link as an event. Android reports the same launch link as
  // long as the app runs.
  ['android', { namedLater: first }],
  // After a reload iOS reports the latest link instead.
  ['ios', { namedLater: second }],
])(
  'opens every link once, whichever launch link %s reports after a reload',
  async (platform, { namedLater }) => {
    sessionStorage.clear()
    const phone = { named: first, kept: [first] }
    let hear!: (event: { url: string }) => void
    vi.doMock('./system', () => ({ isPhone: true, isAndroid: platform === 'android' }))
    vi.doMock('@capacitor/app', () => ({
      App: {
        async addListener(_: string, given: typeof hear) {
          hear = given
          phone.kept.splice(0).forEach(url => hear({ url }))
        },
        getLaunchUrl: async () => ({ url: phone.named }),
      },
    }))
    vi.resetModules()
    const { onLaunchLink } = await import('./launch')
    const opened: string[] = []
    const start = () => onLaunchLink(link => opened.push(link))
    await start()
    hear({ url: second })
    phone.named = namedLater
    await start()
    expect(opened).toEqual([first, second])
  },
)
