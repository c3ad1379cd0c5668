import { areaList } from '@vant/area-data'
import { expect, it } from 'vitest'
import { withoutCitySuffix } from '@/utils/location'
import { findListedCity } from './cities'

/** Cities of mainland China, where the cinemas are. */
const cityNames = Object.keys(areaList.city_list)
  .filter(code => Number(code) < 700000)
  .map(code => areaList.city_list[code])

it.each([
  { form: '"马鞍山市"', nameOf: (name: string) => name },
  { form: '"马鞍山"', nameOf: withoutCitySuffix },
  {
    form: '"大理" for 大理白族自治州',
    nameOf: (name: string) => name.replace(/(?<=^..).*州$/, ''),
  },
])(
  'finds each city in a list with names like $form, and no other city if it is missing',
  ({ nameOf }) => {
    const list = cityNames.map(name => ({ cityId: name, cityName: nameOf(name) }))
    for (const name of cityNames) {
      const locatedName = withoutCitySuffix(name)
      const otherCities = list.filter(({ cityId }) => cityId !== name)
      expect(findListedCity(list, locatedName)).toMatchObject({ cityId: name })
      expect(findListedCity(otherCities, locatedName)).toBeUndefined()
    }
  },
)
