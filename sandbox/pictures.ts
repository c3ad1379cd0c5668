import { existsSync } from 'node:fs'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import sharp from 'sharp'

/** Width, height, and pixels per unit of each kind of picture. */
const kinds = {
  goods: [600, 600, 1],
  icon: [88, 88, 2],
  avatar: [120, 120, 1.5],
  banner: [710, 300, 1.5],
  /** Background of a page's header. The page's title bar lies on top of it. */
  head: [750, 320, 1.5],
  frame: [640, 360, 1.5],
  tile: [330, 405, 1.5],
  cover: [600, 800, 1],
  poster: [600, 960, 1],
} as const
type Kind = keyof typeof kinds

const codePoints = (emoji: string) =>
  [...emoji].map(sign => sign.codePointAt(0)!.toString(16)).join('-')

/**
 * Returns the path of a picture on the image host, which is drawn when it is requested.
 * `picture('goods', '🎧')` shows an object; a third argument of 2 or 3 shows it from another side.
 * `picture('banner', '🎁🌷', '春日焕新', '满三件包邮')` adds a headline and a line of text. The
 * headline `' '` leaves room for the page's own texts.
 */
export function picture(kind: Kind, emoji: string, ...words: (string | number)[]): string {
  const objects = [...new Intl.Segmenter().segment(emoji)]
    .map(({ segment }) => codePoints(segment))
    .join('+')
  return `upload/${[kind, objects, ...words.map(encodeURIComponent)].join('/')}.webp`
}

/**
 * Pictures whose names are fixed by the app, by the end of their path. The value is an emoji, the
 * text of a label (and its background colour), the two colours of a background, or a path from
 * `picture`. An area adds its own: `Object.assign(namedPictures, { 'cake/head': '🎂' })`.
 */
export const namedPictures: Record<string, string> = {
  'detail/payment': '💳',
  'detail/deliver_goods': '📦',
  'detail/receive': '🚚',
  'detail/complete': '🎉',
  'detail/close': '📪',
  VIP: '会员价',
  newcomer: '新人价',
  impulse_buy: '加购价',
  discount: '折扣价',
  discount_price: '限时折扣',
  discount_price_bg: '#ff2e2e #ff7a45',
  shop_default: picture('goods', '🛍️'),
  default_headimg: picture('avatar', '👤'),
  store_default: picture('icon', '🏪'),
  local_life: '#ff5a36 #f6f6f6',
  'cart-empty': '🛒',
  icon_service: '🛡️',
  title_left: '✨',
  title_right: '✨',
  'system/login': '🔐',
  'site/close': '🚧',
  copy_right: '🛡️',
  version_update_bg: '#ffd2c2 #ffffff',
  invite_friends_share: '↗️',
  point_add: '💰',
  point_min: '🛍️',
  'no-data': '📭',
  balance_bg: '#ff4a2b #ff8a5c',
  point_bg: '#ff7a12 #ffb03d',
  contact_service: '👩‍💻',
  coupn_loot: '已抢光',
  coupon_head: picture('head', '🎟️🧧'),
  rank_first: '#ffb300 #ffd54f',
  rank_second: '#90a4ae #cfd8dc',
  rank_third: '#b8713a #e0a878',
  'shop/rank/rank': '#ff7a45 #ffb08a',
  'discount/nav-left': '#fff #fff',
  'discount/nav-center': '#fff #fff',
  'discount/nav-right': '#fff #fff',
  discount_banner: picture('head', '🏷️'),
  'newcomer/title': '新人专享',
  'newcomer/time_bg': '#ff4a2b #ff8a5c',
  'newcomer/subsidy': '新人补贴',
  'newcomer/btn_02': '⚡',
  'newcomer/btn_03': '马上抢 transparent',
  style_2_img: '#ff4a2b #ff8a5c',
  style_3_img: '#ffe9e2 #fff5f1',
  style_4_head: '#ffb8a0 #ffe9e2',
  'merchant/banks': picture('poster', '🏦', '支持的银行', '招商 工商 建设 农业 中国银行'),
  'merchant/banks_joinpay': picture('poster', '🏦', '支持的银行', '招商 建设 交通 浦发 中信'),
  'merchant/banks_kuaipay': picture('poster', '🏦', '支持的银行', '招商 平安 广发 邮储 杭州银行'),
}

// ---- drawing ----

