import { expect, it, vi } from 'vitest'
import { amapGeocode } from './map'

const answering = (reply: object) =>
  vi.spyOn(globalThis, 'fetch').mockImplementation(async () => Response.json(reply))

it('returns the position of the first match for an address, or of the last match if requested', async () => {
  const map = answering({ status: '1', geocodes: [{ location: '1,2' }, { location: '3,4' }] })
  expect(await amapGeocode('文三路')).toEqual({ lng: '1', lat: '2' })
  expect(await amapGeocode('文三路', { city: '全国', match: 'last' })).toEqual({
    lng: '3',
    lat: '4',
  })
  expect(
    map.mock.calls.map(([url]) => new URL(String(url), 'http://x').searchParams.get('city')),
  ).toEqual([null, '全国'])
})

it.each([
  { status: '1', info: 'OK', geocodes: [] },
  { status: '0', info: '' },
])('rejects with a default message for %o', async reply => {
  answering(reply)
  await expect(amapGeocode('月球')).rejects.toBe('未知错误')
})
