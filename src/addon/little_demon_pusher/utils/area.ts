import type { Id } from '@/api/types'
import { builtInImageUrl } from '@/utils/address'
import { openPage } from '@/utils/navigation'

export const picture = (name: string) => builtInImageUrl(`/static/little_demon_pusher/${name}.png`)

export const openTasks = (planet_id: Id) =>
  openPage({
    url: '/addon/little_demon_pusher/pages/matrix_list/index',
    param: { planet_id },
    mode: 'reLaunch',
  })