const emojis = join(
  dirname(createRequire(import.meta.url).resolve('@lobehub/fluent-emoji-3d/package.json')),
  'assets',
)
const fileOf = (codes: string) => join(emojis, `${codes}.webp`)

interface Thing {
  href: string
  /** Ratio of width to height. */
  shape: number
  /** Hue of the average colour, in degrees. */
  hue: number
}
async function load(codes: string): Promise<Thing> {
  const file = existsSync(fileOf(codes)) ? fileOf(codes) : fileOf(codePoints('🖼️'))
  const { data, info } = await sharp(file)
    .trim()
    .png({ compressionLevel: 1 })
    .toBuffer({ resolveWithObject: true })
  const [red, green, blue] = await sharp(file).resize(1, 1).raw().toBuffer()
  const hue = (Math.atan2(Math.sqrt(3) * (green - blue), 2 * red - green - blue) * 180) / Math.PI
  return {
    href: `data:image/png;base64,${data.toString('base64')}`,
    shape: info.width / info.height,
    hue: Math.round(hue),
  }
}

const gradient = (from: string, to: string, way = 'x2="0" y2="1"') =>
  `<linearGradient id="ground" ${way}><stop stop-color="${from}"/><stop offset="1" stop-color="${to}"/></linearGradient>`
const text = (x: number, y: number, size: number, words: string, more = '') =>
  `<text x="${x}" y="${y}" font-size="${size}" ${more}>${words.replace(/[<&]/g, sign => `&#${sign.charCodeAt(0)};`)}</text>`

/** Draws an object of the given size around a point, with its shadow below. */
function place(
  { href, shape }: Thing,
  x: number,
  y: number,
  size: number,
  turn = 0,
  shadow = 0.28,
) {
  const [width, height] = shape > 1 ? [size, size / shape] : [size * shape, size]
  return `<ellipse cx="${x}" cy="${y + height / 2 + size * 0.02}" rx="${width * 0.46}" ry="${size * 0.07}" fill="url(#shadow)" opacity="${shadow}"/>
    <image href="${href}" x="${x - width / 2}" y="${y - height / 2}" width="${width}" height="${height}" transform="rotate(${turn} ${x} ${y})"/>`
}

const richGrounds = [
  ['#ff4f3d', '#ff9d5c'],
  ['#7857ff', '#b98aff'],
  ['#0a9e94', '#5cd6b0'],
  ['#ff4d85', '#ff9bb0'],
  ['#2474ff', '#5cc4ff'],
  ['#ff7a12', '#ffbe4d'],
  ['#c535a8', '#ff86c3'],
  ['#4350d0', '#8b96ff'],
]
/**
 * Draws objects on a colourful background, optionally with a headline and a line of text: beside
 * the objects, or above them if the picture is upright.
 */
function advert(
  [first, second]: Thing[],
  [title = '', line = '']: string[],
  seed: number,
  width: number,
  height: number,
) {
  const [from, to] = richGrounds[seed % richGrounds.length]
  const isWide = width > height
  const size = isWide ? height * 0.72 : width * 0.62
  const [x, y] = !title
    ? [width / 2, height / 2]
    : isWide
      ? [width - height * 0.55, height * 0.5]
      : [width / 2, height * 0.64]
  const fit = Math.min(isWide ? 54 : width * 0.12, (width * 0.88) / title.length)
  return `${gradient(from, to, 'x2="1" y2="1"')}<rect width="${width}" height="${height}" fill="url(#ground)"/>
    <circle cx="${x}" cy="${y}" r="${size * 0.68}" opacity=".22"/><circle cx="${width}" r="${size * 0.5}" opacity=".12"/><circle cx="${width * 0.1}" cy="${height}" r="${size * 0.45}" opacity=".1"/>
    ${second ? place(second, x - size * 0.62, y + size * 0.22, size * 0.56, -10) : ''}${place(first, x, y, size, 6)}
    ${
      !title.trim()
        ? ''
        : isWide
          ? `${text(44, 122, fit, title, 'font-weight="700"')}${text(46, 170, 27, line)}<rect x="44" y="204" width="132" height="46" rx="23"/>${text(74, 236, 24, '去看看', `font-weight="700" style="fill:${from}"`)}`
          : `<g text-anchor="middle">${text(width / 2, height * 0.15, fit, title, 'font-weight="700"')}${text(width / 2, height * 0.22, width * 0.06, line)}</g>`
    }`
}

/**
 * Draws a header picture without text or button, as the page adds its own. The objects leave room
 * for the page's title.
 */
