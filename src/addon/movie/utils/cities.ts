import type { MovieCity } from '../api'

/**
 * Finds a city in the list, where its name may be shorter or longer: 大理 for 大理白族自治州. Only
 * compares the start of the names, because 马鞍山 also contains 鞍山.
 */
export const findListedCity = (cities: MovieCity[], name: string): MovieCity | undefined =>
  cities.find(({ cityName }) => cityName === name) ??
  cities.find(
    ({ cityName }) => cityName && (cityName.startsWith(name) || name.startsWith(cityName)),
  )
