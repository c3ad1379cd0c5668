/** Where a merchant is; which of the fields a server fills differs from list to list. */
export interface MerchantPlace {
  province_name?: string
  city_name?: string
  area_name?: string
  address?: string
  /** How far away, in `unit`. */
  range?: number | string
  unit?: string
  /** In metres. */
  distance?: number | string
}
export const addressOf = ({
  province_name = '',
  city_name = '',
  area_name = '',
  address = '',
}: MerchantPlace) => [province_name, city_name, area_name, address].join('')

/** Empty where nobody knows. */
export function distanceOf({ range, unit, distance }: MerchantPlace): string {
  if (Number(range)) return `${range}${unit || 'km'}`
  return Number(distance) ? `${(Number(distance) / 1000).toFixed(2)}km` : ''
}
