import { showToast } from './messages'
import { openAppLink, openBrowser } from './outside'
import { isAndroid, isPhone } from './system'

interface Destination {
  latitude: number | string
  longitude: number | string
  /** Name that the map app shows for the destination. */
  address: string
}

async function isInstalled(android: string, ios: string): Promise<boolean> {
  if (!isPhone) return false
  const { AppLauncher } = await import('@capacitor/app-launcher')
  return (await AppLauncher.canOpenUrl({ url: isAndroid ? android : `${ios}://` })).value
}

/**
 * Opens driving directions in the first installed map app, otherwise on the map provider's website.
 */
export async function openMapNavigation({ latitude, longitude, address }: Destination) {
  const [lat, lng] = [Number(latitude), Number(longitude)]
  if (!lat || !lng) return showToast('暂无定位信息')
  const name = encodeURIComponent(address)
  const amap = isAndroid ? 'androidamap://route' : 'iosamap://path'
  const apps = [
    [
      'com.autonavi.minimap',
      'iosamap',
      `${amap}?sourceApplication=lanxi&dlat=${lat}&dlon=${lng}&dname=${name}&dev=0&t=0`,
    ],
    [
      'com.tencent.map',
      'qqmap',
      `qqmap://map/routeplan?type=drive&tocoord=${lat},${lng}&to=${name}`,
    ],
    [
      'com.baidu.BaiduMap',
      'baidumap',
      `baidumap://map/direction?destination=latlng:${lat},${lng}%7Cname:${name}`,
    ],
  ]
  for (const [android, ios, link] of apps)
    if ((await isInstalled(android, ios)) && (await openAppLink(link))) return
  return openBrowser(`https://uri.amap.com/navigation?to=${lng},${lat},${name}&mode=car`)
}
