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
    goesBack: false,
  },
  {
    name: 'the phone app has no host app',
    hostOpenedBackArrow: true,
    token: 'T',
    isPhone: true,
    goesBack: true,
  },
  {
    name: 'without a token, no host app has opened the page',
    hostOpenedBackArrow: true,
    token: '',
    isPhone: false,
    goesBack: true,
  },
  {
    name: 'the page does not leave the closing to host apps',
    hostOpenedBackArrow: false,
    token: 'T',
    isPhone: false,
    goesBack: true,
  },
])(
  'emits "back", and also goes back unless a host app has to close the page: $name',
  ({ hostOpenedBackArrow, token, isPhone, goesBack }) => {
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
    expect(customBack).toHaveBeenCalledTimes(goesBack ? 1 : 0)
  },
)
