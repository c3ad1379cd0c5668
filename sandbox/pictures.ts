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

const segmenter = new Intl.Segmenter()
const codePoints = (emoji: string) =>
  [...emoji].map(character => character.codePointAt(0)!.toString(16)).join('-')

/**
 * Returns the path of a picture on the image host, which is drawn when it is requested.
 * `picture('goods', '🎧')` shows an object; a third argument of 2 or 3 shows it from another side.
 * `picture('banner', '🎁🌷', '春日焕新', '满三件包邮')` adds a headline and a line of text. The
 * headline `' '` leaves room for the page's own texts.
 */
export function picture(kind: Kind, emoji: string, ...texts: (string | number)[]): string {
  const objects = [...segmenter.segment(emoji)].map(({ segment }) => codePoints(segment)).join('+')
  return `upload/${[kind, objects, ...texts.map(encodeURIComponent)].join('/')}.webp`
}

/**
 * Pictures whose names are fixed by the app, by the end of their path. The value is an emoji, the
 * text of a label (and its background colour), the two colours of a background, or a path from
 * `picture`. An area adds its own pictures:
 * `Object.assign(namedPictures, { 'cake/head': '🎂' })`.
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

const emojiFolder = join(
  dirname(createRequire(import.meta.url).resolve('@lobehub/fluent-emoji-3d/package.json')),
  'assets',
)
const emojiFile = (codes: string) => join(emojiFolder, `${codes}.webp`)

interface PictureObject {
  href: string
  /** Ratio of width to height. */
  aspectRatio: number
  /** Hue of the average colour, in degrees. */
  hue: number
}
/**
 * Loads the picture of an emoji. If there is no picture file for the emoji, loads a picture frame.
 */
async function loadObject(codes: string): Promise<PictureObject> {
  const file = existsSync(emojiFile(codes)) ? emojiFile(codes) : emojiFile(codePoints('🖼️'))
  const { data, info } = await sharp(file)
    .trim()
    .png({ compressionLevel: 1 })
    .toBuffer({ resolveWithObject: true })
  const [red, green, blue] = await sharp(file).resize(1, 1).raw().toBuffer()
  const hue = (Math.atan2(Math.sqrt(3) * (green - blue), 2 * red - green - blue) * 180) / Math.PI
  return {
    href: `data:image/png;base64,${data.toString('base64')}`,
    aspectRatio: info.width / info.height,
    hue: Math.round(hue),
  }
}

/** Returns a rectangle with a gradient, from top to bottom or diagonal. */
function gradientRect(
  [from, to]: readonly string[],
  width: number,
  height: number,
  { isDiagonal = false, radius = 0 } = {},
) {
  const direction = isDiagonal ? 'x2="1" y2="1"' : 'x2="0" y2="1"'
  return `<linearGradient id="background" ${direction}><stop stop-color="${from}"/><stop offset="1" stop-color="${to}"/></linearGradient>
    <rect width="${width}" height="${height}" rx="${radius}" fill="url(#background)"/>`
}
const escapeXml = (text: string) =>
  text.replace(/[<&]/g, character => `&#${character.charCodeAt(0)};`)
const textAt = (x: number, y: number, size: number, text: string, attributes = '') =>
  `<text x="${x}" y="${y}" font-size="${size}" ${attributes}>${escapeXml(text)}</text>`

/** Returns width and height of an object whose longer side has the given length. */
const sizeOf = ({ aspectRatio }: PictureObject, length: number) =>
  aspectRatio > 1 ? [length, length / aspectRatio] : [length * aspectRatio, length]
/** Draws an object around a point, with its shadow below. `rotation` is in degrees. */
function objectAt(object: PictureObject, x: number, y: number, length: number, rotation = 0) {
  const [width, height] = sizeOf(object, length)
  const shadowY = y + height / 2 + length * 0.02
  return `<ellipse cx="${x}" cy="${shadowY}" rx="${width * 0.46}" ry="${length * 0.07}" fill="url(#shadow)" opacity="0.28"/>
    <image href="${object.href}" x="${x - width / 2}" y="${y - height / 2}" width="${width}" height="${height}" transform="rotate(${rotation} ${x} ${y})"/>`
}

