/*
 * Registers the points mall page in the shared `designs` table when imported. `block` supplies the
 * layout defaults, while `link` and `entry` build the navigation targets inside the blocks. Both
 * `share` and `value` are JSON strings within the design, so a reader has to parse each of them
 * separately.
 */
import type { DiyEntry, DiyItem } from '../../src/api/diy'
import { picture } from '../pictures'
import { designs } from './index'

/**
 * The text is part of the id, so several Text blocks stay distinct as long as their texts differ,
 * for example `points-Text-热门兑换`. There is no default background here; a block that needs one,
 * such as GraphicNav, sets it itself.
 */
const block = (componentName: string, settings: Omit<DiyItem, 'id' | 'componentName'> = {}) => ({
  id: `points-${componentName}-${settings.text ?? ''}`,
  componentName,
  margin: { top: 0, bottom: 10, both: 12 },
  topRounded: 9,
  bottomRounded: 9,
  ...settings,
})
const link = (title: string, url: string) => ({ name: 'DIY_LINK', title, url })
/**
 * The title serves as the id, so titles must be unique within a list.
 */
const entry = (title: string, emoji: string, url: string): DiyEntry => ({
  id: title,
  title,
  imageUrl: picture('icon', emoji),
  imgWidth: 96,
  imgHeight: 96,
  link: link(title, url),
})
/**
 * Shared by the banner, the first grid entry and the "更多" link, so that they open the same page.
 */
const list = link('全部商品', '/addon/shop/pages/point/list')

designs.DIY_SHOP_POINT_INDEX = {
  id: 130,
  title: '积分商城',
  mode: 'diy',
  share: JSON.stringify({ wechat: { title: '积分商城', desc: '攒下的积分，换成喜欢的好物' } }),
  value: JSON.stringify({
    global: {
      title: '积分商城',
      pageStartBgColor: '#ffe3c2',
      pageEndBgColor: '#f6f6f6',
      pageGradientAngle: 'to bottom',
      topStatusBar: { isShow: true, bgColor: 'transparent', textColor: '#333' },
    },
    value: [
      block('ShopExchangeInfo', {
        componentStartBgColor: '#ff7a12',
        componentEndBgColor: '#ffb03d',
        componentGradientAngle: 'to right',
        textColor: '#fff',
        margin: { top: 6, bottom: 10, both: 12 },
      }),
      block('ImageAds', {
        list: [
          {
            imageUrl: picture('banner', '🪙🎁', '会员兑换日', '每周三，部分好物八折兑'),
            imgWidth: 710,
            imgHeight: 300,
            link: list,
          },
        ],
      }),
      block('GraphicNav', {
        componentStartBgColor: '#fff',
        rowCount: 4,
        imageSize: 44,
        aroundRadius: 14,
        list: [
          entry('全部商品', '🛍️', list.url),
          entry('兑换记录', '🧾', '/addon/shop/pages/point/order_list'),
          entry('积分明细', '🪙', '/app/pages/member/point'),
          entry('签到领积分', '📅', '/app/pages/member/sign_in'),
        ],
      }),
      block('Text', {
        text: '热门兑换',
        font: { size: 16, weight: 'bold' },
        more: { text: '更多', link: list },
        margin: { top: 0, bottom: 0, both: 4 },
      }),
      block('ShopExchangeGoods', { num: 6 }),
    ],
  }),
}
