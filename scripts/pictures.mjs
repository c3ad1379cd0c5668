// Draws the pictures that the app carries: node scripts/pictures.mjs
// Sizes are in rpx. A file has 1.5 pixels for each, which is sharp on a 3x screen.
import { accessSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { fileURLToPath } from 'node:url'
import { Resvg } from '@resvg/resvg-js'
import sharp from 'sharp'

const red = '#FF4A2B'
const dark = '#333333'
const grey = '#999999'

const pictures = {
  // Fades out downwards, so that it lies on any page colour.
  'background': svg(750, 500, `
    <linearGradient id="fade" x2="0" y2="1">
      <stop stop-color="#FFC2AD"/>
      <stop offset="1" stop-color="#FFE0D6" stop-opacity="0"/>
    </linearGradient>
    <rect width="750" height="500" fill="url(#fade)"/>
    ${circle(660, 40, 190, 'white', 0.2)}${circle(90, 150, 120, 'white', 0.15)}`),

  'icon/system-shopping': icon(48, 'outline/home', dark),
  'icon/system-shopping-selected': icon(48, 'filled/home', red),
  'icon/system-nearby': icon(48, 'outline/map-pin', dark),
  'icon/system-nearby-selected': icon(48, 'filled/map-pin', red),
  'icon/system-AI': svg(120, 120, circle(60, 60, 60, 'url(#warm)') + glyph('filled/sparkles', 26, 26, 68, 'white')),
  'icon/system-discover': icon(48, 'outline/compass', dark),
  'icon/system-discover-selected': icon(48, 'filled/compass', red),
  'icon/system-my': icon(48, 'outline/user', dark),
  'icon/system-my-selected': icon(48, 'filled/user', red),

  'auth/checked': icon(40, 'filled/circle-check', red),
  'auth/no-checked': icon(40, 'outline/circle', '#C4C4C4'),
  'little_demon_pusher/checked': icon(40, 'filled/circle-check', '#FF8A1F'),

  'authorization/logo': svg(160, 160, `<rect width="160" height="160" rx="36" fill="url(#warm)"/>${glyph('outline/shopping-bag-heart', 32, 30, 96, 'white')}`),
  // A planet with its ring, and stars around it.
  'authorization/bg': svg(600, 440, `
    ${circle(300, 220, 200, '#FFC2AD', 0.25)}${circle(300, 220, 150, '#FFC2AD', 0.35)}
    <g transform="rotate(-20 300 220)" fill="none" stroke="#FFD14D" stroke-width="12" stroke-linecap="round">
      <ellipse cx="300" cy="220" rx="168" ry="40"/>
      ${circle(300, 220, 96, 'url(#warm)').replace('/>', ' stroke="none"/>')}
      <path d="M132 220A168 40 0 0 0 468 220"/>
    </g>
    ${circle(264, 176, 20, 'white', 0.25)}
    ${glyph('filled/star', 96, 90, 40, '#FFD14D')}${glyph('filled/star', 478, 300, 32, '#FFD14D')}${glyph('filled/sparkles', 452, 60, 52, red)}`),

  'shop/member/affiche': icon(48, 'outline/speakerphone', grey),
  'shop/member/affiche-select': icon(48, 'outline/speakerphone', red),
  'shop/member/news': icon(48, 'outline/message-dots', grey),
  'shop/member/news-select': icon(48, 'outline/message-dots', red),
  'shop/member/member': icon(60, 'outline/wallet', dark, [2]),
  'shop/member/member1': icon(60, 'outline/package', dark, [2, 3, 4]),
  'shop/member/member3': icon(60, 'outline/truck-delivery', dark, [1, 2]),
  'shop/member/member2': icon(60, 'outline/message-dots', dark, [1, 2, 3]),
  'shop/member/member4': icon(60, 'outline/receipt-refund', dark, [2]),
  'shop/member/member11': icon(48, 'outline/user-share', dark, [3, 4]),
  'shop/member/member12': icon(48, 'outline/speakerphone', dark, [1]),
  'shop/member/member13': icon(48, 'outline/headset', dark, [2]),
  'shop/member/member14': icon(48, 'outline/settings', dark, [2]),

  'shop/nearby/all': svg(88, 88, `<rect width="88" height="88" rx="28" fill="#FFEDE7"/>${glyph('filled/category', 20, 20, 48, 'url(#warm)')}`),
  'default-category': svg(88, 88, `<rect width="88" height="88" rx="28" fill="#F3F3F3"/>${glyph('outline/building-store', 20, 20, 48, grey)}`),

  'shop/recommend/promo_img': svg(750, 460, `
    <rect width="750" height="460" fill="url(#warm)"/>
    ${circle(620, 230, 190, 'white', 0.12)}${circle(620, 230, 130, 'white', 0.16)}${circle(60, 420, 110, 'white', 0.08)}
    ${glyph('filled/gift', 530, 140, 180, '#FFE9A8')}${glyph('filled/star', 470, 130, 36, '#FFD14D')}${glyph('filled/star', 700, 300, 28, '#FFD14D')}
    ${words(48, 232, 60, '邀好友 享好礼', 'white')}${words(50, 284, 28, '好友越多，福利越多', '#FFE9E0')}`),
  'shop/recommend/star_icon': icon(40, 'filled/star', 'url(#warm)'),
  // Two rings that hold one card to the other.
  'shop/recommend/link': svg(702, 64, [76, 626].map(x => `${circle(x, 10, 10, '#F0D3CB')}${circle(x, 54, 10, '#F0D3CB')}
    <rect x="${x - 5}" y="8" width="10" height="48" rx="5" fill="url(#warm)"/>`).join('')),
  'shop/recommend/down': icon(32, 'outline/chevron-down', grey),

  'saas_supply_chain/right666': icon(32, 'outline/chevron-right', grey),
  'saas_supply_chain/couponMoney_icon': svg(48, 48,
    circle(24, 24, 22, '#FFD14D') + circle(24, 24, 17, '#FFE9A8') + glyph('outline/currency-yuan', 10, 10, 28, red)),

  'cart/iconfont-gouwuche': icon(48, 'outline/shopping-cart', dark),
  'shop/cart/recommended_products_icon': title('filled/thumb-up', '为你推荐'),
  'shop/cart/chaojipingpai': title('filled/crown', '超级品牌'),
  'shop/cart/chaoji': title('filled/flame', '超级爆款'),
  'shop/cart/lanqi': title('filled/rosette-discount-check', '岚栖优选'),
  'shop/cart/guanfang': title('filled/coin-yuan', '官方补贴'),
  'shop/cart/shangping': title('filled/trophy', '商品榜单'),
  'shop/cart/e-right': icon(32, 'outline/chevron-right', grey),
  'shop/cart/announcement-icon': icon(40, 'outline/speakerphone', red),
  'shop/cart/Announcement_popup': svg(600, 220, `
    <rect width="600" height="220" fill="url(#warm)"/>
    ${circle(70, 40, 120, 'white', 0.1)}${circle(540, 150, 150, 'white', 0.1)}${circle(300, 96, 74, 'white', 0.2)}
    ${glyph('outline/speakerphone', 250, 46, 100, 'white')}
    <path d="M0 220V184Q300 232 600 184V220Z" fill="white"/>`),
  'shop/cart/close': svg(64, 64, `<g fill="none" stroke="white" stroke-width="4" stroke-linecap="round">
    <circle cx="32" cy="32" r="29"/>
    <path d="M22 22L42 42M42 22L22 42"/>
  </g>`),

  // the community
  'sow_community/index/create': svg(120, 120, circle(60, 60, 56, 'url(#warm)') + glyph('outline/plus', 28, 28, 64, 'white')),
  'sow_community/index/play': svg(80, 80, circle(40, 40, 40, 'black', 0.45) + glyph('filled/player-play', 20, 18, 44, 'white')),
  // A line that grows towards the words, and a star.
  'sow_community/index/title_left': svg(96, 28, `<path d="M4 14L64 11V17Z" fill="url(#warm)"/>${glyph('filled/star', 68, 2, 24, 'url(#warm)')}`),
  'sow_community/index/title_right': svg(96, 28, `<path d="M92 14L32 11V17Z" fill="url(#warm)"/>${glyph('filled/star', 4, 2, 24, 'url(#warm)')}`),
  ...Object.fromEntries(['#FF8A5C', '#5CB8FF', '#4CC9A0'].map((colour, at) => [`sow_community/sell/${at + 1}`, svg(40, 40, circle(20, 20, 20, colour) + glyph('filled/user', 9, 8, 22, 'white'))])),
  'community/delete': svg(56, 56, circle(28, 28, 28, 'black', 0.45) + glyph('outline/trash', 12, 12, 32, 'white')),
  'shop/member/female': icon(28, 'outline/gender-female', '#FF5C8A'),
  'shop/member/male': icon(28, 'outline/gender-male', '#2E86FF'),
  // Hills in the evening light.
  'shop/member/pexels.jpeg': svg(750, 520, `
    <linearGradient id="sky" x2="0" y2="1"><stop stop-color="#4A4E8C"/><stop offset="0.6" stop-color="#D9748A"/><stop offset="1" stop-color="#FFC08A"/></linearGradient>
    <rect width="750" height="520" fill="url(#sky)"/>${circle(560, 250, 56, '#FFE9C0', 0.9)}${circle(560, 250, 90, '#FFE9C0', 0.15)}
    <path d="M0 330L150 230L290 320L430 210L600 330L750 260V520H0Z" fill="#6B4F86"/>
    <path d="M0 410L120 350L300 420L480 340L660 420L750 380V520H0Z" fill="#4A3B6E"/>
    <path d="M0 470Q200 410 400 460T750 440V520H0Z" fill="#33294F"/>`),
  'shop/index/publish': icon(48, 'outline/edit', dark, [3]),
  'shop/index/profile': icon(48, 'outline/user-circle', dark, [2]),
  'shop/index/order': icon(48, 'outline/clipboard-list', dark, [3, 4, 5, 6]),
  'shop/index/cart': icon(48, 'outline/shopping-cart', dark, [1, 2]),
  'shop/index/chart': icon(48, 'outline/message-chatbot', dark, [2, 3, 4]),
  'shop/index/img': icon(48, 'outline/photo-spark', dark, [5]),
  'shop/index/video': icon(48, 'outline/video', dark, [1]),
  'shop/index/scan': icon(48, 'outline/scan', dark, [5]),
  'shop/index/service': icon(48, 'outline/headset', dark, [2]),
  'shop/index/settings': icon(48, 'outline/settings', dark, [2]),
}

const font = '/usr/share/fonts/opentype/noto/NotoSansCJK-Bold.ttc'
accessSync(font) // without it the titles would silently come out empty

for (const [path, source] of Object.entries(pictures)) {
  const isPhoto = path.endsWith('.jpeg')
  const file = fileURLToPath(new URL(`../public/static/${path}${isPhoto ? '' : '.png'}`, import.meta.url))
  mkdirSync(dirname(file), { recursive: true })
  const picture = new Resvg(source, {
    fitTo: { mode: 'zoom', value: 1.5 },
    font: { loadSystemFonts: false, fontFiles: [font] },
  })
  const png = picture.render().asPng()
  writeFileSync(file, isPhoto ? await sharp(png).jpeg({ quality: 82 }).toBuffer() : png)
}

function svg(width, height, body) {
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">
    <linearGradient id="warm" x2="0" y2="1">
      <stop stop-color="#FF9A3D"/>
      <stop offset="1" stop-color="#FF3B30"/>
    </linearGradient>
    ${body}
  </svg>`
}

// `accents` are the strokes, counted from 1, that are drawn in red.
function glyph(name, x, y, size, colour, accents = []) {
  const source = readFileSync(new URL(`../node_modules/@tabler/icons/icons/${name}.svg`, import.meta.url), 'utf8')
  const paths = source.match(/<path[^>]*>/g)
    .map((path, i) => accents.includes(i) ? path.replace('<path', `<path stroke="${red}"`) : path)
  const paint = name.startsWith('filled') ? `fill="${colour}"` : `fill="none" stroke="${colour}" stroke-width="1.6"`
  return `<svg x="${x}" y="${y}" width="${size}" height="${size}" viewBox="1 1 22 22">
    <g ${paint} stroke-linecap="round" stroke-linejoin="round">${paths.join('')}</g>
  </svg>`
}

function icon(size, name, colour, accents) {
  return svg(size, size, glyph(name, 0, 0, size, colour, accents))
}

function circle(x, y, radius, fill, opacity = 1) {
  return `<circle cx="${x}" cy="${y}" r="${radius}" fill="${fill}" fill-opacity="${opacity}"/>`
}

function words(x, y, size, text, colour) {
  return `<text x="${x}" y="${y}" font-family="Noto Sans CJK SC" font-weight="700" font-size="${size}" fill="${colour}">${text}</text>`
}

function title(name, text) {
  return svg(42 + 30 * text.length, 40, glyph(name, 0, 3, 34, 'url(#warm)') + words(40, 31, 30, text, dark))
}
