import { expect, it, vi } from 'vitest'
import { h } from 'vue'
import { runOnPage } from '../../../tests/hook'
import { usePage } from '@/platform/page'
import TopTabbar from './top-tabbar.vue'

const system = vi.hoisted(() => ({ isPhone: false }))
vi.mock('@/platform/system', async original => Object.assign(system, await original<object>()))

it.each([
  [true, 'T', false, 0],
  [true, 'T', true, 1],
  [true, '', false, 1],
  [false, 'T', false, 1],
])(
  'goes back unless a host app has to close the page (option %s, token %j, phone %s)',
  (hostOpenedBackArrow, token, isPhone, steps) => {
    system.isPhone = isPhone
    const [customBack, onBack] = [vi.fn(), vi.fn()]
    runOnPage(
      () => Object.assign(usePage().query, { token }),
      () => h(TopTabbar, { hostOpenedBackArrow, customBack, onBack }),
    )
    document.querySelector('button')!.click()
    expect([customBack.mock.calls.length, onBack.mock.calls.length]).toEqual([steps, 1])
  },
)
