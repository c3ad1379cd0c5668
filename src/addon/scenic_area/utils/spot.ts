import type { Query } from '@/platform/urls'
import type { SpotRow } from '../api'

/** A text of `from` characters or more keeps its first ones. */
export const shortened = (text: string | undefined, keep: number, from = keep + 1) =>
  text && text.length >= from ? `${text.slice(0, keep)}...` : (text ?? '')

export const scoreOf = ({ rating }: Pick<SpotRow, 'rating'>) => (Number(rating) || 0).toFixed(1)
export const picturesOf = ({ coverImageUrl }: Pick<SpotRow, 'coverImageUrl'>) =>
  coverImageUrl?.split(',').filter(Boolean) ?? []
export const hasDistance = ({ distance }: Pick<SpotRow, 'distance'>) =>
  distance != null && distance !== ''

/** Empty coordinates count: a spot also opens for a member without a position. */
export const spotQuery = (scenic_id: string | undefined, { longitude, latitude }: Query) =>
  scenic_id && longitude !== undefined && latitude !== undefined
    ? { scenic_id, longitude, latitude }
    : undefined
