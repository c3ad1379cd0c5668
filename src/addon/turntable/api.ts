import type { Id, PageQuery } from '@/api/types'
import { requestClient, type PagedData } from '@/request/client'

export interface TurntableGame {
  template_name?: string | null
  /** 1: not started; 2: running; any other value: ended. */
  status: number | string
  /** The member's remaining draws. */
  surplus_num: number | string
  /** Price of a draw, in points. */
  points: number | string
  /**
   * `true`: members who lack draws or points are offered ways to earn more. Any other value, even
   * 1, counts as false.
   */
  is_app: boolean | number
  /** 0: the latest winners are shown; any other value: hidden. */
  is_show_winner: number | string
  /**
   * Period in which a member has `join_frequency` draws. 0: the whole game; any other value: a day.
   */
  join_type: number | string
  join_frequency: number | string
  /** 0: members of every level can take part. */
  level_id: number | string
  level_name: string
  remark: string | null
  start_time: string
  end_time: string
  banner_show: number | string
  no_winning_desc: string
}
export interface PrizeCell {
  /** -1: no prize. */
  award_id: Id
  award_img: string
  award_name: string
}
export interface TurntableWinner {
  member_nick_name: string | null
  award_name: string
  create_time: string
}
export interface TurntableGameInfo {
  gameInfo: TurntableGame
  /** The eight cells of the board, clockwise from the top left. */
  award: PrizeCell[]
  drawRecord?: { data?: TurntableWinner[] } | null
  gameBanner?: { banner_image: string }[] | null
}
export const getTurntableInfo = (game_id: Id) =>
  requestClient.get<TurntableGameInfo>('turntable/info', { game_id })

export interface TurntableDrawResult {
  is_winning: number | boolean
  award_id: Id
  /** 1: points; 2: balance; 3: coupon; 4: physical prize. */
  award_type: number | string
  point: number | string
}
export const drawTurntableLottery = (game_id: Id) =>
  requestClient.post<TurntableDrawResult>('turntable/lottery', { game_id })

export interface TurntableDrawRecord extends Pick<TurntableDrawResult, 'award_type' | 'point'> {
  record_id: Id
  award_name: string
  award_img: string
  balance: number | string
  create_time: string
  /** For a physical prize. 0: the delivery address is still missing; 1: claimed. */
  is_receive: number | string
}
export const getTurntableDrawRecord = (query: PageQuery & { game_id: Id }) =>
  requestClient.get<PagedData<TurntableDrawRecord>>('turntable/gameDrawRecord', query)

export const saveTurntableAddress = (form: {
  address_name: string
  mobile: string
  full_address: string
  record_id: Id
}) => requestClient.post('turntable/saveAddress', form)
