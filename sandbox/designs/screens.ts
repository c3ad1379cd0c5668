/*
 * Builds `screenGroups`, which links to the routes in `pageTable`, grouped under the names in
 * `areas`. Two text tables drive it: `areas` gives the groups and their order, and `details` gives
 * a page a name, query parameters or both. `rows` parses them, `areaOf` picks the group of a
 * route, and `pageLinks` supplies the URL and name. Everything runs while the module is being
 * imported, so an addon folder or page without a name stops the import with an error that says
 * which table to extend.
 */
import type { DiyLink } from '../../src/api/diy'
import { pageTable } from '../../src/config/pages'
import { resolveTitle, titles } from '../../src/config/routes'
import { titleTable } from '../../src/config/titles'
import { orderNumber } from '../basics'

// This has to stay above `screenGroups`, which calls `resolveTitle` while this module is still
// loading. Moving it below would make the titles resolve before the table is assigned.
titles.value = titleTable

/**
 * The one item in the basket of the cake order page. The `details` row wraps it in an array, turns
 * it into JSON and passes it through `encodeURIComponent`. The encoding is needed because the
 * description contains a space, and `rows` splits at spaces: unencoded, the URL would end in the
 * middle of the description. The row's `payAmount=168.00` is written by hand and equals `price`
 * times `num` (168.00 × 1), so change them together.
 */
const cake = {
  description: '草莓奶油生日蛋糕 6寸（2-4人）',
  isPart: 0,
  num: 1,
  price: '168.00',
  url: '/static/cake/xd.png',
}

/**
 * Query parameters of the dental booking page, where each of the three values is a JSON document
 * of its own. Interpolating the object into `details` calls its `toString`, which percent-encodes
 * the JSON and joins the parts as `data=…&info=…&yyinfo=…`, so no raw space or `&` from a value
 * can break the row or the query. The year is computed at load so that the appointment lies in the
 * future: loaded in 2030, it is 2031-03-15. The `stationCode` is the same one that the row of the
 * store's detail page uses.
 */
const dentalVisit = new URLSearchParams({
  data: JSON.stringify({
    productId: 1,
    stationCode: '330106-1',
    servicesTime: `${new Date().getFullYear() + 1}-03-15`,
    userId: 3,
  }),
  info: JSON.stringify({ name: '岚小栖', phone: '138****8000' }),
  yyinfo: JSON.stringify({
    stationsName: '皓齿口腔（西湖文化广场店）',
    address: '杭州市中山北路581号2层',
    lat: 30.278,
    lng: 120.164,
  }),
})

/** Key of each area (or folder below app/pages) and its name. */
const areas = `
  app 系统页面
  app/pages/auth 登录注册
  app/pages/member 会员中心
  shop 商城
  saas_supply_chain 供应链
  seckill 限时秒杀
  pay 收银台
  merchant 附近商家
  merchantEnter 商家入驻
  agency 代理商
  little_demon_pusher 岚栖分发
  sow_community 种草社区
  cms 资讯
  zv_sora AI视频
  ai_image AI生图
  cjszr 数字人
  turntable 幸运转盘
  phone_credit 话费充值
  live 生活缴费
  cheer 加油
  movie 电影票
  performance 演出票
  scenic_area 景点门票
  cake 蛋糕
  freshFlower 鲜花
  dryCleaningShop 干洗
  housewifery 家政
  teethClean 洗牙
  doctor 问诊
  express_delivery 寄快递
  factory 工厂专区
  cps 权益服务
  address 收货地址
  agreement 协议
  authorization 授权登录
  components 公共组件
  saas_common 示例
`

/**
 * Names for pages that have no title, and query parameters for pages that would otherwise be empty.
 */
