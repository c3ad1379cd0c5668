import { it } from 'vitest'
import { addresses } from '../sandbox/state/addresses'
import { setSessionItem, openApp, see } from './app'

const [home, grandfather] = addresses.list.map(address => JSON.stringify(address))

it.each<[string, Record<string, unknown>, ...string[]]>([
  [
    '/addon/movie/pages/submitOrder/index',
    { movieInfo: '{"sessionId":"1-1","movieName":"星海归途"}' },
    '星海归途',
  ],
  [
    '/addon/performance/pages/create_order/index?performance_id=9',
    { performanceDetail: { id: 9, name: '越剧' }, performanceCreateInfo: { time: '周六夜场' } },
    '越剧',
    '周六夜场',
  ],
  [
    '/addon/live/pages/access_account/index',
    { live_type: 'WATER', live_data: { cons_no: '0099' } },
    '水费',
    '0099',
  ],
  [
    '/addon/live/pages/placeOrder/index',
    { live_info: { consNo: '0099', instId: 'WATER-330100' } },
    '0099',
  ],
  [
    '/addon/express_delivery/pages/place_order/index',
    { addressInfo1: home, addressInfo2: grandfather },
    '岚小栖',
    '林爷爷',
  ],
  [
    '/addon/teethClean/pages/details/index?stationCode=330106-1',
    { teethCleanInfo: '{"name":"小满"}' },
    '小满',
  ],
  ['/app/pages/member/apply_cash_out', { cashOutAccountType: 'commission' }, '可用佣金'],
])(
  'reads the data that another page has passed on in the same browser tab: %s',
  async (page, handed, ...shown) => {
    for (const [key, value] of Object.entries(handed)) setSessionItem(key, value)
    await openApp(page)
    for (const text of shown) await see(text)
  },
)
