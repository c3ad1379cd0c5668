import { it } from 'vitest'
import { openApp, see } from './app'

it('x', async () => {
  await openApp('/addon/zv_sora/pages/create')
  await see('去充值')
})
