import { expect, it, vi } from 'vitest'
import { nextTick } from 'vue'

it('reports a lost and a restored connection once, however often the phone repeats its status', async () => {
  let reportStatus!: (status: object) => void
  vi.doMock('./system', () => ({ isPhone: true }))
  vi.doMock('@capacitor/network', () => ({
    Network: {
      async addListener(_: string, listener: typeof reportStatus) {
        reportStatus = listener
      },
    },
  }))
  const { onNetworkChange } = await import('./network')
  await vi.dynamicImportSettled()
  const reportedChanges: string[] = []
  onNetworkChange(isOnline => reportedChanges.push(isOnline ? 'online' : 'offline'))

  // Only the connection type counts: `connected` may be false although there is a connection.
  const statuses = [
    { connected: false, connectionType: 'wifi' },
    { connected: true, connectionType: 'wifi' },
    { connected: false, connectionType: 'none' },
    { connected: false, connectionType: 'none' },
    { connected: false, connectionType: 'cellular' },
  ]
  for (const status of statuses) {
    reportStatus(status)
    await nextTick()
  }
  expect(reportedChanges).toEqual(['offline', 'online'])
})