const details = `
  app/pages/auth/index 登录首页
  app/pages/auth/verification 手机号登录
  app/pages/auth/login 旧版登录
  app/pages/auth/agreement?key=service 用户协议
  app/pages/member/personal_form 资料表单
  app/pages/member/personal_form?form_record_id=700 资料表单
  addon/shop/pages/goods/cart 商城首页
  addon/shop/pages/evaluate/order_evaluate_view?order_id=5005 查看评价
  addon/shop/pages/refund/apply?order_id=5003 申请退款
  addon/shop/pages/refund/edit_apply?order_refund_no=TK20260003 编辑退款信息
  addon/shop/pages/refund/detail?order_refund_no=TK20260003 退款详情
  addon/shop/pages/refund/log?order_refund_no=TK20260004 协商记录
  addon/shop/pages/order/detail?order_id=5026 订单详情
  addon/shop/pages/evaluate/order_evaluate?order_id=5026 商品评价
  addon/shop/pages/evaluate/order_evaluate_view?order_id=5027 查看评价
  addon/shop/pages/evaluate/list?goods_id=101 评价列表
  addon/shop/pages/point/detail?id=2 积分商品详情
  addon/shop/pages/meiqia/chat 网页客服
  addon/shop/pages/point/payment 积分兑换下单
  addon/pay/pages/checkstand/checkstand?orderNo=${orderNumber(6001)}&channel=cps&mold=freshFlower 收银台
  addon/pay/pages/create_order/old_cps?biz=mall&bizNo=HDZ1001&totalGoodsAmount=36.8 联盟订单支付
  addon/cjszr/pages/hello_world/index 数字人示例
  addon/cjszr/pages/clone/video 形象克隆
  addon/cjszr/pages/clone/voice_submit?type=V7&detuct=8 提交声音
  addon/cjszr/pages/member/balance 我的余额
  addon/little_demon_pusher/pages/entryPage/index?planet_id=91001 分发入口
  addon/shop/pages/region/index?address=浙江省杭州市西湖区 选择地区
  addon/shop/pages/ai/home/index AI助手
  addon/shop/pages/ai/conversation/index AI对话
  addon/shop/pages/ai/newConversation/index?group_id=demoWords 新对话
  addon/shop/pages/academy/detail?id=101 课程详情
  addon/shop/pages/nearby/details 商家详情
  addon/shop/pages/nearby/search 附近搜索
  addon/shop/pages/nearby/details?id=30101&lnglat=120.130,30.275 商家详情
  addon/shop/pages/nearby/search?location=120.130,30.275 附近搜索
  app/pages/index/index 装修首页
  app/pages/index/diy?id=101 装修页面
  app/pages/index/diy_form?id=102 装修表单
  app/pages/index/diy_form_result?record_id=700 表单结果
  app/pages/index/diy_form_detail?record_id=700 表单详情
  app/pages/verify/verify?code=10086001 核销
  app/pages/verify/detail?code=10086002 核销详情
  app/pages/pay/result?trade_type=shop&trade_id=5003 支付结果
  app/pages/setting/index 设置
  app/pages/about_us/index 关于我们
  app/pages/webview/index?src=%68ttp://{host}/xieyi/consumer.html 网页
  app/pages/weapp/order_shipping?merchant_trade_no=${orderNumber(5003)} 发货消息
  app/pages/friendspay/share?type=shop&id=5001 找朋友帮忙付
  app/pages/friendspay/money?id=demo 帮好友付款
  addon/shop/pages/member/components/invite-bind-popup 绑定邀请人
  addon/shop/pages/recommend/recommend 全民推广
  addon/shop/pages/recommend/invite-list 邀请列表
  addon/shop/pages/affiche/list 消息中心
  addon/shop/pages/affiche/detail?id=11 公告详情
  addon/shop/pages/goods/detail?goods_id=101 商城商品详情
  addon/shop/pages/coupon/detail?coupon_id=5 优惠券详情
  addon/cms/pages/detail?id=11 文章详情
  addon/zv_sora/pages/help/detail?id=1 帮助详情
  addon/ai_image/pages/help/detail?id=1 帮助详情
  addon/saas_common/pages/hello_world/index 测试页
  addon/cps/pages/cps/index 权益网页
  addon/cps/pages/cps/index?type=mall 权益网页
  addon/zv_sora/pages/detail?id=517 作品详情
  addon/ai_image/pages/create?model_id=14 作品创作
  addon/ai_image/pages/picture/index?isShow=0&model_id=10&key=zv_txxg AI生图
  addon/sow_community/pages/create 发布
  addon/sow_community/pages/follow 关注与粉丝
  addon/sow_community/pages/member?member_id=2001 个人主页
  addon/sow_community/pages/sow_show?treasure_id=101 种草秀
  addon/sow_community/pages/topic_list?topic_id=1&topic_name=下午茶 话题列表
  addon/sow_community/pages/video/min_detail 视频嵌入页
  addon/sow_community/pages/video/infoVideo 全屏视频
  addon/sow_community/components/side-menu/side-menu 侧边菜单
  addon/sow_community/pages/scan_result?content=LX-6901234567892 扫码结果
  addon/sow_community/pages/image/detail?content_id=83 内容详情
  app/pages/member/index 会员主页
  app/pages/member/account_edit 编辑提现账户
  app/pages/member/detailed_account?type=commission 流水明细
  app/pages/member/cash_out?type=commission 提现记录
  app/pages/member/cash_out_detail?id=9003 提现详情
  addon/merchant/pages/index/index 商家菜单
  addon/merchant/pages/yswechatRealname/yswechatRealname 微信实名二维码
  addon/merchant/pages/hjwechatRablname/hjwechatRablname 汇聚实名二维码
  addon/merchant/pages/shoukuanma/shoukuanma?inviteCode=800002 收款码
  addon/merchant/pages/fukuan/fukuan?merchantMemberId=30101 付款
  addon/merchant/pages/LocalLife/LocalLife_list/LocalLife_list?location=120.130,30.275 本地生活
  addon/merchant/pages/LocalLife/LocalLife_details/LocalLife_details?info={%22merchant_name%22:%22老陈手工面馆%22,%22category_name%22:%22美食%22,%22merchant_status%22:1,%22address%22:%22文三路18号%22,%22range%22:1.2,%22unit%22:%22km%22,%22points_ratio%22:5,%22work_time_start%22:%2207:00%22,%22work_time_end%22:%2221:00%22,%22phone%22:%220571-88001234%22,%22lat%22:30.275,%22lng%22:120.132,%22pic%22:%22upload/goods/1f35c/1.webp%22,%22images%22:[%22upload/goods/1f35c/1.webp%22,%22upload/goods/1f35c/2.webp%22],%22desc%22:%22<p>街坊邻居都爱来。</p><p>每天现做，欢迎到店。</p>%22} 本地商家详情
  addon/merchant/pages/LocalLife/LocalLife_region/LocalLife_region?type=1&address=上海市 本地选择位置
  addon/merchant/pages/LocalLife/LocalLife_search/LocalLife_search?type=类型&typeid=1&location=120.130,30.275 本地搜索
  addon/merchant/pages/merchant/merchant_enter/merchant_enter?title=详情&istitle=true 商家入驻
  addon/merchant/pages/merchant/new_merchant_enter/new_merchant_enter 快速入驻
  addon/merchant/pages/merchant/merchant_examine/merchant_examine 审核结果
  addon/merchant/pages/zhifudingdan/zhifudingdan?money=25.5&merchantMemberId=30101 支付订单
  addon/merchant/pages/caiwudingdan/caiwudingdan 财务订单
  addon/merchant/pages/shenqingtikuan/shenqingtikuan?typeValue=3 申请提款
  addon/merchant/pages/tikuanjilu/tikuanjilu 提款记录
  addon/merchant/pages/tikuanxiangqing/tikuanxiangqing?id=4 提款详情
  addon/merchant/pages/yinhangka/yinhangka_list/yinhangka_list 银行卡
  addon/merchant/pages/yinhangka/yinhangka_index/yinhangka_index 绑定银行卡
  addon/merchant/pages/result/result 支付成功
  addon/merchant/pages/aaa/aaa 微信授权测试
  addon/merchant/pages/merchant_rule/merchant_rule 入驻规则
  addon/merchant/pages/merchant_image/merchant_image?id=1 商家图片
  addon/saas_supply_chain/pages/enter/enter 供应商入驻
  addon/saas_supply_chain/pages/shop/enter/enter 门店入驻
  addon/saas_supply_chain/pages/newEnter/newEnter 简易入驻
  addon/saas_supply_chain/pages/agreement/agreement?id=2 入驻协议
  addon/saas_supply_chain/pages/payment/payment 确认订单
  addon/saas_supply_chain/pages/payment/address_edit 编辑收货地址
  addon/saas_supply_chain/pages/payment/detail?order_id=5003 订单详情
  addon/saas_supply_chain/pages/payment/result?trade_type=supply&trade_id=5003 支付结果
  addon/saas_supply_chain/pages/refund/apply?order_id=5003 申请退款
  addon/saas_supply_chain/pages/refund/detail?order_refund_no=TK20260004 退款详情
  addon/saas_supply_chain/pages/refund/edit_apply?order_refund_no=TK20260003 编辑退款
  addon/saas_supply_chain/pages/aptitude/aptitude 资质认证
  addon/saas_supply_chain/pages/manage/manage 供应商管理
  addon/saas_supply_chain/pages/shop/shop_manage/shop_manage 门店管理
  addon/saas_supply_chain/pages/shop/shop_details/shop_details 我的门店
  addon/saas_supply_chain/pages/shop/shop_certification/shop_certification?business_type=supply 资质信息
  addon/saas_supply_chain/pages/message/message 信息管理
  addon/saas_supply_chain/pages/message/messagedata 账号资料
  addon/saas_supply_chain/pages/realname/realname?certificate_type=individual 实名认证
  addon/saas_supply_chain/pages/forewarning/forewarning?tipPersent=50 抵扣预警
  addon/saas_supply_chain/pages/bacdetail/bacdetail BAC明细
  addon/saas_supply_chain/pages/dcpdetail/dcpdetail 余额明细
  addon/saas_supply_chain/pages/topup/topup 充值
  addon/saas_supply_chain/pages/category/category 类目查询
  addon/saas_supply_chain/pages/pursesign/pursesign 企业钱包注册
  addon/saas_supply_chain/pages/pursesign/result?audit_remark=手机号与法人实名信息不一致 钱包注册失败
  addon/saas_supply_chain/pages/pursesign/resultbk?audit_remark=账户户名与卡号不匹配 绑卡失败
  addon/saas_supply_chain/pages/pursesign/bindingcard 对公绑卡
  addon/saas_supply_chain/pages/pursesign/succeed 绑定结果
  addon/saas_supply_chain/pages/goods/detail?goods_id=108 商品详情
  addon/saas_supply_chain/pages/evaluate/order_evaluate_view?order_id=5005 查看评价
  addon/saas_supply_chain/pages/evaluate/order_evaluate?order_id=5004 评价订单
  addon/saas_supply_chain/pages/evaluate/list?goods_id=101 全部评价
  addon/saas_supply_chain/pages/audit/audit 供应商审核
  addon/saas_supply_chain/pages/shop/audit/audit 门店审核
  addon/saas_supply_chain/pages/entryPage/index 供应商入口
  addon/saas_supply_chain/pages/shop/entryPage/index 门店入口
  addon/merchantEnter/pages/customerService/customerService 专属客服
  addon/merchantEnter/pages/enter/enter?business_types=locallife&resultUrl=/addon/merchantEnter/pages/examine/examine 入驻资料
  addon/merchantEnter/pages/examine/examine 入驻审核
  addon/merchantEnter/pages/settlement/settlement?business_type=supply 绑定结算卡
  addon/merchantEnter/pages/settlementCard/settlementCard 结算卡管理
  addon/dryCleaningShop/pages/dryCleaningShop/index 干洗首页
  addon/dryCleaningShop/pages/notice/notice 干洗须知
  addon/dryCleaningShop/pages/goods/category 干洗下单
  addon/freshFlower/pages/freshFlower/index 鲜花首页
  addon/freshFlower/pages/goods/category?type=1 鲜花下单
  addon/cps/pages/order/index?channel=dry-cleaned 我的订单
  addon/cps/pages/order_detail/index?id=6004&channel=dry-cleaned 订单详情
  addon/cps/pages/create_order/create_order 确认订单
  addon/cps/pages/logisticsDetails/logisticsDetails?channel=dry-cleaned&logistic_name=岚山快递&logistic_no=LK66006004&address=1 物流结果
  addon/cps/pages/living_payment/living_payment/index 按省缴费
  addon/cps/pages/living_payment/placeOrder/index 缴费下单
  addon/cps/pages/living_payment/order/index 缴费订单
  addon/cps/pages/living_payment/order_detail/index?id=6401 缴费订单详情
  addon/doctor/pages/diagnose/index?orderNo=${orderNumber(6901)} 在线问诊
  addon/express_delivery/pages/express_delivery/index 寄快递
  addon/express_delivery/pages/place_order/index 寄件下单
  addon/express_delivery/pages/my_order/index 寄件订单
  addon/express_delivery/pages/order_detail/index?id=7102 寄件详情
  addon/express_delivery/pages/logistics/index?order_id=7102 查看物流
  addon/scenic_area/pages/buyTicket/index 门票首页
  addon/scenic_area/pages/reserve/index?is_type=1 门票预订
  addon/scenic_area/pages/LocalLife_region/index?address=杭州市 选择位置
  addon/scenic_area/pages/LocalLife_search/index?is_type=1 景点搜索
  addon/scenic_area/pages/reserveDetail/index?id=1&longitude=120.13&latitude=30.275 景点详情
  addon/scenic_area/pages/explain/index?product_id=11&scenic_id=1&longitude=&latitude= 门票说明
  addon/scenic_area/pages/reserveFund/index?product_id=11&scenic_id=1&poiName=云栖湿地公园 预订
  addon/scenic_area/pages/myOrder/index 门票订单
  addon/scenic_area/pages/orderDetail/index?id=6301 门票订单详情
  addon/address/pages/shipping_address/index 收货地址
  addon/address/pages/payment/address_edit 编辑地址
  addon/factory/pages/factory/index 工厂专区
  addon/factory/pages/search/index 工厂搜索
  addon/factory/pages/details/index?id=1&member_id=801 工厂详情
  addon/performance/pages/performance/index 演出首页
  addon/performance/pages/list/index 演出列表
  addon/performance/pages/order/index 演出订单
  addon/performance/pages/order_detail/index?id=6201 演出订单详情
  addon/performance/pages/search/index 演出位置搜索
  addon/performance/pages/list_detail/index?id=101 演出详情
  addon/performance/pages/create_order/index?performance_id=101&session_id=1&ticket_id=1&quotation_id=Q2&quotation_source_type=0&quantity=2&issuance_type=2&money=750.00 演出下单
  addon/performance/pages/bill/index?id=6201 取票信息
  addon/performance/pages/search_detail/index 演出搜索
  addon/performance/pages/region/index?type=2&address=上海市 选择位置
  addon/phone_credit/pages/phone_credit/index 话费充值
  addon/phone_credit/pages/order/index 充值订单
  addon/phone_credit/pages/order_detail/index?id=6501 充值订单详情
  addon/cake/pages/cake/index 蛋糕首页
  addon/cake/pages/home/index 蛋糕列表
  addon/cake/pages/details/index?productId=1 蛋糕详情
  addon/cake/pages/place_order/index?payAmount=168.00&orderItems=${encodeURIComponent(JSON.stringify([cake]))} 蛋糕下单
  addon/cake/pages/order/index 蛋糕订单
  addon/cake/pages/order_detail/index?id=7051 蛋糕订单详情
  addon/cake/pages/search/index 蛋糕搜索
  addon/housewifery/pages/entrance/index 家政首页
  addon/housewifery/pages/list/index 家政服务
  addon/housewifery/pages/category/index?id=1 服务分类
  addon/housewifery/pages/LocalLife_region/index?address=成都市 选择位置
  addon/housewifery/pages/LocalLife_search/index?longitude=120.130&latitude=30.275 服务搜索
  addon/housewifery/pages/details/index?goodsId=2301 服务详情
  addon/housewifery/pages/create_order/index?goodsId=JZ2301&attributeBid=23010&salePrice=99.00&count=1 预约下单
  addon/housewifery/pages/orderList/index 家政订单
  addon/housewifery/pages/orderDetails/index?orderId=6701 家政订单详情
  addon/cheer/pages/entrance/index 加油首页
  addon/cheer/pages/cheer/index 加油站
  addon/cheer/pages/LocalLife_region/index?address=杭州市 选择位置
  addon/cheer/pages/LocalLife_search/index?longitude=120.130&latitude=30.275 油站搜索
  addon/cheer/pages/details/index?stationId=YZ101&longitude=120.130&latitude=30.275 油站详情
  addon/cheer/pages/place_order/index?status=6&max=500&min=100 立即加油
  addon/cheer/pages/open_pay_code/index 开通支付码
  addon/cheer/pages/payment_code/index?url=%68ttp://{host}/partner/fuel/${orderNumber(6611)} 支付码
  addon/cheer/pages/order_info/index 订单信息
  addon/cheer/pages/result/index 支付结果
  addon/cheer/pages/orderList/index 加油订单
  addon/cheer/pages/orderDetails/index?order_id=6601 加油订单详情
  addon/movie/pages/movieHot/index 电影首页
  addon/movie/pages/movieSeach/index?currentTab=hot&cityId=3 影片搜索
  addon/movie/pages/movieSchedule/index?movieId=1&movieCode=M1&cityId=3&lng=120.13&lat=30.275 影片排期
  addon/movie/pages/movieDetail/index?movieId=1 电影详情
  addon/movie/pages/cinemaSchedule/index?cinemaId=301 影院排期
  addon/movie/pages/chooseSeat/index?cinemaId=301&movieId=1&sessionId=1-1 选座
  addon/movie/pages/submitOrder/index?seatNames=1排5座,1排6座&price=79.80 提交订单
  addon/movie/pages/order/index 电影订单
  addon/movie/pages/orderDerail/index?id=6101 电影订单详情
  addon/agency/pages/myAgency/index 商家管理
  addon/agency/pages/agencyTier/index 代理层级
  addon/agency/pages/agencyDeal/index?sku_id=9030&formData={%22id%22:0,%22goods_id%22:903,%22province_id%22:330000,%22city_id%22:330100,%22district_id%22:330108} 入驻协议
  addon/agency/pages/agencyDetails/index?business_type=locallife&merchant_manage_no=GL800002 业务详情
  addon/teethClean/pages/teethClean/index?location=120.130,30.275 洗牙门店
  addon/teethClean/pages/details/index?province=浙江省&city=杭州市&stationCode=330106-1 门店详情
  addon/teethClean/pages/credentialsList/index 预约人
  addon/teethClean/pages/createOrder/index?money=88.00&productName=超声波洁牙&${dentalVisit} 预约下单
  addon/teethClean/pages/order/index 洗牙订单
  addon/teethClean/pages/orderDerail/index?id=6801 洗牙订单详情
  addon/teethClean/pages/search/index?location=120.130,30.275 门店搜索
  addon/little_demon_pusher/pages/little_demon_pusher/index 开通分发
  addon/little_demon_pusher/pages/activity_code/index?id=1 推广活动码
  addon/little_demon_pusher/pages/code_authorization/index?extend=%7B%22apply_id%22%3A1%7D 扫码推广
  addon/little_demon_pusher/pages/audit/index 分发审核
  addon/little_demon_pusher/pages/account/index 分发账户
  addon/little_demon_pusher/pages/authorization/index 授权管理
  addon/authorization/pages/authorization/index?planet_id=91003&auth_code=20260601 授权登录
  addon/live/pages/live/index 生活缴费
  addon/live/pages/unit/index?type=ELECTRIC 缴费单位
  addon/live/pages/access_account/index?username=杭州供电公司&instId=ELECTRIC-330100 缴费账户
  addon/live/pages/cons_no/index 缴费户号
  addon/live/pages/placeOrder/index 缴费下单
  addon/live/pages/order/index 缴费订单
  addon/live/pages/order_detail/index?id=6402 缴费订单详情
  addon/components/city-locate/index?type=live_city 选择城市
  addon/agreement/pages/agreement/index?title=用户协议&url=%68ttp://{host}/xieyi/consumer.html 协议网页
  addon/turntable/pages/game/index?game_id=1 幸运转盘
  addon/turntable/pages/game/record?game_id=1 中奖记录
  addon/seckill/pages/index 秒杀首页
  addon/seckill/pages/goods/detail?seckill_id=1 秒杀商品
  addon/seckill/pages/goods/list 秒杀场次
  addon/seckill/pages/member/index 秒杀会员中心
  addon/seckill/pages/order/card_record?order_id=7202 核销记录
  addon/seckill/pages/order/detail?order_id=7202 秒杀订单详情
  addon/seckill/pages/order/list 秒杀订单
  addon/seckill/pages/order/payment 秒杀下单
  addon/seckill/pages/refund/apply?order_id=7204 申请退款
  addon/seckill/pages/refund/detail?order_id=7213 退款详情
  addon/seckill/pages/refund/edit_apply?order_id=7213 编辑退款
  addon/seckill/pages/refund/list 退款列表
  addon/seckill/pages/refund/log?order_id=7218 协商记录
`
/**
 * Parses a table with one "key value" pair per line. The outer `trim` removes the line breaks next
 * to the backticks, which would otherwise become empty rows, and the inner one removes the
 * indentation. For example, the line `  shop 商城` becomes `['shop', '商城']`. The cast to a pair is
 * not checked at run time: a row with a second space yields a third part that the callers ignore,
 * so neither keys, URLs nor names may contain spaces. A blank line inside a table would produce a
 * row with an empty key and no name.
 */