function head([first, second = first]: Thing[], seed: number) {
  const [from, to] = richGrounds[seed % richGrounds.length]
  return `${gradient(from, to, 'x2="1" y2="1"')}<rect width="750" height="320" fill="url(#ground)"/>
    <circle cx="375" cy="330" r="210" opacity=".18"/><circle cx="750" r="130" opacity=".12"/><circle cx="40" cy="320" r="110" opacity=".1"/>
    ${place(second, 295, 215, 100, -10)}${place(first, 420, 200, 130, 6)}`
}

const views: Record<string, [ground: number, turn: number, size: number]> = {
  1: [98, 0, 400],
  2: [96, -14, 430],
  3: [94, 10, 490],
}
function body(kind: Kind, things: Thing[], words: string[], seed: number) {
  const [width, height] = kinds[kind]
  const [thing] = things
  if (kind === 'goods') {
    const [light, turn, size] = views[words[0]] ?? views[1]
    return `${gradient(`hsl(${thing.hue},50%,${light + 1}%)`, `hsl(${thing.hue},50%,${light - 3}%)`)}<rect width="600" height="600" fill="url(#ground)"/>${place(thing, 300, 300, size, turn)}`
  }
  if (kind === 'icon')
    return `${gradient(`hsl(${thing.hue},90%,96%)`, `hsl(${thing.hue},90%,89%)`)}<rect width="88" height="88" rx="28" fill="url(#ground)"/>${place(thing, 44, 43, 56)}`
  if (kind === 'avatar')
    return `<rect width="120" height="120" fill="hsl(${(seed * 47) % 360},80%,84%)"/>${place(thing, 60, 64, 88)}`
  if (kind === 'head') return head(things, seed)
  return advert(things, words, seed, width, height)
}

const svg = (
  width: number,
  height: number,
  pixels: number,
  content: string,
) => `<svg xmlns="http://www.w3.org/2000/svg" width="${width * pixels}" height="${height * pixels}" viewBox="0 0 ${width} ${height}">
  <radialGradient id="shadow"><stop/><stop offset="1" stop-opacity="0"/></radialGradient>
  <g fill="white" font-family="Noto Sans CJK SC, PingFang SC, Microsoft YaHei, sans-serif">${content}</g></svg>`

async function compose(path: string): Promise<string> {
  const [, kind, codes = '', ...words] = path.replace(/^\/|\.\w+$/g, '').split('/')
  if (kind in kinds) {
    const [width, height, pixels] = kinds[kind as Kind]
    const seed = [...decodeURIComponent(path)].reduce((sum, sign) => sum + sign.codePointAt(0)!, 0)
    return svg(
      width,
      height,
      pixels,
      body(
        kind as Kind,
        await Promise.all(codes.split('+').map(load)),
        words.map(decodeURIComponent),
        seed,
      ),
    )
  }
  const name = path.replace(/\.\w+$/, '')
  const shown =
    namedPictures[Object.keys(namedPictures).find(end => name.endsWith(`/${end}`)) ?? ''] ??
    (name.endsWith('bg') ? '#ffe9e2 #ffffff' : '🖼️')
  if (shown.startsWith('upload/')) return compose(`/${shown}`)
  if (shown.startsWith('#')) {
    const [from, to] = shown.split(' ')
    return svg(
      750,
      300,
      1,
      `${gradient(from, to)}<rect width="750" height="300" fill="url(#ground)"/>`,
    )
  }
  if (/^\p{Script=Han}/u.test(shown)) {
    const [label, ground = '#ff4a2b'] = shown.split(' ')
    const width = 16 + 22 * label.length
    return svg(
      width,
      28,
      3,
      `<rect width="${width}" height="28" rx="6" style="fill:${ground}"/>${text(8, 22, 22, label)}`,
    )
  }
  return svg(240, 240, 1, place(await load(codePoints(shown)), 120, 120, 216, 0, 0))
}

const drawn = new Map<string, Promise<Uint8Array<ArrayBuffer>>>()
const draw = async (path: string) =>
  new Uint8Array(
    await sharp(Buffer.from(await compose(path)))
      .webp({ quality: 84, effort: 1 })
      .toBuffer(),
  )
/** Returns the picture for a path on the image host, as WebP. Each picture is drawn once. */
export function drawPicture(path: string) {
  if (!drawn.has(path)) drawn.set(path, draw(path))
  return drawn.get(path)!
}
