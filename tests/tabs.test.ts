import { it } from 'vitest'
import { addresses } from '../sandbox/state/addresses'
import { openApp, see, setSessionItem } from './app'

const [homeAddress, grandfathersAddress] = addresses.list.map(address => JSON.stringify(address))

it.each<{ page: string; stored: Record<string, unknown>; shown: string[] }>([
  {
    page: '/addon/movie/pages/submitOrder/index',
    stored: { movieInfo: '{"sessionId":"1-1","movieName":"星海归途"}' },
    shown: ['星海归途'],
  },
  {
    page: '/addon/performance/pages/create_order/index?performance_id=9',
    stored: {
      performanceDetail: { id: 9, name: '越剧' },
      performanceCreateInfo: { time: '周六夜场' },
    },
    shown: ['越剧', '周六夜场'],
  },
  {
    page: '/addon/live/pages/access_account/index',
    stored: { live_type: 'WATER', live_data: { cons_no: '0099' } },
    shown: ['水费', '0099'],
  },
  {
    page: '/addon/live/pages/placeOrder/index',
    stored: { live_info: { consNo: '0099', instId: 'WATER-330100' } },
    shown: ['0099'],
  },
  {
    page: '/addon/express_delivery/pages/place_order/index',
    stored: { addressInfo1: homeAddress, addressInfo2: grandfathersAddress },
    shown: ['岚小栖', '林爷爷'],
  },
  {
    page: '/addon/teethClean/pages/details/index?stationCode=330106-1',
    stored: { teethCleanInfo: '{"name":"小满"}' },
    shown: ['小满'],
  },
  {
    page: '/app/pages/member/apply_cash_out',
    stored: { cashOutAccountType: 'commission' },
    shown: ['可用佣金'],
  },
])(
  'shows the data that another page has stored for it in the same browser tab: $page',
  async ({ page, stored, shown }) => {
    for (const [key, value] of Object.entries(stored)) setSessionItem(key, value)
    await openApp(page)
    for (const text of shown) await see(text)
  },
)
