import { expect, it, vi } from 'vitest'

const there = { latitude: '30.275', longitude: '120.13', address: '茶 & 酒|馆' }
const name = encodeURIComponent(there.address)

it.each([
  [
    'android',
    ['com.baidu.BaiduMap', 'com.tencent.map'],
    `qqmap://map/routeplan?type=drive&tocoord=30.275,120.13&to=${name}`,
  ],
  [
    'android',
    ['com.baidu.BaiduMap'],
    `baidumap://map/direction?destination=latlng:30.275,120.13%7Cname:${name}`,
  ],
  [
    'ios',
    ['iosamap://'],
    `iosamap://path?sourceApplication=lanxi&dlat=30.275&dlon=120.13&dname=${name}&dev=0&t=0`,
  ],
  ['ios', [], `https://uri.amap.com/navigation?to=120.13,30.275,${name}&mode=car`],
])('opens the directions in the first installed map app: %s %o', async (platform, apps, link) => {
  vi.resetModules()
  vi.doMock('@capacitor/app-launcher', () => ({
    AppLauncher: {
      canOpenUrl: async ({ url }: { url: string }) => ({ value: apps.includes(url) }),
    },
  }))
  vi.doMock('./system', () => ({ isPhone: true, isAndroid: platform === 'android' }))
  const open = vi.fn(async () => true)
  vi.doMock('./outside', () => ({ openAppLink: open, openBrowser: open }))
  const { openMapNavigation } = await import('./mapNavigation')
  await openMapNavigation({ ...there, latitude: 0 })
  expect(open).not.toHaveBeenCalled()
  await openMapNavigation(there)
  expect(open.mock.calls).toEqual([[link]])
})
