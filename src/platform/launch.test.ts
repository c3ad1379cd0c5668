import { expect, it, vi } from 'vitest'

const [first, second] = ['vexa://open?path=/a', 'vexa://open?path=/b']

it.each([
  // Both keep the link that started the app as an event, too. Android names it for as long as the app runs.
  ['android', { namedLater: first }],
  // An iPhone later names the latest one.
  ['ios', { namedLater: second }],
])('opens every link once, whatever %s names after a reload', async (platform, { namedLater }) => {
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
})
