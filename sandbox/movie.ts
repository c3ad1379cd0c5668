/*
 * Generates a cinema programme from a few tables and sells tickets for it. Cities, films and
 * cinemas are built once, while sessions are computed on each request from the cinema, film and
 * day. Seat maps combine a fixed pattern of sold seats with the seats found in `orders.list`, so
 * placing an order changes the next seat map. `showingOf` guards both the seat map and ordering:
 * it accepts only sessions that are on sale. Ticket orders are stored as partner orders of channel
 * 28, whose states are registered here.
 */
import type * as api from '../src/addon/movie/api'
import { formatMoney, fromFen, toFen } from '../src/utils/money'
import { isMobile } from '../src/utils/text'
import { answer } from './answer'
import { dateText, dateInDays, daysAgo, demand, refuse } from './basics'
import { distanceBetween } from './map'
import { picture } from './pictures'
import { type Order, orders } from './state/orders'
import {
  addChannel,
  addPartnerOrder,
  ownPartnerOrder,
  seedPartnerOrders,
  partnerOrderReply,
} from './state/partner-orders'
import { clipPath } from './video'

/**
 * Passed to the browsing endpoints. The order endpoints leave it out and work with `member`.
 */
const visitor = { visitor: true } as const

// ---- cities, movies and cinemas ----

const cities = Object.entries({
  上海: '121.475,31.232',
  北京: '116.407,39.904',
  杭州: '120.130,30.275',
  成都: '104.081,30.655',
  广州: '113.264,23.129',
  深圳: '114.058,22.543',
  南京: '118.797,32.060',
  天津: '117.201,39.085',
  武汉: '114.305,30.593',
  西安: '108.940,34.341',
  重庆: '106.551,29.563',
  大连: '121.615,38.914',
  福州: '119.296,26.074',
  济南: '117.120,36.651',
  昆明: '102.833,24.880',
  青岛: '120.383,36.067',
  郑州: '113.625,34.747',
}).map(([cityName, location], index) => ({ cityId: String(index + 1), cityName, location }))

/**
 * A film's ID is its position in this list, so moving a row changes IDs. The seeded orders refer
 * to film 1 and to `movies[2]`, and several details of a film's page depend on the ID too.
 */
const movies = (
  [
    [
      '星海归途',
      'The Long Way Home',
      '🚀',
      'IMAX 2D',
      '科幻,冒险',
      9.4,
      138,
      '陆远舟',
      '沈知行,林晚,周屿',
    ],
    ['熊猫小厨', 'Little Panda Chef', '🐼', '3D', '动画,喜剧', 9.1, 96, '何小满', '唐果,米粒,老白'],
    ['雾港疑云', 'Harbour in the Fog', '🔍', '2D', '悬疑,犯罪', 8.8, 121, '程默', '顾川,叶青,许望'],
    [
      '等风的夏天',
      'Waiting for the Wind',
      '🌻',
      '2D',
      '爱情,剧情',
      8.5,
      108,
      '苏禾',
      '江夏,陈一帆',
    ],
    ['山河龙吟', 'Song of the Dragon', '🐉', '3D', '奇幻,动作', 9.0, 127, '秦岳', '楚云,白露,韩松'],
  ] as const
).map(([name, enm, emoji, version, category, score, duration, director, star], index) => ({
  movieId: index + 1,
  movieCode: `M${index + 1}`,
  posterUrl: picture('cover', emoji, name),
  name,
  enm,
  emoji,
  version,
  category,
  score,
  duration,
  director,
  star,
}))
type Movie = (typeof movies)[number]

const districts = ['中心城区', '高新区', '大学城']
const brands = ['星河影城', '光年影院', '云幕影城']
/** Every city has these five cinemas. The last one is being renovated and shows no films. */
const cinemas = cities.flatMap(({ cityId, cityName, location }) =>
  ['中心广场', '科技园', '学府路', '滨河天地', '老街'].map((branch, index) => {
    // The city's ID is followed by two digits for the branch: the first cinema of 杭州, city 3, gets
    // 301. The seeded orders use this ID.
    const cinemaId = Number(cityId) * 100 + index + 1
    // Each branch lies 0.006 degrees further north and east than the one before. The first one in
    // 上海 moves from 121.475,31.232 to 121.4810,31.2380.
    const [lng, lat] = location
      .split(',')
      .map(degrees => (Number(degrees) + 0.006 * (index + 1)).toFixed(4))
    // Prices and days are picked by branch position, so both arrays need an entry for each branch.
    // District and brand repeat after three: the fourth branch gets 1 again. These IDs start at 1
    // to match the filter lists, where 0 means no restriction.
    return {
      cinemaId,
      cityId,
      lng,
      lat,
      cinemaCode: `C${cinemaId}`,
      name: `${brands[index % 3]}（${cityName}${branch}店）`,
      address: `${cityName}市${districts[index % 3]}${branch} ${18 + index * 35} 号 4 层`,
      districtId: (index % 3) + 1,
      brandId: (index % 3) + 1,
      price: [39.9, 35.5, 29.9, 45, 32][index],
      /** Number of days with showings, starting today. */
      days: [4, 4, 2, 3, 0][index],
    }
  }),
)
type Cinema = (typeof cinemas)[number]

