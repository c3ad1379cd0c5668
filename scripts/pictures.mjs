// Generates the pictures that are part of the app, or only those with WORD in their path: node
// scripts/pictures.mjs [WORD]
// Sizes are in rpx. Files have 1.5 pixels per rpx, which is sharp on a 3x screen.
import { accessSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { fileURLToPath } from 'node:url'
import { Resvg } from '@resvg/resvg-js'
import sharp from 'sharp'

/**
 * Also the colour of accented strokes in `glyph`. The colours and `perfume` must stay above
 * `pictures`: the table is built while the module loads, and a `const` can't be read before its
 * own line has run.
 */
const red = '#FF4A2B'
const dark = '#333333'
const grey = '#999999'
/**
 * A fragment without its own `svg` element, in the coordinates of a 320 × 320 picture.
 * `ai_image/6` and `ai_image/7` both insert it, so the bottle stands at the same place in the two
 * pictures. The shapes are painted in order: the cap ends at y = 128 and the bottle starts at 124,
 * so the bottle covers the cap's lower edge and no gap shows.
 */
const perfume = `<rect x="140" y="84" width="40" height="44" rx="6" fill="#4A3B36"/><rect x="104" y="124" width="112" height="132" rx="20" fill="#F6C26B"/>
  <rect x="116" y="172" width="88" height="72" rx="12" fill="#E59A3C"/><rect x="122" y="136" width="12" height="100" rx="6" fill="white" opacity=".6"/>`

/**
 * Maps a path below `public/static` to the complete SVG source of its picture. A key has no
 * extension, unless the file is to be a JPEG. The whole table is built before the loop below
 * starts, even if only one picture is wanted, so a wrong icon name stops the script before it
 * writes a file. The spread groups make several entries from one row: `df` gives `live/df`,
 * `live/df_A` and `live/df_white`. A repeated key would silently replace the earlier entry.
 */
const pictures = {
  // Fades out towards the bottom, so that it fits any page colour.
  background: svg(
    750,
    500,
    `
    <linearGradient id="fade" x2="0" y2="1">
      <stop stop-color="#FFC2AD"/>
      <stop offset="1" stop-color="#FFE0D6" stop-opacity="0"/>
    </linearGradient>
    <rect width="750" height="500" fill="url(#fade)"/>
    ${circle(660, 40, 190, 'white', 0.2)}${circle(90, 150, 120, 'white', 0.15)}`,
  ),

  'icon/system-shopping': icon(48, 'outline/home', dark),
  'icon/system-shopping-selected': icon(48, 'filled/home', red),
  'icon/system-nearby': icon(48, 'outline/map-pin', dark),
  'icon/system-nearby-selected': icon(48, 'filled/map-pin', red),
  'icon/system-AI': svg(
    120,
    120,
    circle(60, 60, 60, 'url(#warm)') + glyph('filled/sparkles', 26, 26, 68, 'white'),
  ),
  'icon/system-discover': icon(48, 'outline/compass', dark),
  'icon/system-discover-selected': icon(48, 'filled/compass', red),
  'icon/system-my': icon(48, 'outline/user', dark),
  'icon/system-my-selected': icon(48, 'filled/user', red),

  ...Object.fromEntries(
    [
      ['df', 'filled/bolt', '#F5A623'],
      ['sf', 'filled/droplet', '#2F8CF0'],
      ['rqf', 'filled/flame', '#F2573B'],
    ].flatMap(([name, sign, colour]) => [
      [
        `live/${name}`,
        svg(88, 88, circle(44, 44, 44, colour, 0.14) + glyph(sign, 20, 20, 48, colour)),
      ],
      [
        `live/${name}_A`,
        svg(64, 64, circle(32, 32, 32, colour) + glyph(sign, 14, 14, 36, 'white')),
      ],
      [`live/${name}_white`, icon(40, sign, 'white')],
    ]),
  ),
  'live/bj': svg(
    750,
    440,
    `<linearGradient id="fade" x2="0" y2="1"><stop stop-color="#FFD3C2"/><stop offset="1" stop-color="#F6F6F6"/></linearGradient>
    <rect width="750" height="440" fill="url(#fade)"/>${circle(375, 226, 104, 'white', 0.6)}${glyph('filled/home', 310, 156, 130, 'url(#warm)')}
    ${glyph('filled/bolt', 196, 190, 56, '#F5A623')}${glyph('filled/droplet', 498, 170, 48, '#2F8CF0')}${glyph('filled/flame', 490, 254, 44, '#F2573B')}`,
  ),
  'performance/bj': entrance(
    '#EBD9FF',
    '#FFF0F7',
    'outline/masks-theater',
    '#861BFF',
    '演出票务',
    '演唱会 话剧 音乐会',
  ),
  'performance/ticket': badge(160, 'outline/ticket', '#861BFF'),
  'performance/leftimg': badge(96, 'outline/file-invoice', '#861BFF'),
  'performance/kf': badge(96, 'outline/headset', '#861BFF'),
  'performance/poster': badge(160, 'outline/masks-theater', grey),
  'scenic_area/ticket': badge(96, 'outline/ticket', red),
  'scenic_area/spot': badge(96, 'outline/mountain', '#0A9E94'),
  'cake/banner': entrance(
    '#FFD9E0',
    '#FFF3F0',
    'outline/cake',
    '#E8577E',
    '同城蛋糕',
    '当日现做 准时送达',
  ),
  'housewifery/entrance/banner': entrance(
    '#C8F3EA',
    '#F1FCF9',
    'outline/home-heart',
    '#12937C',
    '家政到家',
    '保洁 做饭 家电清洗',
  ),
  'housewifery/entrance/order': badge(160, 'outline/spray', '#12937C'),
  'housewifery/entrance/orders': badge(96, 'outline/file-invoice', '#12937C'),
  'housewifery/entrance/service': badge(96, 'outline/headset', '#12937C'),
  'teethClean/icon': svg(
    160,
    160,
    '<rect width="160" height="160" fill="#E4F2FE"/>' +
      glyph('outline/dental', 32, 32, 96, '#2F8CF0'),
  ),
  'teethClean/dd': icon(40, 'outline/file-invoice', dark),
  'teethClean/location': icon(28, 'outline/map-pin', grey),
  'teethClean/time': icon(28, 'outline/clock', grey),
  'teethClean/location2': icon(36, 'filled/map-pin', '#2F8CF0'),
  'teethClean/hospital': icon(36, 'outline/building-hospital', '#2F8CF0'),
  'teethClean/serve': icon(36, 'outline/dental', '#2F8CF0'),
  'teethClean/makeanappointment': icon(36, 'outline/user-check', '#2F8CF0'),
  'dryCleaningShop/lanhu_ganxidian/banner': entrance(
    '#CFE9FF',
    '#F1F8FF',
    'outline/hanger',
    '#1378DB',
    '衣物干洗',
    '上门取送 洗好寄回',
  ),
  'dryCleaningShop/lanhu_ganxidian/xiadan': badge(160, 'outline/wash-machine', '#1378DB'),
  'dryCleaningShop/lanhu_ganxidian/dd': badge(96, 'outline/file-invoice', '#1378DB'),
  'dryCleaningShop/lanhu_ganxidian/kf': badge(96, 'outline/headset', '#1378DB'),
  'dryCleaningShop/gwc': badge(72, 'outline/basket', '#1378DB'),
  'freshFlower/banner': entrance(
    '#FFD6E8',
    '#FFF3F8',
    'outline/flower',
    '#E0337F',
    '鲜花速递',
    '花艺师手作 同城送达',
  ),
  'freshFlower/xiadan': badge(160, 'outline/flower', '#E0337F'),
  'freshFlower/dd': badge(96, 'outline/file-invoice', '#E0337F'),
  'freshFlower/kf': badge(96, 'outline/headset', '#E0337F'),
  'freshFlower/gwc': badge(72, 'outline/basket', '#E0337F'),
  'cheer/entrance/banner': entrance(
    '#CFE8FF',
    '#F2F9FF',
    'outline/gas-station',
    '#1673D6',
    '特惠加油',
    '附近油站 每升立减',
  ),
  'cheer/entrance/order': badge(160, 'outline/gas-station', '#1673D6'),
  'cheer/entrance/orders': badge(96, 'outline/file-invoice', '#1673D6'),
  'cheer/entrance/service': badge(96, 'outline/headset', '#1673D6'),
  'cake/xd': badge(160, 'outline/cake', '#E8577E'),
  'cake/dd': badge(96, 'outline/file-invoice', '#E8577E'),
  'cake/kf': badge(96, 'outline/headset', '#E8577E'),
  'cake/label': icon(32, 'outline/moped', red),
  'cake/-': badge(56, 'outline/minus', dark),
  'cake/+': badge(56, 'outline/plus', dark),
  'express_delivery/banner': entrance(
    '#CFE4FF',
    '#F6F6F6',
    'outline/truck-delivery',
    '#1D63D8',
    '寄快递',
    '上门取件 多家可选',
  ),
  'express_delivery/xd': badge(160, 'outline/package', '#1D63D8'),
  'express_delivery/dd': badge(88, 'outline/file-invoice', '#1D63D8'),
  'express_delivery/dz': badge(88, 'outline/map-pin', '#1D63D8'),
  'express_delivery/kf': badge(88, 'outline/headset', '#1D63D8'),
  'express_delivery/zh': icon(40, 'outline/arrows-sort', grey),
  'express_delivery/parcel_1': badge(88, 'outline/package', '#C98A3C'),
  'express_delivery/parcel_2': badge(88, 'outline/feather', '#C98A3C'),
  'express_delivery/parcel_3': badge(88, 'outline/weight', '#C98A3C'),
  'factory/details/tuijian': svg(
    80,
    40,
    `<path d="M0 0H80V24Q80 40 64 40H0Z" fill="url(#warm)"/>${words(16, 29, 24, '推荐', 'white')}`,
  ),
  'live/location': icon(32, 'outline/map-pin', dark),
  'live/botton': icon(32, 'outline/chevron-down', 'white'),
  'live/dd': icon(56, 'outline/file-invoice', dark, [3, 4, 5]),
  'live/kf': icon(56, 'outline/headset', dark, [2]),
  'live/xdzf': svg(
    654,
    16,
    `<path d="M0 8H654" stroke="#DDDDDD" stroke-width="2" stroke-dasharray="10 8"/>`,
  ),
  'phone_credit/icon.jpg': svg(
    160,
    160,
    `<rect width="160" height="160" fill="url(#warm)"/>${glyph('outline/device-mobile', 28, 28, 104, 'white')}${glyph('outline/currency-yuan', 60, 58, 40, 'white')}`,
  ),

  'auth/checked': icon(40, 'filled/circle-check', red),
  'auth/no-checked': icon(40, 'outline/circle', '#C4C4C4'),
  'little_demon_pusher/question_mark': icon(40, 'filled/help-circle', red),
  'little_demon_pusher/new_question_mark': icon(40, 'outline/help-circle', dark),
  'little_demon_pusher/key': icon(40, 'filled/key', red),
  'little_demon_pusher/settings': icon(32, 'outline/settings', red),
  'little_demon_pusher/hint': icon(40, 'outline/info-circle', grey),
  'little_demon_pusher/title_banner': svg(
    240,
    14,
    `<rect width="240" height="14" rx="7" fill="#FFD9CC"/>`,
  ),
  'little_demon_pusher/button1': svg(702, 88, `<rect width="702" height="88" fill="url(#warm)"/>`),
  'little_demon_pusher/box1': badge(88, 'outline/trending-up', red),
  'little_demon_pusher/box2': badge(88, 'outline/speakerphone', red),
  'little_demon_pusher/box3': badge(88, 'outline/users', red),
  'little_demon_pusher/new_box_3': icon(40, 'filled/ticket', red),
  'little_demon_pusher/new_box_4': icon(40, 'filled/coin', '#F5A623'),
  'little_demon_pusher/authorization/authorization_1': icon(44, 'outline/circle-dot', dark),
  'little_demon_pusher/authorization/authorization_2': icon(44, 'outline/dots', dark),
  'little_demon_pusher/authorization/button': svg(
    600,
    96,
    `<rect width="600" height="96" rx="48" fill="url(#warm)"/>${words(236, 60, 32, '授权登录', 'white')}`,
  ),
  'little_demon_pusher/activity_code/code_icon': icon(40, 'outline/qrcode', red),
  'little_demon_pusher/activity_code/hint_icon': icon(40, 'filled/bulb', red),
  'little_demon_pusher/activity_code/box1': badge(88, 'outline/download', red),
  'little_demon_pusher/activity_code/box2': badge(88, 'outline/photo-plus', red),
  'little_demon_pusher/activity_code/box3': badge(88, 'outline/share', red),
  'little_demon_pusher/activity_code/box4': badge(88, 'outline/chart-bar', red),
  'little_demon_pusher/checked': icon(40, 'filled/circle-check', '#FF8A1F'),

  'socialSecurity/kf_icon': badge(200, 'outline/headset', red),
  'merchant/photo': svg(160, 120, glyph('outline/photo', 44, 28, 72, grey)),
  'merchant/id_front': idCard(
    `${glyph('filled/user', 116, 28, 68, '#9DB4D6')}<path d="M24 38H84M24 62H100M24 104H170" stroke="#9DB4D6" stroke-width="8" stroke-linecap="round"/>`,
  ),
  'merchant/id_back': idCard(
    `${glyph('filled/rosette', 18, 16, 48, '#E8A79B')}<path d="M84 40H176M56 84H150M56 104H150" stroke="#9DB4D6" stroke-width="8" stroke-linecap="round"/>`,
  ),
  'merchant/id_held': idCard(
    `${glyph('filled/user', 30, 18, 100, '#9DB4D6')}<rect x="108" y="68" width="66" height="44" rx="6" fill="white"/>${glyph('outline/id', 120, 69, 42, '#9DB4D6')}`,
  ),
  'merchant/example_store': svg(
    600,
    600,
    `<rect width="600" height="600" fill="#FFF3EC"/>${glyph('outline/building-store', 150, 100, 300, 'url(#warm)')}${words(108, 500, 32, '正对门店，招牌完整、清晰', dark)}`,
  ),
  'merchant/example_licence': svg(
    600,
    800,
    `<rect width="600" height="800" fill="#FFFBEF"/><rect x="32" y="32" width="536" height="736" fill="none" stroke="#D9B36A" stroke-width="6"/>
    ${words(172, 180, 64, '营业执照', '#B8862F')}<path d="M110 270H490M110 330H420M110 390H490M110 450H360" stroke="#E6DCC3" stroke-width="16"/>
    ${circle(440, 560, 60, red, 0.25)}${words(108, 710, 32, '四角完整，文字与公章清晰', dark)}`,
  ),
  'merchant/guide_join': guide('building-store', '入驻流程', [
    '填写门店与证照资料',
    '等待平台审核',
    '在线签约',
    '绑定结算卡，开始营业',
  ]),
  'merchant/guide_collect': guide('qrcode', '收款指南', [
    '打开商家管理',
    '点击收款二维码',
    '请顾客扫码付款',
    '在财务订单中核对流水',
  ]),
  'merchant/guide_draw': guide('wallet', '提款指南', [
    '打开财务订单',
    '点击申请提款',
    '勾选流水订单并确认',
    '在提款记录中查看进度',
  ]),

  'authorization/logo': svg(
    160,
    160,
    `<rect width="160" height="160" rx="36" fill="url(#warm)"/>${glyph('outline/shopping-bag-heart', 32, 30, 96, 'white')}`,
  ),
  // A planet with its ring, and stars around it.
  'authorization/bg': svg(
    600,
    440,
    `
    ${circle(300, 220, 200, '#FFC2AD', 0.25)}${circle(300, 220, 150, '#FFC2AD', 0.35)}
    <g transform="rotate(-20 300 220)" fill="none" stroke="#FFD14D" stroke-width="12" stroke-linecap="round">
      <ellipse cx="300" cy="220" rx="168" ry="40"/>
      ${circle(300, 220, 96, 'url(#warm)').replace('/>', ' stroke="none"/>')}
      <path d="M132 220A168 40 0 0 0 468 220"/>
    </g>
    ${circle(264, 176, 20, 'white', 0.25)}
    ${glyph('filled/star', 96, 90, 40, '#FFD14D')}${glyph('filled/star', 478, 300, 32, '#FFD14D')}${glyph('filled/sparkles', 452, 60, 52, red)}`,
  ),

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

  'shop/nearby/all': svg(
    88,
    88,
    `<rect width="88" height="88" rx="28" fill="#FFEDE7"/>${glyph('filled/category', 20, 20, 48, 'url(#warm)')}`,
  ),
  'default-category': svg(
    88,
    88,
    `<rect width="88" height="88" rx="28" fill="#F3F3F3"/>${glyph('outline/building-store', 20, 20, 48, grey)}`,
  ),

  'shop/recommend/promo_img': svg(
    750,
    460,
    `
    <rect width="750" height="460" fill="url(#warm)"/>
    ${circle(620, 230, 190, 'white', 0.12)}${circle(620, 230, 130, 'white', 0.16)}${circle(60, 420, 110, 'white', 0.08)}
    ${glyph('filled/gift', 530, 140, 180, '#FFE9A8')}${glyph('filled/star', 470, 130, 36, '#FFD14D')}${glyph('filled/star', 700, 300, 28, '#FFD14D')}
    ${words(48, 232, 60, '邀好友 享好礼', 'white')}${words(50, 284, 28, '好友越多，福利越多', '#FFE9E0')}`,
  ),
  'shop/recommend/star_icon': icon(40, 'filled/star', 'url(#warm)'),
  // Two rings that connect two cards.
  'shop/recommend/link': svg(
    702,
    64,
    [76, 626]
      .map(
        x => `${circle(x, 10, 10, '#F0D3CB')}${circle(x, 54, 10, '#F0D3CB')}
    <rect x="${x - 5}" y="8" width="10" height="48" rx="5" fill="url(#warm)"/>`,
      )
      .join(''),
  ),
  'shop/recommend/down': icon(32, 'outline/chevron-down', grey),

  'saas_supply_chain/mrlogo': svg(
    160,
    160,
    circle(80, 80, 80, '#FFE0D6') + glyph('outline/building-store', 36, 36, 88, red),
  ),
  'micropraise/sh': svg(
    240,
    240,
    circle(120, 120, 120, '#FFC2AD', 0.35) + glyph('outline/file-alert', 50, 50, 140, red),
  ),
  'saas_supply_chain/right666': icon(32, 'outline/chevron-right', grey),
  'saas_supply_chain/couponMoney_icon': svg(
    48,
    48,
    circle(24, 24, 22, '#FFD14D') +
      circle(24, 24, 17, '#FFE9A8') +
      glyph('outline/currency-yuan', 10, 10, 28, red),
  ),
  'saas_supply_chain/right': icon(32, 'outline/chevron-right', grey),
  ...Object.fromEntries(
    [
      ['audit', 'outline/file-time', '#F5A623'],
      ['reject', 'outline/file-x', red],
      ['sign', 'outline/writing-sign', '#2F8CF0'],
      ['payment_failed', 'outline/alert-triangle', grey],
    ].map(([name, sign, colour]) => [
      `saas_supply_chain/${name}`,
      svg(
        240,
        240,
        circle(120, 120, 120, colour, 0.08) +
          circle(120, 120, 92, colour, 0.12) +
          glyph(sign, 64, 64, 112, colour),
      ),
    ]),
  ),
  ...Object.fromEntries(
    [
      ['saas_supply_chain/tx', 'outline/cash-banknote', '#F5A623'],
      ['saas_supply_chain/js', 'outline/credit-card', '#2F8CF0'],
      ['saas_supply_chain/info', 'outline/building-store', red],
      ['saas_supply_chain/certification', 'outline/certificate', '#F5A623'],
      ['saas_supply_chain/gathering', 'outline/qrcode', '#17A865'],
      ['saas_supply_chain/debit_card', 'outline/credit-card', '#2F8CF0'],
      ['little_demon_pusher/logo', 'outline/speakerphone', '#FF8A1F'],
      ['little_demon_pusher/code', 'outline/scan', '#8A5CF0'],
    ].map(([path, sign, colour]) => [
      path,
      svg(80, 80, circle(40, 40, 40, colour, 0.14) + glyph(sign, 18, 18, 44, colour)),
    ]),
  ),

  'cart/iconfont-gouwuche': icon(48, 'outline/shopping-cart', dark),
  'shop/cart/recommended_products_icon': title('filled/thumb-up', '为你推荐'),
  'shop/cart/chaojipingpai': title('filled/crown', '超级品牌'),
  'shop/cart/chaoji': title('filled/flame', '超级爆款'),
  'shop/cart/lanqi': title('filled/rosette-discount-check', '岚栖优选'),
  'shop/cart/guanfang': title('filled/coin-yuan', '官方补贴'),
  'shop/cart/shangping': title('filled/trophy', '商品榜单'),
  'shop/cart/e-right': icon(32, 'outline/chevron-right', grey),
  'shop/cart/announcement-icon': icon(40, 'outline/speakerphone', red),
  'shop/cart/Announcement_popup': svg(
    600,
    220,
    `
    <rect width="600" height="220" fill="url(#warm)"/>
    ${circle(70, 40, 120, 'white', 0.1)}${circle(540, 150, 150, 'white', 0.1)}${circle(300, 96, 74, 'white', 0.2)}
    ${glyph('outline/speakerphone', 250, 46, 100, 'white')}
    <path d="M0 220V184Q300 232 600 184V220Z" fill="white"/>`,
  ),
  'shop/cart/close': svg(
    64,
    64,
    `<g fill="none" stroke="white" stroke-width="4" stroke-linecap="round">
    <circle cx="32" cy="32" r="29"/>
    <path d="M22 22L42 42M42 22L22 42"/>
  </g>`,
  ),

  // Examples of AI pictures: one generated from text, and three pairs of before and after.
  'ai_image/1': svg(
    320,
    320,
    `
    ${sky('#3B4CC0', '#FF9A76')}${circle(220, 130, 40, '#FFE9A8')}
    <path d="M-20 230L70 110L130 180L190 90L340 240V330H-20Z" fill="#4B3F8F"/><path d="M70 110L92 136L74 148L56 130ZM190 90L216 126L194 142L170 120Z" fill="white" opacity=".8"/>
    <rect y="228" width="320" height="92" fill="#2E5C9A"/><path d="M180 250H268M196 270H252M208 290H240" stroke="#FFE9A8" stroke-width="6" stroke-linecap="round" opacity=".8"/>
    <path d="M30 240L54 180L78 240ZM66 246L84 200L102 246Z" fill="#1F3B5B"/>`,
  ),
  'ai_image/2': svg(
    320,
    320,
    `<rect width="320" height="320" fill="#F3F1EE"/>${glyph('filled/shirt', 60, 60, 200, '#E8577E')}`,
  ),
  'ai_image/3': svg(320, 320, sky('#FFE3C9', '#FFC7B0') + portrait('#E8577E')),
  'ai_image/4': svg(
    320,
    320,
    `
    <filter id="old"><feColorMatrix values=".3 .45 .15 0 .02 .27 .42 .13 0 .01 .2 .32 .1 0 0 0 0 0 1 0"/></filter>
    <g filter="url(#old)">${sky('#BFD9EA', '#E9F2D8')}${portrait('#4C8C6B')}</g>
    <path d="M40 0L96 130L80 200L130 320M320 70L236 110L190 96M250 320L270 240" fill="none" stroke="#EFE6D2" stroke-width="4" opacity=".9"/>
    <path d="M0 0H70L0 54ZM320 320V250L262 320Z" fill="#EFE6D2"/>`,
  ),
  'ai_image/5': svg(320, 320, sky('#BFD9EA', '#E9F2D8') + portrait('#4C8C6B')),
  'ai_image/6': svg(320, 320, `<rect width="320" height="320" fill="#E4E4E4"/>${perfume}`),
  'ai_image/7': svg(
    320,
    320,
    `
    ${sky('#F7B7A3', '#FCE8D5')}${circle(160, 150, 120, 'white', 0.45)}
    <ellipse cx="160" cy="262" rx="150" ry="34" fill="#D9826B"/><ellipse cx="160" cy="252" rx="150" ry="34" fill="#EFA08A"/>
    ${glyph('filled/leaf', 10, 130, 90, '#6E9B72')}${glyph('filled/flower', 232, 176, 70, '#E8577E')}${perfume}`,
  ),
  'ai_image/8': svg(
    320,
    320,
    `
    ${sky('#E8D9C5', '#CDB89C')}<rect x="20" y="30" width="80" height="110" fill="#B7D3E0"/><rect x="230" y="20" width="70" height="200" fill="#A98761"/><path d="M230 70H300M230 130H300" stroke="#7E6243" stroke-width="6"/>
    <g transform="rotate(-7 160 200)">${portrait('#8C95A3')}</g>`,
  ),
  'ai_image/9': svg(
    320,
    320,
    `<rect width="320" height="320" fill="#3E8EDE"/>${portrait('#27303F')}<path d="M126 216L160 262L194 216L160 236Z" fill="white"/><path d="M152 240H168L174 300L160 320L146 300Z" fill="#C8372D"/>`,
  ),
  // the community
  'sow_community/index/create': svg(
    120,
    120,
    circle(60, 60, 56, 'url(#warm)') + glyph('outline/plus', 28, 28, 64, 'white'),
  ),
  'sow_community/index/play': svg(
    80,
    80,
    circle(40, 40, 40, 'black', 0.45) + glyph('filled/player-play', 20, 18, 44, 'white'),
  ),
  // A line that widens towards the title, and a star.
  'sow_community/index/title_left': svg(
    96,
    28,
    `<path d="M4 14L64 11V17Z" fill="url(#warm)"/>${glyph('filled/star', 68, 2, 24, 'url(#warm)')}`,
  ),
  'sow_community/index/title_right': svg(
    96,
    28,
    `<path d="M92 14L32 11V17Z" fill="url(#warm)"/>${glyph('filled/star', 4, 2, 24, 'url(#warm)')}`,
  ),
  ...Object.fromEntries(
    ['#FF8A5C', '#5CB8FF', '#4CC9A0'].map((colour, at) => [
      `sow_community/sell/${at + 1}`,
      svg(40, 40, circle(20, 20, 20, colour) + glyph('filled/user', 9, 8, 22, 'white')),
    ]),
  ),
  'community/delete': svg(
    56,
    56,
    circle(28, 28, 28, 'black', 0.45) + glyph('outline/trash', 12, 12, 32, 'white'),
  ),
  'shop/member/female': icon(28, 'outline/gender-female', '#FF5C8A'),
  'shop/member/male': icon(28, 'outline/gender-male', '#2E86FF'),
  // Hills in the evening light.
  'shop/member/pexels.jpeg': svg(
    750,
    520,
    `
    <linearGradient id="sky" x2="0" y2="1"><stop stop-color="#4A4E8C"/><stop offset="0.6" stop-color="#D9748A"/><stop offset="1" stop-color="#FFC08A"/></linearGradient>
    <rect width="750" height="520" fill="url(#sky)"/>${circle(560, 250, 56, '#FFE9C0', 0.9)}${circle(560, 250, 90, '#FFE9C0', 0.15)}
    <path d="M0 330L150 230L290 320L430 210L600 330L750 260V520H0Z" fill="#6B4F86"/>
    <path d="M0 410L120 350L300 420L480 340L660 420L750 380V520H0Z" fill="#4A3B6E"/>
    <path d="M0 470Q200 410 400 460T750 440V520H0Z" fill="#33294F"/>`,
  ),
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

/**
 * The only font that the renderer gets, so texts look the same on each machine that has it. The
 * file is a collection of several families, and `words` picks one of them by its name. Another
 * font file here therefore needs another family name there.
 */
const font = '/usr/share/fonts/opentype/noto/NotoSansCJK-Bold.ttc'
accessSync(font) // without this font, the titles would silently be empty

// Pictures are made one after the other. An error ends the script and leaves the files written so
// far in place.
for (const [path, source] of Object.entries(pictures)) {
  // The word may be anywhere in the key and is case-sensitive: `AI` selects `icon/system-AI` but
  // not `ai_image/1`. It is compared with the key and not with the file name, so `.png` selects
  // nothing.
  if (!path.includes(process.argv[2] ?? '')) continue
  // A key that ends in `.jpg` or `.jpeg` is already the full file name; the others get `.png`
  // added below. JPEG has no transparency, so such a drawing must cover its whole area. The two in
  // the table do, as both start with a rectangle of the picture's full size.
  const isPhoto = /\.jpe?g$/.test(path)
  // Resolved from this script's place, so the script can be started in any folder. `fileURLToPath`
  // is needed because a URL writes a space in the project's path as `%20`, and the file would land
  // in a wrong folder. As keys become part of a URL, they can't contain `?` or `#`.
  const file = fileURLToPath(
    new URL(`../public/static/${path}${isPhoto ? '' : '.png'}`, import.meta.url),
  )
  // Creates the missing folders of nested keys such as `little_demon_pusher/activity_code/box1`,
  // and does nothing if they exist.
  mkdirSync(dirname(file), { recursive: true })
  // The zoom applies to the width and height that `svg` has set: an icon of 48 becomes 72 × 72
  // pixels, and a banner of 750 × 620 becomes 1125 × 930. All coordinates in the drawings stay in
  // rpx. System fonts are off, so a character that is missing in the font is not taken from
  // another one.
  const picture = new Resvg(source, {
    fitTo: { mode: 'zoom', value: 1.5 },
    font: { loadSystemFonts: false, fontFiles: [font] },
  })
  // Areas that no shape covers stay transparent in the PNG, such as the corners around a badge.
  const png = picture.render().asPng()
  writeFileSync(file, isPhoto ? await sharp(png).jpeg({ quality: 82 }).toBuffer() : png)
}

/**
 * Wraps a drawing in a complete document. Each document contains the gradient `warm`, so a body
 * can use `url(#warm)` as a colour without defining it. The gradient runs from top to bottom of
 * the shape that uses it, not of the picture, so a small disc shows the full range from orange to
 * red. A body may define further gradients, but not with the id `warm`. The functions from here on
 * are declarations, which is why the table above can already call them.
 */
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
  // `name` includes the style's folder, as in `outline/home` or `filled/home`. The file is read
  // again for each use, and a name that the icon package lacks throws here.
  const source = readFileSync(
    new URL(`../node_modules/@tabler/icons/icons/${name}.svg`, import.meta.url),
    'utf8',
  )
  // Only the `path` elements are kept. The icon's own `svg` element is dropped with its size and
  // colours, so the group below has to supply these. A stroke set on a single path takes
  // precedence over the one it inherits from the group, and that makes the accents red whatever
  // `colour` is. An icon without any path would throw, because `match` returns null.
  const paths = source
    .match(/<path[^>]*>/g)
    .map((path, i) => (accents.includes(i) ? path.replace('<path', `<path stroke="${red}"`) : path))
  // The two styles need opposite paint. An outline icon consists of open lines, which a fill would
  // turn into blots, and a filled icon consists of closed areas. `colour` may also be a reference
  // such as `url(#warm)`. The stroke width is in units of the icon's grid and grows with the icon:
  // at size 22 it is 1.6 rpx, at size 44 it is 3.2.
  const paint = name.startsWith('filled')
    ? `fill="${colour}"`
    : `fill="none" stroke="${colour}" stroke-width="1.6"`
  // Icons are drawn on a grid of 24 units. This view box cuts one unit of the empty margin from
  // each side, so the symbol fills more of `size`: at 88, one unit is 88 / 22 = 4 rpx. The inner
  // `svg` has its own coordinates and also clips what lies outside them, so a stroke that reached
  // into the cut margin would lose its edge.
  return `<svg x="${x}" y="${y}" width="${size}" height="${size}" viewBox="1 1 22 22">
    <g ${paint} stroke-linecap="round" stroke-linejoin="round">${paths.join('')}</g>
  </svg>`
}

/**
 * `face` is drawn over the card in the card's coordinates, 200 × 128. It is not clipped to the
 * rounded corners, so its shapes must keep clear of them.
 */
function idCard(face) {
  return svg(200, 128, `<rect width="200" height="128" rx="12" fill="#EAF1FB"/>${face}`)
}

/**
 * Here `name` comes without a folder, as the outline style is added below. The picture has a fixed
 * height with room for four steps.
 */
function guide(name, heading, steps) {
  // `at` is the index that `map` passes, so the numbers shown start at `at + 1`. Cards are 140
  // high with a gap of 24: they start at 332, 496, 660 and 824, and the fourth ends at 964 of
  // 1000. A fifth would start at 988 and be cut off, so more steps need a taller picture. The x of
  // 65 places a single digit in the circle around 76; a number with two digits would sit too far
  // to the right.
  const step = (
    text,
    at,
  ) => `<g transform="translate(32 ${332 + at * 164})"><rect width="686" height="140" rx="20" fill="white"/>
    ${circle(76, 70, 36, 'url(#warm)')}${words(65, 84, 38, at + 1, 'white')}${words(140, 82, 34, text, dark)}</g>`
  // The order matters, as later shapes cover earlier ones: first the grey page, then the coloured
  // header, then its content. The header ends at 300, which leaves 32 above the first card, the
  // same as at the sides.
  return svg(
    750,
    1000,
    `<rect width="750" height="1000" fill="#F6F6F6"/><rect width="750" height="300" fill="url(#warm)"/>${circle(590, 150, 110, 'white', 0.16)}
    ${glyph(`outline/${name}`, 520, 80, 140, 'white')}${words(56, 172, 68, heading, 'white')}${steps.map(step).join('')}`,
  )
}

/**
 * Fills a picture of 320 × 320 and covers whatever was drawn before it, so it must come first in
 * the body. It defines the id `sky`, so use it only once in a picture.
 */
function sky(from, to) {
  return `<linearGradient id="sky" x2="0" y2="1"><stop stop-color="${from}"/><stop offset="1" stop-color="${to}"/></linearGradient><rect width="320" height="320" fill="url(#sky)"/>`
}

/**
 * A person in the coordinates of a 320 × 320 picture. It paints no background and defines no ids,
 * so it can be put inside a group that is filtered or rotated, as in `ai_image/4` and
 * `ai_image/8`.
 */
function portrait(clothes) {
  // Painted from back to front: the hair behind the head, the clothes, the neck, the face, the
  // fringe, and then the eyes and mouth. The clothes reach down to y = 370, below the edge at 320.
  // When `ai_image/8` rotates the person by 7 degrees, their lower edge is still at about 354 on
  // its higher side, so no gap opens at the bottom.
  return `<path d="M98 120Q98 50 160 50T222 120L230 210H90Z" fill="#3A2A26"/>
    <path d="M36 370Q36 222 130 214H190Q284 222 284 370Z" fill="${clothes}"/><path d="M136 170H184V214Q160 246 136 214Z" fill="#EDB08E"/>
    <ellipse cx="160" cy="136" rx="50" ry="58" fill="#FFD0B0"/><path d="M108 130Q108 64 164 64Q212 64 212 130Q190 122 178 100Q150 128 108 130Z" fill="#3A2A26"/>
    ${circle(140, 142, 5, dark)}${circle(180, 142, 5, dark)}<path d="M146 168Q160 180 174 168" fill="none" stroke="#C8503C" stroke-width="5" stroke-linecap="round"/>`
}

/**
 * A square picture that contains only the symbol, on a transparent ground. Most callers leave out
 * `accents`. It then arrives in `glyph` as undefined, where the default of an empty list takes its
 * place.
 */
function icon(size, name, colour, accents) {
  return svg(size, size, glyph(name, 0, 0, size, colour, accents))
}

/**
 * `opacity` applies to the fill only, not to a stroke that the circle inherits from a group. The
 * result must stay a single element that ends in `/>`: `authorization/bg` replaces these
 * characters to add an attribute, as its disc lies in a group with a yellow stroke.
 */
function circle(x, y, radius, fill, opacity = 1) {
  return `<circle cx="${x}" cy="${y}" r="${radius}" fill="${fill}" fill-opacity="${opacity}"/>`
}

/**
 * `x` is the left edge and `y` the baseline, not the top. Texts are not centred automatically, so
 * callers compute `x`. A Chinese character is as wide as the font size: four of them at 32 take
 * 128, and in the button of 600 they start at (600 − 128) / 2 = 236. The text is inserted as it
 * is, so `&` and `<` would have to be escaped by the caller. The family and the weight must match
 * a face in the font file loaded above.
 */
function words(x, y, size, text, colour) {
  return `<text x="${x}" y="${y}" font-family="Noto Sans CJK SC" font-weight="700" font-size="${size}" fill="${colour}">${text}</text>`
}

/**
 * The width follows from the text: the symbol and its gap take 40, each character takes 30, and 2
 * are left at the end. `为你推荐` has four characters and gives 42 + 120 = 162 × 40, which becomes 243
 * × 60 pixels. This holds for full-width characters only; Latin letters are narrower and would
 * leave an empty space on the right.
 */
function title(name, text) {
  return svg(
    42 + 30 * text.length,
    40,
    glyph(name, 0, 3, 34, 'url(#warm)') + words(40, 31, 30, text, dark),
  )
}

/**
 * A symbol on a pale disc of the same colour. The shares add up to the whole, 0.22 + 0.56 + 0.22 =
 * 1, so the symbol is centred at any size. With 160, the disc has a radius of 80 and the symbol
 * starts at 35.2 and is 89.6 wide. If one share changes, the other must change with it.
 */
function badge(size, name, colour) {
  return svg(
    size,
    size,
    circle(size / 2, size / 2, size / 2, colour, 0.12) +
      glyph(name, size * 0.22, size * 0.22, size * 0.56, colour),
  )
}

/**
 * The banner at the top of a service's page: title and subtitle on the left, symbol on the right.
 * `name` includes the folder of the style, unlike in `guide`.
 */
function entrance(from, to, name, colour, head, line) {
  // The symbol and its disc share the centre (580, 200), as 504 + 152 / 2 = 580 and 124 + 152 / 2
  // = 200. The disc begins at x = 460, so a title at size 64 that starts at 56 has room for six
  // characters before it touches the disc. The symbol and texts all lie above y = 320, and the
  // rest is plain gradient that ends in `to`. The id `fade` is also used by other pictures, which
  // is no conflict, because each picture is a document of its own.
  return svg(
    750,
    620,
    `<linearGradient id="fade" x2="0" y2="1"><stop stop-color="${from}"/><stop offset="1" stop-color="${to}"/></linearGradient>
    <rect width="750" height="620" fill="url(#fade)"/>${circle(580, 200, 120, 'white', 0.55)}${glyph(name, 504, 124, 152, colour)}
    ${words(56, 204, 64, head, colour)}${words(58, 260, 28, line, dark)}`,
  )
}
