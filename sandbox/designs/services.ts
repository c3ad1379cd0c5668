/*
 * Registers the design of the services page when imported. The groups are kept as plain text, and
 * each one is turned into two components: a heading and a grid of icons. `entry` parses one line
 * of a group into one grid item. The result is stored as a JSON string, in which placeholders such
 * as `{tipPersent}` remain as written, since the endpoint in `diy.ts` only fills in `{host}`.
 */
import { picture } from '../pictures'
import { designs } from './index'

/**
 * The page "全部服务", opened from the home tab. Each group has a heading; its rows contain emoji,
 * name and page path. The name is the page's title, plus another word if two pages have the same
 * title.
 */
const groups = {
  探索: `
    🗺️ 附近 /addon/shop/pages/nearby/index
    ✨ AI助手 /addon/shop/pages/ai/home/index
    📸 发现 /addon/sow_community/pages/index
    📰 资讯中心 /addon/cms/pages/list`,
  我的账户: `
    👛 我的余额 /app/pages/member/balance
    💰 我的佣金 /app/pages/member/commission
    🏧 申请提现 /app/pages/member/apply_cash_out
    👑 会员等级 /app/pages/member/level
    📅 我的签到 /app/pages/member/sign_in
    📍 收货地址 /app/pages/member/address
    💳 银行卡绑定 /addon/merchant/pages/yinhangka/yinhangka_index/yinhangka_index
    🎧 客服 /app/pages/member/contact`,
  购物: `
    🎟️ 我的优惠券 /addon/shop/pages/member/my_coupon
    ⭐ 商品收藏 /addon/shop/pages/goods/collect
    👣 我的足迹 /addon/shop/pages/goods/browse
    ⏰ 我的秒杀 /addon/seckill/pages/member/index
    🏷️ 限时折扣 /addon/shop/pages/discount/list
    🏭 工厂专区 /addon/factory/pages/factory/index
    🎡 幸运转盘 /addon/turntable/pages/game/index?game_id=1`,
  生活服务: `
    🍜 老陈手工面馆付款 /addon/merchant/pages/fukuan/fukuan?merchantMemberId=30101
    📱 手机充值 /addon/phone_credit/pages/phone_credit/index
    💡 生活缴费 /addon/live/pages/live/index
    ⛽ 特惠加油 /addon/cheer/pages/entrance/index
    🚚 寄快递 /addon/express_delivery/pages/express_delivery/index
    🎬 电影 /addon/movie/pages/movieHot/index
    🎭 演出票务 /addon/performance/pages/performance/index
    🏞️ 景点门票 /addon/scenic_area/pages/buyTicket/index
    🎂 同城蛋糕 /addon/cake/pages/cake/index
    🌷 鲜花速递 /addon/freshFlower/pages/freshFlower/index
    👔 衣物干洗 /addon/dryCleaningShop/pages/dryCleaningShop/index
    🧹 家政到家 /addon/housewifery/pages/entrance/index
    🦷 洁牙列表 /addon/teethClean/pages/teethClean/index
    🩺 在线问诊 /addon/doctor/pages/diagnose/index?orderNo=CONSULT
    🚰 全省生活缴费 /addon/cps/pages/living_payment/living_payment/index
    🔌 充电桩 /addon/cps/pages/cps/index?type=channel&id=1
    🚄 商旅出行 /addon/cps/pages/cps/index?type=sl
    🧋 联盟商城 /addon/cps/pages/cps/index?type=mall`,
  'AI 创作': `
    🎨 AI生图 /addon/ai_image/pages/index
    🎞️ AI视频 /addon/zv_sora/pages/index
    🤖 数字人 /addon/cjszr/pages/home/index
    🎓 商学院 /addon/shop/pages/academy/index`,
  经营: `
    🤝 商家管理 /addon/agency/pages/myAgency/index
    🏪 门店{locallife} /addon/saas_supply_chain/pages/shop/entryPage/index
    📝 商家入驻 /addon/merchant/pages/merchant/merchant_enter/merchant_enter
    ⏳ 审核结果 /addon/merchant/pages/merchant/merchant_examine/merchant_examine
    ✅ 核销台 /app/pages/verify/index
    🛍️ 带货专区 /addon/sow_community/pages/sell_goods
    📣 矩阵任务 /addon/little_demon_pusher/pages/matrix_list/index?planet_id=91001`,
  供应商: `
    📦 供应链{supply} /addon/saas_supply_chain/pages/entryPage/index
    📇 供应链信息 /addon/saas_supply_chain/pages/message/messagedata
    📜 资质认证 /addon/saas_supply_chain/pages/aptitude/aptitude
    🏦 企业钱包注册 /addon/saas_supply_chain/pages/pursesign/pursesign
    💳 对公绑卡 /addon/saas_supply_chain/pages/pursesign/bindingcard
    🪙 充值 /addon/saas_supply_chain/pages/topup/topup
    📒 余额明细 /addon/saas_supply_chain/pages/dcpdetail/dcpdetail
    📊 BAC明细 /addon/saas_supply_chain/pages/bacdetail/bacdetail
    🔔 抵扣预警 /addon/saas_supply_chain/pages/forewarning/forewarning?tipPersent={tipPersent}
    🔎 类目查询 /addon/saas_supply_chain/pages/category/category`,
  客服: `
    💁 联系客服 /addon/shop/pages/clink/chat
    🙋 售前客服 /addon/shop/pages/gofly/chat
    🛠️ 联系售后客服 /addon/shop/pages/meiqia/chat`,
}

/**
 * Splits a row at its spaces, so the emoji, name and URL must be separated by exactly one space
 * and contain none themselves. With two spaces in a row, an empty part would take the place of the
 * name or the URL. For example, `👛 我的余额 /app/pages/member/balance` becomes an item with that
 * title, an icon drawn from the emoji, and the path as both id and link target. The URL must
 * therefore be unique within its group.
 */
function entry(row: string) {
  const [emoji, title, url] = row.trim().split(' ')
  return {
    id: url,
    title,
    imageUrl: picture('icon', emoji),
    imgWidth: 96,
    imgHeight: 96,
    link: { name: 'DIY_LINK', title, url },
  }
}
/**
 * Shared by the heading and the grid so that both parts of a group have the same background.
 */
const white = { componentStartBgColor: '#fff' }
// The order of the keys in `groups` is the order on the page. The heading has rounded top corners
// and no bottom margin; the grid below it has rounded bottom corners and a top margin of -6, which
// pulls it up to the heading so that the two form one card. Changing one of these values means
// adjusting the other component as well. Trimming the rows first avoids an empty item from the
// line break after the backtick.
designs.services = {
  id: 111,
  title: '全部服务',
  value: JSON.stringify({
    global: {
      title: '全部服务',
      topStatusBar: { isShow: true, bgColor: '#f6f6f6', textColor: '#333' },
    },
    value: Object.entries(groups).flatMap(([text, rows]) => [
      {
        ...white,
        id: text,
        componentName: 'Text',
        text,
        font: { size: 15, weight: 'bold' },
        topRounded: 9,
        margin: { top: 0, bottom: 0, both: 12 },
      },
      {
        ...white,
        id: `${text}-entries`,
        componentName: 'GraphicNav',
        rowCount: 4,
        imageSize: 44,
        aroundRadius: 14,
        bottomRounded: 9,
        margin: { top: -6, bottom: 10, both: 12 },
        list: rows.trim().split('\n').map(entry),
      },
    ]),
  }),
}