/**
 * Accepts an ID as number or text, or a code: 1, "1" and "M1" find the same film. An unknown key
 * gives undefined here, so callers decide what to do, whereas `cinemaOf` refuses it.
 */
const movieOf = (key: unknown) =>
  movies.find(({ movieId, movieCode }) => [String(movieId), movieCode].includes(String(key)))
const cinemaOf = (key: unknown) =>
  cinemas.find(({ cinemaId, cinemaCode }) =>
    [String(cinemaId), cinemaCode].includes(String(key)),
  ) ?? refuse('影院不存在')

// ---- sessions and seats ----

const slots = [
  { time: '10:20', hall: '1号激光厅', rows: 6, columns: 10, surcharge: 0 },
  { time: '13:40', hall: '巨幕厅', rows: 20, columns: 30, surcharge: 20 },
  { time: '16:30', hall: '3号厅', rows: 9, columns: 12, surcharge: 0, isSoldOut: true },
  { time: '19:30', hall: '2号全景声厅', rows: 9, columns: 12, surcharge: 8 },
  { time: '22:10', hall: '1号激光厅', rows: 6, columns: 10, surcharge: 0 },
]
/**
 * Sent to the app as numbers. `showingOf` lets only `onSale` through.
 */
const ticketStatuses = { notOnSale: 0, onSale: 1, soldOut: 2 }
/** Returns a date as the app shows it, such as 今天12月29日. */
function dayText(days: number) {
  // The fourth day has no name, so its text is just the date.
  const name = ['今天', '明天', '后天'][days] ?? ''
  const [, month, day] = dateInDays(days).split('-')
  return `${name}${month}月${day}日`
}

/**
 * Returns the sessions of a film. A session ID consists of the days from today and the slot, such
 * as "1-4", so that links to it never expire.
 */
const showingsOn = (cinema: Cinema, movie: Movie, day: number) =>
  slots
    .map((slot, index) => {
      // The start is in seconds. The explicit +08:00 fixes the slot times to China's time zone,
      // whatever zone the server runs in.
      const start = Date.parse(`${dateInDays(day)}T${slot.time}+08:00`) / 1000
      const statusOnSale = slot.isSoldOut ? ticketStatuses.soldOut : ticketStatuses.onSale
      // The last of the four days overrides the slot's own state: the sold-out 16:30 session is
      // not yet on sale on day 3, instead of sold out.
      const ticketStatus = day === 3 ? ticketStatuses.notOnSale : statusOnSale
      // Prices are handled in fen from here on, to avoid fractions. The 19:30 slot in the first
      // cinema costs 39.9 + 8 = 47.9 yuan, or 4790 fen.
      const fen = toFen(cinema.price + slot.surcharge)
      return {
        ...slot,
        cinema,
        movie,
        sessionId: `${day}-${index + 1}`,
        start,
        end: start + movie.duration * 60,
        fen,
        ticketStatus,
      }
    })
    .filter(({ start }) => day < cinema.days && start > daysAgo(0))
type Showing = ReturnType<typeof showingsOn>[number]
/**
 * Start times don't depend on the film, so the first film can stand for the others. Today is
 * missing from the result if none of its sessions are left, and a cinema with `days: 0` gets an
 * empty list.
 */
const daysOf = (cinema: Cinema) =>
  [0, 1, 2, 3].filter(day => showingsOn(cinema, movies[0], day).length)

/** Finds a session whose tickets are on sale. */
function showingOf({ cinemaId, movieId, sessionId }: Record<string, unknown>): Showing {
  const movie = movieOf(movieId) ?? refuse('影片不存在')
  // `parseInt` stops at the hyphen, so "1-4" gives day 1. A missing or malformed ID becomes day 0
  // and is then refused, because no session has that ID.
  const day = parseInt(String(sessionId)) || 0
  const showing = showingsOn(cinemaOf(cinemaId), movie, day).find(
    other => other.sessionId === sessionId && other.ticketStatus === ticketStatuses.onSale,
  )
  return showing ?? refuse('该场次已停止售票')
}

