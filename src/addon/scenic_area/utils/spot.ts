import type { Query } from '@/platform/urls'
import type { SpotRow } from '../api'

/** `is_type` of a list of spots. Lists of any other type contain ticket products. */
export const spotType = '1'

/** Shortens a text of at least `from` characters to its first `keep` characters. */
export const shortened = (text: string | undefined, keep: number, from = keep + 1) =>
  text && text.length >= from ? `${text.slice(0, keep)}...` : (text ?? '')

export const scoreOf = ({ rating }: Pick<SpotRow, 'rating'>) => (Number(rating) || 0).toFixed(1)
export const picturesOf = ({ coverImageUrl }: Pick<SpotRow, 'coverImageUrl'>) =>
  coverImageUrl?.split(',').filter(Boolean) ?? []
export const hasDistance = ({ distance }: Pick<SpotRow, 'distance'>) =>
  distance != null && distance !== ''

/**
 * Returns the query for loading a spot, or undefined if a parameter is missing. The coordinates may
 * be empty, because a spot also opens if the member's position is unknown.
 */
export const spotQuery = (scenic_id: string | undefined, { longitude, latitude }: Query) =>
  scenic_id && longitude !== undefined && latitude !== undefined
    ? { scenic_id, longitude, latitude }
    : undefined
