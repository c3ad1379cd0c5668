import { picture } from '../pictures'
import { designs } from './index'

/** The page behind the home tab's "全部服务": a heading, then picture, name and page of each entry. */
const groups = {
  我的账户: `
    👛 我的余额 /app/pages/member/balance
    💰 我的佣金 /app/pages/member/commission
    🏧 余额提现 /app/pages/member/apply_cash_out
    👑 会员等级 /app/pages/member/level
    📅 每日签到 /app/pages/member/sign_in
    📍 收货地址 /app/pages/member/address
    💳 银行卡 /addon/merchant/pages/yinhangka/yinhangka_index/yinhangka_index
    🎧 联系客服 /app/pages/member/contact`,
  购物: `
    🎟️ 我的优惠券 /addon/shop/pages/member/my_coupon
    ⭐ 我的收藏 /addon/shop/pages/goods/collect
    👣 浏览记录 /addon/shop/pages/goods/browse
    ⏰ 秒杀订单 /addon/seckill/pages/member/index
    🏷️ 限时折扣 /addon/shop/pages/discount/list
    🏭 工厂直供 /addon/factory/pages/factory/index
    🎡 幸运转盘 /addon/turntable/pages/game/index?game_id=1
    📰 好物资讯 /addon/cms/pages/list`,
  生活服务: `
    🍜 到店付款 /addon/merchant/pages/fukuan/fukuan?merchantMemberId=30101
    📱 话费充值 /addon/phone_credit/pages/phone_credit/index
    💡 生活缴费 /addon/live/pages/live/index
    ⛽ 加油优惠 /addon/cheer/pages/entrance/index
    🚚 寄快递 /addon/express_delivery/pages/express_delivery/index
    🎬 电影票 /addon/movie/pages/movieHot/index
    🎭 演出票务 /addon/performance/pages/performance/index
    🏞️ 景点门票 /addon/scenic_area/pages/buyTicket/index
    🎂 生日蛋糕 /addon/cake/pages/cake/index
    🌷 鲜花速递 /addon/freshFlower/pages/freshFlower/index
    👔 衣物干洗 /addon/dryCleaningShop/pages/dryCleaningShop/index
    🧹 家政保洁 /addon/housewifery/pages/entrance/index
    🦷 洗牙护齿 /addon/teethClean/pages/teethClean/index
    🩺 在线问诊 /addon/doctor/pages/diagnose/index?orderNo=CONSULT
    🚰 水电燃气 /addon/cps/pages/living_payment/living_payment/index
    🔌 充电桩 /addon/cps/pages/cps/index?type=channel&id=1
    🚄 商旅出行 /addon/cps/pages/cps/index?type=sl
    🧋 联盟商城 /addon/cps/pages/cps/index?type=mall`,
  'AI 创作': `
    🎨 AI生图 /addon/ai_image/pages/index
    🎞️ AI视频 /addon/zv_sora/pages/index
    🤖 数字人 /addon/cjszr/pages/home/index
    🎓 商学院 /addon/shop/pages/academy/index`,
  经营: `
    🤝 我的业务 /addon/agency/pages/myAgency/index
    🏪 门店入驻 /addon/saas_supply_chain/pages/shop/entryPage/index
    🧾 商家管理 /addon/merchant/pages/shangjiaguanli/shangjiaguanli
    📝 商家进件 /addon/merchant/pages/merchant/merchant_enter/merchant_enter
    ⏳ 进件审核 /addon/merchant/pages/merchant/merchant_examine/merchant_examine
    ✅ 订单核销 /app/pages/verify/index
    🛍️ 带货选品 /addon/sow_community/pages/sell_goods
    📣 岚栖分发 /addon/little_demon_pusher/pages/matrix_list/index?planet_id=91001`,
  供应商: `
    📦 供应商入驻 /addon/saas_supply_chain/pages/entryPage/index
    📇 供应商资料 /addon/saas_supply_chain/pages/message/messagedata
    📜 资质认证 /addon/saas_supply_chain/pages/aptitude/aptitude
    🏦 企业钱包 /addon/saas_supply_chain/pages/pursesign/pursesign
    💳 对公绑卡 /addon/saas_supply_chain/pages/pursesign/bindingcard
    🪙 账户充值 /addon/saas_supply_chain/pages/topup/topup
    📒 DCP明细 /addon/saas_supply_chain/pages/dcpdetail/dcpdetail
    📊 BAC明细 /addon/saas_supply_chain/pages/bacdetail/bacdetail
    🔔 抵扣预警 /addon/saas_supply_chain/pages/forewarning/forewarning?tipPersent={tipPersent}
    🔎 经营类目 /addon/saas_supply_chain/pages/category/category`,
  客服: `
    💁 在线客服 /addon/shop/pages/clink/chat
    🙋 售前咨询 /addon/shop/pages/gofly/chat
    🛠️ 售后咨询 /addon/shop/pages/meiqia/chat`,
}

function entry(row: string) {
  const [emoji, title, url] = row.trim().split(' ')
  return { id: url, title, imageUrl: picture('icon', emoji), imgWidth: 96, imgHeight: 96, link: { name: 'DIY_LINK', title, url } }
}
const white = { componentStartBgColor: '#fff' }
designs.services = {
  id: 111,
  title: '全部服务',
  value: JSON.stringify({
    global: { title: '全部服务', topStatusBar: { isShow: true, bgColor: '#f6f6f6', textColor: '#333' } },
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