/**
 * Uses the start time rather than the session ID, because that ID is relative to today: the
 * session "1-4" is called "0-4" tomorrow. With the ID in the key, ordered seats would move to
 * another session overnight.
 */
const keyOf = ({ cinema, movie, start }: Showing) => `${cinema.cinemaId}/${movie.movieId}/${start}`
/** Returns the names of the seats that have been ordered, whether paid or not. */
const orderedSeats = (showing: Showing): string[] =>
  orders.list
    .filter(({ status, more }) => status !== '-1' && more?.showing === keyOf(showing))
    .flatMap(({ more }) => more.productList.seatNames.split(','))
/** Returns the seats of a hall. The last row has double seats; the first two rows cost less. */
function seatsOf(showing: Showing): api.MovieSeat[] {
  const { rows, columns, fen } = showing
  const ordered = orderedSeats(showing)
  return Array.from({ length: rows * columns }, (_, index) => {
    // Seats are numbered row by row from 1. In a hall with 12 columns, index 52 is row 5, seat 5.
    const row = Math.floor(index / columns) + 1
    const seat = (index % columns) + 1
    const seatName = `${row}排${seat}座`
    const isDoubleSeat = row === rows
    // A fixed pattern marks seats as sold in neighbouring pairs, and stays the same between
    // requests. In row 3, seats 9 and 10 give 9 + 5 = 14, which is divisible by 7, so they are
    // taken. The front two rows and the double seats are left out.
    const isSoldElsewhere = row > 2 && !isDoubleSeat && (row * 3 + Math.ceil(seat / 2)) % 7 === 0
    const isTaken = ordered.includes(seatName) || isSoldElsewhere
    // Odd seats are the left half of a double seat and even ones the right half, so halls need an
    // even number of columns.
    const side = seat % 2 ? 'left' : 'right'
    // With 12 columns, seat 3 is drawn in column 4 and seat 11 in column 13. From row 3 on, a seat
    // costs 450 fen more: 4790 becomes 5240.
    return {
      seatName,
      rowNo: row,
      // Skip a column for each of the two aisles: after the first two seats and before the last
      // two.
      columnNo: seat + Number(seat > 2) + Number(seat > columns - 2),
      status: isTaken ? 0 : 1,
      pair: isDoubleSeat ? side : undefined,
      Price: { originPrice: fromFen(fen + (row > 2 ? 450 : 0)) },
    }
  })
}

function cinemaEntry(
  cinema: Cinema,
  { lng, lat }: Record<string, any>,
  day = daysOf(cinema)[0] ?? 0,
) {
  const { cinemaId, cinemaCode, name, address, price } = cinema
  // The times are the same for each film, so the first one is enough. If there are none,
  // `showInfo` says that the cinema is closed.
  const times = showingsOn(cinema, movies[0], day).map(({ time }) => time)
  // Without a position, the distance is undefined. Sorting by distance then counts it as 0 for
  // each cinema and keeps their order.
  const distance =
    lng && lat ? distanceBetween(`${lng},${lat}`, `${cinema.lng},${cinema.lat}`) : undefined
  return {
    cinemaId,
    cinemaCode,
    name,
    address,
    distance,
    sellPrice: formatMoney(price),
    originPrice: formatMoney(price),
    showInfo: times.join(' | ') || '装修停业中',
  }
}

