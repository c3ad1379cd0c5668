import { beforeEach, expect, it, vi } from 'vitest'
import { emit, pageStack } from '@/platform/pages'
import { getStorage } from '@/platform/storage'
import { getStoredPlace } from '@/utils/location'
import { createManualRequest, runOnPage } from '../../tests/hook'
import { usePlace } from './usePlace'

const hangzhou = { coords: { longitude: 120.13, latitude: 30.275 } }
let phone: ReturnType<typeof createManualRequest>
beforeEach(() => {
  phone = createManualRequest()
  const getCurrentPosition = (tell: () => void, fail: () => void) =>
    phone.request().then(tell, fail)
  Object.defineProperty(navigator, 'geolocation', {
    configurable: true,
    value: { getCurrentPosition },
  })
})

it.each([
  [
    {},
    1,
    {
      label: '杭州市',
      province: '浙江省',
      areaCode: '330100',
      longitude: '120.13',
      latitude: '30.275',
    },
  ],
  [
    { location: '121.490,31.240' },
    0,
    { label: '上海市', city: '上海市', areaCode: '310100', longitude: '121.490' },
  ],
  [
    { name: '豫园', location: '121.492,31.227' },
    0,
    { label: '豫园', city: '', latitude: '31.227' },
  ],
  [{ name: '成都' }, 1, { label: '成都', city: '', lnglat: '120.13,30.275' }],
])('finds the place for %o', async (given, questions, found) => {
  const place = runOnPage(() => usePlace(given))
  phone.calls[0]?.resolve(hangzhou)
  await place.ready()
  expect(place).toMatchObject({ ...found, locating: false })
  expect(phone.calls).toHaveLength(questions)
  expect(getStoredPlace().city).toBe('')
})

it.each([
  ['无法获取城市信息', async () => Response.json({ status: '0', info: 'INVALID_USER_KEY' })],
  [
    '无法获取城市信息',
    async () =>
      Response.json({
        status: '1',
        regeocode: { addressComponent: { city: [], province: [], adcode: [] } },
      }),
  ],
  ['失败', () => Promise.reject(new TypeError('Failed to fetch'))],
])(
  'shows "%s" and saves only the position if the map service finds no city',
  async (label, map) => {
    vi.stubGlobal('fetch', map)
    const place = runOnPage(() => usePlace({ savesPlace: true }))
    phone.calls[0].resolve(hangzhou)
    await place.ready()
    expect(place).toMatchObject({ label, city: '', areaCode: '', longitude: '120.13' })
    expect([getStorage('latlng'), getStoredPlace().lnglat]).toEqual(['120.13,30.275', ''])
  },
)

it('lets a list load without a position, and can locate again', async () => {
  const place = runOnPage(() => usePlace())
  phone.calls[0].reject()
  await place.ready()
  expect(place).toMatchObject({ label: '', longitude: '', latitude: '' })
  const located = place.locate()
  phone.calls[1].resolve(hangzhou)
  await located
  expect(place.city).toBe('杭州市')
})

it('saves the place of the page on top, even if a page below is located later', async () => {
  const below = runOnPage(() => usePlace({ savesPlace: true }))
  const [page] = pageStack.value
  const above = runOnPage(() => usePlace({ location: '104.083,30.653', savesPlace: true }))
  await above.ready()
  phone.calls[0].resolve(hangzhou)
  await below.ready()
  expect(getStoredPlace()).toEqual({ city: '成都市', areaCode: '510100', lnglat: '104.083,30.653' })
  expect(getStorage('latlng')).toBe('120.13,30.275')
  emit(page, 'show')
  expect(getStoredPlace()).toEqual({ city: '杭州市', areaCode: '330100', lnglat: '120.13,30.275' })
})
