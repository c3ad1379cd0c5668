import { expect, it, vi } from 'vitest'
import { h } from 'vue'
import { runOnPage } from '../../../tests/hook'
import { usePage } from '@/platform/page'
import TopTabbar from './top-tabbar.vue'

const system = vi.hoisted(() => ({ isPhone: false }))
vi.mock('@/platform/system', async original => Object.assign(system, await original<object>()))

it.each([
  {
    name: 'a host app has opened the page and closes it',
    hostOpenedBackArrow: true,
    token: 'T',
    isPhone: false,
    timesBack: 0,
  },
  {
    name: 'the phone app has no host app',
    hostOpenedBackArrow: true,
    token: 'T',
    isPhone: true,
    timesBack: 1,
  },
  {
    name: 'without a token, no host app has opened the page',
    hostOpenedBackArrow: true,
    token: '',
    isPhone: false,
    timesBack: 1,
  },
  {
    name: 'the page does not leave the closing to host apps',
    hostOpenedBackArrow: false,
    token: 'T',
    isPhone: false,
    timesBack: 1,
  },
])(
  'emits "back" on a tap on the arrow, and goes back unless a host app closes the page: $name',
  ({ hostOpenedBackArrow, token, isPhone, timesBack }) => {
    system.isPhone = isPhone
    const customBack = vi.fn()
    const onBack = vi.fn()
    runOnPage(
      () => Object.assign(usePage().query, { token }),
      () => h(TopTabbar, { hostOpenedBackArrow, customBack, onBack }),
    )
    const backArrow = document.querySelector('button')!
    backArrow.click()
    expect(onBack).toHaveBeenCalledOnce()
    expect(customBack).toHaveBeenCalledTimes(timesBack)
  },
)
