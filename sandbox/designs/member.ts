/*
 * Registers the member centre page in the shared `designs` table as a side effect of being
 * imported. `block` gives a component its layout defaults and `entry` builds the icon links of the
 * grid. The content is stored as a JSON string, because the `/diy/diy` endpoint replaces text in
 * it before sending it.
 */
import type { DiyItem } from '../../src/api/diy'
import { picture } from '../pictures'
import { designs } from './index'

/**
 * Settings are spread last, so a `margin` given there replaces the whole default object. The id
 * depends on `componentName` alone, so using a component twice would give duplicate ids.
 */
const block = (componentName: string, settings: Omit<DiyItem, 'id' | 'componentName'> = {}) => ({
  id: `member-${componentName}`,
  componentName,
  margin: { top: 0, bottom: 10, both: 12 },
  topRounded: 9,
  bottomRounded: 9,
  componentStartBgColor: '#fff',
  ...settings,
})
/**
 * The URL doubles as the id, so it must be unique within a list.
 */
const entry = (title: string, emoji: string, url: string) => ({
  id: url,
  title,
  imageUrl: picture('icon', emoji),
  imgWidth: 96,
  imgHeight: 96,
  link: { name: 'DIY_LINK', title, url },
})

designs.DIY_MEMBER_INDEX = {
  id: 120,
  title: '会员中心',
  value: JSON.stringify({
    global: {
      title: '会员中心',
      pageStartBgColor: '#ffe3da',
      pageEndBgColor: '#f6f6f6',
      pageGradientAngle: 'to bottom',
      topStatusBar: { isShow: true, bgColor: 'transparent', textColor: '#333' },
    },
    value: [
      block('MemberInfo', {
        margin: { top: 6, bottom: 10, both: 12 },
        componentStartBgColor: '#ff7a45',
        componentEndBgColor: '#d92b0d',
        componentGradientAngle: 'to right',
        textColor: '#fff',
      }),
      block('MemberLevel', { style: 'style-5', componentStartBgColor: '' }),
      block('GraphicNav', {
        rowCount: 3,
        imageSize: 44,
        aroundRadius: 14,
        list: [
          entry('我的佣金', '💰', '/app/pages/member/commission'),
          entry('会员等级', '👑', '/app/pages/member/level'),
          entry('我的余额', '👛', '/app/pages/member/balance'),
          entry('我的积分', '🪙', '/app/pages/member/point'),
          entry('我的优惠券', '🎟️', '/addon/shop/pages/member/my_coupon'),
          entry('收货地址', '📍', '/app/pages/member/address'),
        ],
      }),
    ],
  }),
}