answer<typeof api.getMovieCities>(
  'GET /cps/movie/city_list',
  () => cities.map(({ cityId, cityName }) => ({ cityId, cityName })),
  visitor,
)
// A missing name becomes an empty string, which every film name contains, so the full list is
// returned.
answer<typeof api.getHotMovieList>(
  'GET /cps/movie/hot_movie_list',
  ({ params }) => ({ data: movies.filter(({ name }) => name.includes(params.name ?? '')) }),
  visitor,
)
answer<typeof api.getMovieCinemaList>(
  'GET /cps/movie/cinema_list',
  ({ params }) =>
    cinemas
      .filter(({ cityId, name }) => cityId === params.cityId && name.includes(params.name ?? ''))
      .map(cinema => cinemaEntry(cinema, params)),
  visitor,
)
answer<typeof api.getMovieInfo>(
  'GET /cps/movie/movie_info',
  ({ params }) => {
    const {
      movieId,
      name,
      enm,
      emoji,
      posterUrl,
      version,
      category,
      director,
      star,
      duration,
      score,
    } = movieOf(params.movieId) ?? refuse('影片不存在')
    // The first two actors appear in the description, so each film needs at least two names in
    // `star`.
    const [mainActor, secondActor] = star.split(',')
    // Some values are derived from the ID to make films differ: film 2 opened 6 days ago, and film
    // 1 gets a `scm` of 86420 - 9137 = 77283. There are four avatars, enough for the director and
    // three actors.
    return {
      movieId,
      img: posterUrl,
      nm: name,
      enm,
      ver: version,
      cat: category,
      director,
      star,
      dur: duration,
      sc: score,
      pubDesc: `${dateInDays(-3 * movieId)}上映`,
      scm: 86420 - movieId * 9137,
      scoreLabel: score >= 9 ? '口碑佳作' : undefined,
      egg: movieId < 3,
      desc: `一封迟到了十年的信，打乱了${mainActor}平静的生活。为了兑现当年的约定，${mainActor}与${secondActor}踏上一段未知的旅程，在一次次相遇与告别中，渐渐看清了自己真正想要守护的东西。影片由${director}执导，历时三年摄制完成。`,
      workerList: [director, ...star.split(',')].map((characterName, index) => ({
        characterName,
        avatarUrl: picture('avatar', ['🧔', '👨', '👩', '🧑'][index]),
      })),
      videourl: movieId < 4 ? clipPath('hiking') : undefined,
      photos: ['🌄', '🌃', '🎬'].map(scene => picture('frame', emoji + scene)),
    }
  },
  visitor,
)
/**
 * The entry for "all" takes ID 0, so the names are numbered from 1, like `districtId` and
 * `brandId` of the cinemas.
 */
const filterOf = (all: string, names: string[]) => ({
  subItems: [all, ...names].map((name, id) => ({ id, name })),
})
answer<typeof api.getCinemaFilters>(
  'GET /cps/movie/brand_district_list',
  () => ({ district: filterOf('全城', districts), brands: filterOf('全部品牌', brands) }),
  visitor,
)
answer<typeof api.getScheduleCinemas>(
  'GET /cps/movie/movie_cinema_list',
  ({ params }) => {
    // The first cinema has showings on all four days, so its days serve as the date tabs for the
    // whole city.
    const days = daysOf(cinemas[0])
    // The app sends back the text of a tab, which is compared with freshly made texts. A missing
    // or outdated text selects the first day.
    const day = days.find(day => dayText(day) === params.showDate) ?? days[0]
    const isSelected = (cinema: Cinema) =>
      (['districtId', 'brandId'] as const).every(field => {
        // A missing filter and the "all" entry both give 0, which matches each cinema.
        const selectedId = Number(params[field] ?? 0)
        return !selectedId || selectedId === cinema[field]
      })
    // A cinema with `days: 2` is listed for today and tomorrow but not for later days.
    const openCinemas = cinemas
      .filter(cinema => cinema.cityId === params.cityId && day < cinema.days && isSelected(cinema))
      .map(cinema => cinemaEntry(cinema, params, day))
    const sortField = params.sort === 'price' ? 'originPrice' : 'distance'
    // `map` has made a new array, so sorting in place doesn't disturb `cinemas`.
    openCinemas.sort((a, b) => Number(a[sortField] ?? 0) - Number(b[sortField] ?? 0))
    return { showDates: days.map(dayText), cinemas: openCinemas }
  },
  visitor,
)
answer<typeof api.getCinemaSchedule>(
  'GET /cps/movie/movie_cinema_show_list',
  ({ params }) => {
    const cinema = cinemaOf(params.cinemaId)
    const showsOf = (movie: Movie) =>
      daysOf(cinema).map(day => ({
        showDate: dayText(day),
        sessions: showingsOn(cinema, movie, day).map(
          ({ sessionId, time, end, hall, fen, ticketStatus }) => ({
            sessionId,
            hall,
            ticketStatus,
            showTime: time,
            endTime: dateText(end).slice(11, 16),
            version: `国语 ${movie.version}`,
            originPrice: fromFen(fen),
          }),
        ),
      }))
    // Here `movieId` in the request is a code such as "M2", while the reply has the numeric ID. An
    // unknown code selects the first film. A cinema without showings gets no films at all.
    return {
      cinema,
      movieId: (movies.find(({ movieCode }) => movieCode === params.movieId) ?? movies[0]).movieId,
      movieShows: cinema.days
        ? movies.map(movie => ({ ...movie, showInfo: movie.star, shows: showsOf(movie) }))
        : [],
    }
  },
  visitor,
)
answer<typeof api.getMovieSession>(
  'GET /cps/movie/movie_cinema_session_list',
  ({ params }) => {
    const showing = showingOf(params)
    const { movie, cinema, sessionId, hall, start, end } = showing
    return {
      movieId: movie.movieId,
      cinemaId: cinema.cinemaId,
      sessionId,
      hall,
      showTime: dateText(start),
      endTime: dateText(end),
      movieName: movie.name,
      cinemaName: cinema.name,
      postImageUrl: movie.posterUrl,
      version: `国语 ${movie.version}`,
      seatData: seatsOf(showing),
    }
  },
  visitor,
)

