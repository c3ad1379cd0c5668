import type * as api from '../src/addon/scenic_area/api'
import { answer } from './answer'

const hotCities = ['北京', '上海', '杭州', '成都', '西安', '南京', '厦门', '三亚'].map(cityName => ({ cityName }))
answer<typeof api.getHotCities>('GET /cps/ticket/city_list', () => hotCities, { visitor: true })
