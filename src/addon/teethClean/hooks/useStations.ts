import { useLoad } from '@/hooks/useLoad'
import { usePlace } from '@/hooks/usePlace'
import { onPullDownRefresh, onReachBottom, usePage } from '@/platform/page'
import { goBack, navigateBack } from '@/platform/pages'
import { adoptPageToken } from '@/utils/session'
import { keepPosition } from '@/utils/whereAmI'
import { getTeethCleaningStationList } from '../api'

/** The stores in the city of the page's `location`, else in the phone's. */
export function useStations(name = () => '') {
  const { query } = usePage()
  const { location, token } = query
  adoptPageToken(query)

  const place = usePlace({ location, keep: true })
  // Distances are measured from the phone, also around a picked place.
  const phone = location ? keepPosition() : undefined
  /** Whoever pulls down or searches gets an answer without a city too. */
  let needsCity = true

  const stations = useLoad(async () => {
    if (!place.city) await place.locate()
    const { province, city } = place
    if (!city && needsCity) throw { kind: 'position', msg: '无法获取当前位置' }
    const { latitude = '', longitude = '' } = (await (phone ?? place)) ?? {}
    return getTeethCleaningStationList({
      name: name(),
      province,
      city,
      latitude: String(latitude),
      longitude: String(longitude),
    })
  })
  function restart() {
    needsCity = false
    stations.data = undefined
    return stations.reload()
  }
  onPullDownRefresh(restart)
  onReachBottom(() => stations.phase === 'content' && stations.reload())

  /** Opened from outside, the page does not lead on into the app. */
  const back = () => (token || location ? navigateBack() : goBack())
  return { stations, place, restart, back }
}
