/** Of a record: a number in most replies, a text in some and in every page's query. */
export type Id = number | string

/** Yes or no, as the server says it. */
export type Flag = boolean | number

/** Which page of a list is asked for. */
export interface PageQuery {
  page: number
  limit: number
}