// ---- orders ----

addChannel(28, {
  states: [
    [1, '待付款', '请尽快完成支付'],
    [2, '已出票', '请凭取票码在影院自助取票机取票'],
    [3, '已放映', '感谢您的使用'],
  ],
  unpaid: 1,
  paid: 2,
})

/**
 * Builds the parts of an order that depend on its seats, for new and seeded orders alike. Seat
 * names are joined with commas and split again by `orderedSeats`, so a name must not contain one.
 * Amounts are added in fen: two seats at 5240 make 10480.
 */
function ticketsOf(
  { movie, cinema, hall, start }: Pick<Showing, 'movie' | 'cinema' | 'hall' | 'start'>,
  seats: [name: string, fen: number][],
) {
  const productList: api.MovieTickets = {
    postImageUrl: picture('cover', movie.emoji),
    movieName: movie.name,
    sessionBeginTime: dateText(start).slice(0, 16),
    cinemaName: cinema.name,
    cinemaAddress: cinema.address,
    cinemaLat: cinema.lat,
    cinemaLng: cinema.lng,
    hallName: hall,
    seatNames: seats.map(([name]) => name).join(),
  }
  const items = seats.map(([productName, fen]) => ({ productName, price: fromFen(fen) }))
  return { money: fromFen(seats.reduce((sum, [, fen]) => sum + fen, 0)), productList, items }
}
seedPartnerOrders(28, () => {
  // Tomorrow's 19:30 session is one that `showingOf` accepts: it is neither sold out nor on the
  // last day. Changing the slots or the number of days can make this call refuse.
  const coming = showingOf({ cinemaId: 301, movieId: 1, sessionId: '1-4' })
  // Only the film and the start differ from the coming session. Order 6102 gets no `showing`, so
  // it occupies no seats, whereas 6101 blocks its two.
  const pastShowing = { ...coming, movie: movies[2], start: coming.start - 9 * 86400 }
  return [
    {
      id: 6101,
      status: 2,
      showing: keyOf(coming),
      ...ticketsOf(coming, [
        ['5排5座', 5240],
        ['5排6座', 5240],
      ]),
    },
    { id: 6102, status: 3, days: 9, ...ticketsOf(pastShowing, [['4排7座', 5240]]) },
  ]
})

answer<typeof api.createMovieOrder>('POST /cps/movie/order_create', ({ member, params }) => {
  const showing = showingOf(params)
  // Duplicates are dropped, so that a seat named twice is neither charged twice nor counted twice
  // towards the limit of four.
  const names = [...new Set(String(params.seatNames).split(','))]
  demand(isMobile(params.userMobile), '请输入正确的手机号')
  demand(names.length <= 4, '最多选择4个座位')
  // The seats are computed again at this point, so one ordered since the app loaded its map is
  // refused.
  const freeSeats = seatsOf(showing).filter(({ status }) => status === 1)
  const seatOf = (name: string) =>
    freeSeats.find(({ seatName }) => seatName === name) ?? refuse(`${name}已被选走，请重新选座`)
  // Prices come from the computed seats, not from the request. If one seat is no longer free,
  // `seatOf` refuses before an order is added.
  const { money, ...tickets } = ticketsOf(
    showing,
    names.map(name => [name, toFen(seatOf(name).Price.originPrice)]),
  )
  // The stored key makes the seats count as taken immediately, before payment. They become free
  // again when the order's status is '-1'.
  const order = addPartnerOrder(member, money, {
    channelId: 28,
    showing: keyOf(showing),
    cityName: params.cityName,
    ...tickets,
  })
  return { orderNo: order.order_no }
})

/**
 * An unpaid order has no codes. For order ID 6101, the first ticket gets "28" + "6101" + "0" + "1"
 * = "28610101".
 */
const codesOf = ({ pay, order_id, more }: Order): api.TicketCode[] =>
  (pay ? (more.items as unknown[]) : [])
    .map((_, index) => `28${order_id}0${index + 1}`)
    .map(code => ({ code, qr_code: `upload/code/${code}` }))
answer<typeof api.getMovieOrder>('GET /cps/movie/order_info', ({ member, params }) => {
  const order = ownPartnerOrder(member, params.order_id, 28)
  return { order: partnerOrderReply(order), third: { ticketCodeArr: codesOf(order) } }
})