const colourfulGradients = [
  ['#ff4f3d', '#ff9d5c'],
  ['#7857ff', '#b98aff'],
  ['#0a9e94', '#5cd6b0'],
  ['#ff4d85', '#ff9bb0'],
  ['#2474ff', '#5cc4ff'],
  ['#ff7a12', '#ffbe4d'],
  ['#c535a8', '#ff86c3'],
  ['#4350d0', '#8b96ff'],
]

/** Draws a headline and a line of text; in landscape format also a button in the given colour. */
function advertTexts(
  title: string,
  subtitle: string,
  width: number,
  height: number,
  buttonColour: string,
) {
  const isLandscape = width > height
  const titleSize = Math.min(isLandscape ? 54 : width * 0.12, (width * 0.88) / title.length)
  if (isLandscape)
    return `${textAt(44, 122, titleSize, title, 'font-weight="700"')}${textAt(46, 170, 27, subtitle)}
      <rect x="44" y="204" width="132" height="46" rx="23"/>${textAt(74, 236, 24, '去看看', `font-weight="700" style="fill:${buttonColour}"`)}`
  const titleText = textAt(width / 2, height * 0.15, titleSize, title, 'font-weight="700"')
  const subtitleText = textAt(width / 2, height * 0.22, width * 0.06, subtitle)
  return `<g text-anchor="middle">${titleText}${subtitleText}</g>`
}
/** Returns the centre of an advert's objects: beside the texts, or below them in portrait format. */
function advertCentre(hasTitle: boolean, width: number, height: number) {
  if (!hasTitle) return [width / 2, height / 2]
  return width > height ? [width - height * 0.55, height * 0.5] : [width / 2, height * 0.64]
}
/** Draws objects on a colourful background, optionally with a headline and a line of text. */
function drawAdvert(
  [first, second]: PictureObject[],
  [title = '', subtitle = '']: string[],
  seed: number,
  width: number,
  height: number,
) {
  const colours = colourfulGradients[seed % colourfulGradients.length]
  const size = width > height ? height * 0.72 : width * 0.62
  const [x, y] = advertCentre(!!title, width, height)
  return `${gradientRect(colours, width, height, { isDiagonal: true })}
    <circle cx="${x}" cy="${y}" r="${size * 0.68}" opacity=".22"/><circle cx="${width}" r="${size * 0.5}" opacity=".12"/><circle cx="${width * 0.1}" cy="${height}" r="${size * 0.45}" opacity=".1"/>
    ${second ? objectAt(second, x - size * 0.62, y + size * 0.22, size * 0.56, -10) : ''}
    ${objectAt(first, x, y, size, 6)}
    ${title.trim() ? advertTexts(title, subtitle, width, height, colours[0]) : ''}`
}

/**
 * Draws a header picture without text or button, as the page adds its own. The objects leave room
 * for the page's title.
 */
function drawHeader([first, second = first]: PictureObject[], seed: number) {
  const colours = colourfulGradients[seed % colourfulGradients.length]
  return `${gradientRect(colours, 750, 320, { isDiagonal: true })}
    <circle cx="375" cy="330" r="210" opacity=".18"/><circle cx="750" r="130" opacity=".12"/><circle cx="40" cy="320" r="110" opacity=".1"/>
    ${objectAt(second, 295, 215, 100, -10)}${objectAt(first, 420, 200, 130, 6)}`
}

/**
 * The sides from which `picture` can show goods. `lightness` is the lightness of the background.
 */
const goodsViews: Record<string, { lightness: number; rotation: number; size: number }> = {
  1: { lightness: 98, rotation: 0, size: 400 },
  2: { lightness: 96, rotation: -14, size: 430 },
  3: { lightness: 94, rotation: 10, size: 490 },
}
function drawGoods(object: PictureObject, view: string) {
  const { lightness, rotation, size } = goodsViews[view] ?? goodsViews[1]
  const colours = [lightness + 1, lightness - 3].map(value => `hsl(${object.hue},50%,${value}%)`)
  return `${gradientRect(colours, 600, 600)}${objectAt(object, 300, 300, size, rotation)}`
}
function drawIcon(object: PictureObject) {
  const colours = [96, 89].map(lightness => `hsl(${object.hue},90%,${lightness}%)`)
  return `${gradientRect(colours, 88, 88, { radius: 28 })}${objectAt(object, 44, 43, 56)}`
}
const drawAvatar = (object: PictureObject, seed: number) =>
  `<rect width="120" height="120" fill="hsl(${(seed * 47) % 360},80%,84%)"/>${objectAt(object, 60, 64, 88)}`

