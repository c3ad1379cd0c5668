import { expect, it, vi } from 'vitest'

const [first, second] = ['vexa://open?path=/a', 'vexa://open?path=/b']

it.each([
  // Android names the link that started the app for as long as the app runs.
  ['android', { startedBy: first, isKept: false, namedLater: first }],
  // An iPhone keeps it as an event, too, and later names the latest one.
  ['ios', { startedBy: first, isKept: true, namedLater: second }],
])('opens every link once, whatever %s names after a reload', async (platform, { startedBy, isKept, namedLater }) => {
  sessionStorage.clear()
  const phone = { named: startedBy, kept: isKept ? [startedBy] : [] }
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
})