const rows = (text: string) =>
  text
    .trim()
    .split('\n')
    .map(row => row.trim().split(' ') as [string, string])
/** Name and URL (with query parameters) of each page in `details`, by path. */
const pageLinks = new Map(rows(details).map(([url, name]) => [url.split('?')[0], { url, name }]))

/**
 * The page table keeps the main pages apart from those of the subpackages, although both have the
 * same `route` and `style` fields that are read below.
 */
const { pages, subPackages } = pageTable
/**
 * Main pages come first, followed by those of each subpackage in table order. Filtering preserves
 * this order, so it is also the order of the links within a group. The inner `pages` shadows the
 * outer one and belongs to a single subpackage.
 */
const screens = [...pages, ...subPackages.flatMap(({ pages }) => pages)]

/**
 * The order of the rows is the order of the groups in `screenGroups`. An area to which no page
 * belongs still yields a group, with an empty list of links. The `app` row must stay, because
 * `areaOf` falls back to that key without checking it; if it were removed, those pages would drop
 * out of the result without an error.
 */
const areaNames = rows(areas)
/**
 * Compares whole keys rather than prefixes, so `merchant` and `merchantEnter` remain separate
 * areas, and `app` does not match `app/pages/member`.
 */
const isNamed = (area: string) => areaNames.some(([key]) => key === area)
/**
 * Returns the key in `areas` under which a route is listed. Addon routes are grouped by the folder
 * after `addon`, so `addon/cake/pages/order/index` gives `cake`. Other routes are grouped by their
 * first three segments if these are a key: `app/pages/member/level` gives `app/pages/member`,
 * whereas `app/pages/setting/index` has no key of its own and gives `app`. Each route gets exactly
 * one key, so with unique keys in `areas` no page is listed in two groups.
 */
