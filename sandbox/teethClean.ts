/*
 * Offers dental clinics and cleaning products, and turns a booking into a partner order. The
 * clinics are derived once from the places on the map, and both the list and the bookings use
 * them. A booking looks up the product, clinic and saved person, and `visitFieldsOf` combines them
 * in the same form as for the demo orders. Channel 27 links the persons, the order states and the
 * orders, so it has to be the same throughout.
 */
import type * as api from '../src/addon/teethClean/api'
import { answer } from './answer'
import { dateInDays, demand, refuse } from './basics'
import { distanceBetween, towns } from './map'
import {
  addChannel,
  addPartnerOrder,
  ownPartnerOrder,
  seedPartnerOrders,
  partnerOrderReply,
} from './state/partner-orders'
import { ownPerson } from './state/persons'

const brands = ['皓齿口腔', '悦牙齿科', '贝壳口腔门诊', '微笑口腔']
/**
 * The index within a town sets the brand, code, floor and opening hours: index 1 gives 悦牙齿科, a
 * code ending in -2, floor 3 and 08:30-20:00. `brands` has four names, so a town may have at most
 * four places.
 */
const stations = towns.flatMap(({ province, city, adcode, places }) =>
  places.map(({ name, address, location }, index): api.TeethCleanStation => {
    const [lng, lat] = location.split(',')
    // `city` is not a string for every town; the province then serves as the city, also for the
    // filter by city.
    const town = typeof city === 'string' ? city : province
    return {
      stationCode: `${adcode}-${index + 1}`,
      stationsName: `${brands[index]}（${name}店）`,
      address: `${town}${address} ${index + 2} 层`,
      province,
      city: town,
      businessHours: index % 2 ? '08:30-20:00' : '09:00-18:00',
      lat,
      lng,
    }
  }),
)
const products = [
  { id: 1, waresName: '超声波洁牙', discountPrice: '88.00', originalPrice: '198.00' },
  { id: 2, waresName: '舒适喷砂洁牙', discountPrice: '159.90', originalPrice: '328.00' },
  { id: 3, waresName: '儿童洁牙涂氟', discountPrice: '128.00', originalPrice: '260.00' },
]
const stationOf = (code: string) =>
  stations.find(({ stationCode }) => stationCode === code) ?? refuse('门店不存在')

answer(
  'POST /cps/teeth_cleaning/station_list',
  ({ params: { stationCode, name = '', city, latitude, longitude } }) => {
    // With a code, the reply is a single clinic without `distance` instead of a list.
    if (stationCode) return stationOf(stationCode)
    const kilometresTo = ({ lng, lat }: api.TeethCleanStation) =>
      (distanceBetween(`${longitude},${latitude}`, `${lng},${lat}`) / 1000).toFixed(1)
    // Without a latitude, each distance is null and counts as 0, so the clinics keep their order.
    // Distances are text, hence the conversion: compared as text, '10.2' would come before '9.5'.
    // Filtering makes a new array, so sorting leaves `stations` untouched.
    return stations
      .filter(station => (!city || station.city === city) && station.stationsName.includes(name))
      .map(station => ({ ...station, distance: latitude ? kilometresTo(station) : null }))
      .sort((a, b) => Number(a.distance) - Number(b.distance))
  },
  { visitor: true },
)
answer<typeof api.getTeethCleaningProducts>(
  'GET /cps/teeth_cleaning/product_info',
  () => products,
  { visitor: true },
)

// `unpaid`, `paid` and `cancelled` must be codes from `states`.
addChannel(27, {
  states: [
    [1, '待付款'],
    [2, '待到店'],
    [3, '已完成'],
    [4, '已取消'],
  ],
  unpaid: 1,
  paid: 2,
  cancelled: 4,
})

function visitFieldsOf(
  station: api.TeethCleanStation,
  product: (typeof products)[number],
  servicesTime: string,
  person: { name: string; phone: string },
) {
  // Copies the names, address and contact into the order, so editing the saved person later does
  // not alter a booked visit. Despite its name, `productList` is one object; the list is `items`.
  const { waresName, discountPrice } = product
  const productList: api.TeethCleanFacts = {
    waresName,
    servicesTime,
    stationName: station.stationsName,
    stationAddress: station.address,
    latitude: station.lat,
    longitude: station.lng,
    contact: person.name,
    mobile: person.phone,
  }
  return { productList, items: [{ productName: waresName, price: discountPrice }] }
}
const demoPerson = { name: '岚小栖', phone: '13800138000' }
seedPartnerOrders(27, () => [
  {
    id: 6801,
    status: 2,
    money: products[0].discountPrice,
    ...visitFieldsOf(stations[1], products[0], dateInDays(2), demoPerson),
  },
  {
    id: 6802,
    status: 3,
    days: 180,
    money: products[1].discountPrice,
    ...visitFieldsOf(stations[0], products[1], dateInDays(-178), demoPerson),
  },
])

answer<typeof api.createTeethCleaningOrder>(
  'POST /cps/teeth_cleaning/order_create',
  ({ member, params }) => {
    const product =
      products.find(({ id }) => id === Number(params.productId)) ?? refuse('服务已下架')
    // Compares text, which works only while both dates have the same zero-padded form starting
    // with the year. Today is still accepted.
    demand(params.servicesTime >= dateInDays(0), '预约日期已过，请重新选择')
    // An unknown clinic or person is refused here, before an order exists. The person must be
    // saved for channel 27; one saved for channel 21 is not found.
    const visitFields = visitFieldsOf(
      stationOf(params.stationCode),
      product,
      params.servicesTime,
      ownPerson(member, 27, params.userId),
    )
    // The price comes from the product, not from the request.
    const { order_no } = addPartnerOrder(member, product.discountPrice, {
      channelId: 27,
      ...visitFields,
    })
    return { orderNo: order_no }
  },
)
answer<typeof api.getTeethCleaningOrder>(
  'GET /cps/teeth_cleaning/order_info',
  ({ member, params }) => {
    const order = partnerOrderReply(ownPartnerOrder(member, params.order_id, 27))
    return { order, third: { deductionPrice: order.payAmount } }
  },
)