const svg = (
  width: number,
  height: number,
  pixels: number,
  content: string,
) => `<svg xmlns="http://www.w3.org/2000/svg" width="${width * pixels}" height="${height * pixels}" viewBox="0 0 ${width} ${height}">
  <radialGradient id="shadow"><stop/><stop offset="1" stop-opacity="0"/></radialGradient>
  <g fill="white" font-family="Noto Sans CJK SC, PingFang SC, Microsoft YaHei, sans-serif">${content}</g></svg>`

function drawContent(kind: Kind, objects: PictureObject[], texts: string[], seed: number) {
  const [width, height] = kinds[kind]
  if (kind === 'goods') return drawGoods(objects[0], texts[0])
  if (kind === 'icon') return drawIcon(objects[0])
  if (kind === 'avatar') return drawAvatar(objects[0], seed)
  if (kind === 'head') return drawHeader(objects, seed)
  return drawAdvert(objects, texts, seed, width, height)
}
/** Draws a picture whose path comes from `picture`. Its colours depend on the path. */
async function generatedSvg(path: string, kind: Kind, codes: string, texts: string[]) {
  const [width, height, pixels] = kinds[kind]
  const objects = await Promise.all(codes.split('+').map(loadObject))
  const seed = [...decodeURIComponent(path)].reduce(
    (sum, character) => sum + character.codePointAt(0)!,
    0,
  )
  return svg(width, height, pixels, drawContent(kind, objects, texts.map(decodeURIComponent), seed))
}

function labelSvg(label: string, colour = '#ff4a2b') {
  const width = 16 + 22 * label.length
  const background = `<rect width="${width}" height="28" rx="6" style="fill:${colour}"/>`
  return svg(width, 28, 3, `${background}${textAt(8, 22, 22, label)}`)
}
async function emojiSvg(emoji: string) {
  const object = await loadObject(codePoints(emoji))
  const [width, height] = sizeOf(object, 216)
  const image = `<image href="${object.href}" x="${120 - width / 2}" y="${120 - height / 2}" width="${width}" height="${height}"/>`
  return svg(240, 240, 1, image)
}
/** Returns the value in `namedPictures` for a path without its extension, or a default. */
function describeNamedPicture(path: string) {
  const name = Object.keys(namedPictures).find(end => path.endsWith(`/${end}`))
  if (name) return namedPictures[name]
  return path.endsWith('bg') ? '#ffe9e2 #ffffff' : '🖼️'
}

async function pictureSvg(path: string): Promise<string> {
  const [, kind, codes = '', ...texts] = path.replace(/^\/|\.\w+$/g, '').split('/')
  if (kind in kinds) return generatedSvg(path, kind as Kind, codes, texts)
  const description = describeNamedPicture(path.replace(/\.\w+$/, ''))
  if (description.startsWith('upload/')) return pictureSvg(`/${description}`)
  const isGradient = description.startsWith('#')
  if (isGradient) return svg(750, 300, 1, gradientRect(description.split(' '), 750, 300))
  const isLabel = /^\p{Script=Han}/u.test(description)
  if (isLabel) {
    const [label, colour] = description.split(' ')
    return labelSvg(label, colour)
  }
  return emojiSvg(description)
}
async function renderPicture(path: string) {
  const source = Buffer.from(await pictureSvg(path))
  return new Uint8Array(await sharp(source).webp({ quality: 84, effort: 1 }).toBuffer())
}

const renderedPictures = new Map<string, Promise<Uint8Array<ArrayBuffer>>>()
/** Returns the picture for a path on the image host, as WebP. Each picture is rendered once. */
export function drawPicture(path: string) {
  if (!renderedPictures.has(path)) renderedPictures.set(path, renderPicture(path))
  return renderedPictures.get(path)!
}