function areaOf(path: string) {
  const [root, folder, subfolder] = path.split('/')
  if (root === 'addon') {
    // Without this check, the pages of a new addon would match no area and be missing from the
    // groups unnoticed. Because `screenGroups` is computed on import, the error appears as soon as
    // the module is loaded.
    if (!isNamed(folder)) throw new Error(`Name the area "${folder}" in \`areas\` of screens.ts`)
    return folder
  }
  // To give another folder below `app/pages` its own group, a row with its three-segment key in
  // `areas` is enough; this code need not change. A route with fewer segments puts `undefined`
  // into the key, matches nothing and ends up in `app`.
  const group = `${root}/${folder}/${subfolder}`
  return isNamed(group) ? group : 'app'
}

/** Links to all pages of the app, grouped by area. */
export const screenGroups = areaNames.map(([area, title]) => ({
  title,
  links: screens
    .filter(({ route }) => areaOf(route) === area)
    .map(({ route: path, style }): Required<Pick<DiyLink, 'name' | 'title' | 'url'>> => {
      // A page without a row in `details` falls back to its bare route and an empty name. Rows are
      // found by their path without the query, while `url` keeps the query. If a path occurs in
      // several rows, the last one wins, because later entries overwrite earlier ones in the Map:
      // `order_evaluate_view` of the shop therefore opens with `order_id=5027`, not 5005. A row
      // whose path is not in the page table has no effect.
      const { url = path, name = '' } = pageLinks.get(path) ?? {}
      // A name from `details` takes precedence over the page's own navigation bar title. The
      // operator is `||` rather than `??` because a missing name is an empty string here, which
      // `??` would accept as the title.
      const title = name || resolveTitle(style.navigationBarTitleText, 'zh-Hans')
      // A link without a title could not be told apart in the list, so a page that has neither a
      // name nor a resolvable title stops the import instead.
      if (!title) throw new Error(`Name the page ${path} in \`details\` of screens.ts`)
      // Routes and the URLs in `details` are written without a leading slash, which is added here.
      // The row for `app/pages/verify/verify` thus becomes
      // `/app/pages/verify/verify?code=10086001` with the title 核销.
      return { name: 'DIY_LINK', title, url: `/${url}` }
    }),
}))
