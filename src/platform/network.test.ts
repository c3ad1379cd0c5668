import { expect, it, vi } from 'vitest'
import { nextTick } from 'vue'

it('reports a lost and a restored connection once, however often the phone repeats its status', async () => {
  let hear!: (status: object) => void
  vi.doMock('./system', () => ({ isPhone: true }))
  vi.doMock('@capacitor/network', () => ({
    Network: { addListener: async (_: string, given: typeof hear) => (hear = given) },
  }))
  const { onNetworkChange } = await import('./network')
  await vi.dynamicImportSettled()
  const told: boolean[] = []
  onNetworkChange(isOnline => told.push(isOnline))
  for (const [connected, connectionType] of [
    [false, 'wifi'],
    [true, 'wifi'],
    [false, 'none'],
    [false, 'none'],
    [false, 'cellular'],
  ]) {
    hear({ connected, connectionType })
    await nextTick()
  }
  expect(told).toEqual([false, true])
})
