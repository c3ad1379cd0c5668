import { beforeEach, expect, it } from 'vitest'
import { site } from '../sandbox/state/site'
import { openApp, recordRequests, see, setLocalItem, setSessionItem, tap } from './app'

beforeEach(() => {
  setSessionItem('orderCreateData', { sku_data: [{ sku_id: 1030, id: 3, num: 1 }] })
  setSessionItem('tempSkuList', [
    {
      id: 101,
      productId: 101,
      productName: '羽绒服精洗',
      categoryName: '衣服',
      discountPrice: 59,
      count: 1,
    },
  ])
  setLocalItem('live_province', '浙江')
})

const merchantForms = '/addon/merchant/pages/merchant'
/**
 * Each row contains a page, the request that the server refuses because there is no data yet, the
 * texts to tap, and the text that must appear at the end.
 */
it.each([
  ['/addon/shop/pages/order/payment', 'GET /shop/order_create/coupon', '提交订单', '确认支付'],
  ['/addon/shop/pages/order/payment', 'GET /shop/order_create/local', '提交订单', '确认支付'],
  ['/addon/shop/pages/point/payment', 'GET /shop/order_create/local', '提交订单', '待发货'],
  [
    '/addon/saas_supply_chain/pages/payment/payment',
    'GET /saas_supply_chain/getSupplyGoodsCoupon',
    '提交订单',
    '确认支付',
  ],
  [
    '/addon/cps/pages/create_order/create_order',
    'GET /member/address',
    '添加收货地址',
    '暂无收货地址',
    '新增收货地址',
    '保存',
  ],
  [
    '/addon/cps/pages/living_payment/living_payment/index',
    'GET /cps/gas/bind_list',
    '下一步',
    '请输入户号',
  ],
  [
    '/addon/cps/pages/living_payment/living_payment/index',
    'GET /cps/gas/weg_map',
    '下一步',
    '缴费？',
  ],
  [
    '/addon/performance/pages/create_order/index?performance_id=101',
    'GET /cps/member/list',
    '添加观演人',
    '必填，请选择地区',
  ],
  [
    '/addon/scenic_area/pages/reserveFund/index?product_id=11',
    'GET /cps/ticket/tourist_list',
    '添加游客',
    '游客性别',
  ],
  [
    '/addon/performance/pages/list_detail/index?id=101',
    'GET /cps/perform/performance_tick_line',
    '立即购买',
    '票面选择',
  ],
  [
    '/addon/saas_supply_chain/pages/realname/realname',
    'GET /saas_merchant/verifyExistRealName',
    '立即实名',
    '请填写完整信息',
  ],
  [
    '/addon/merchantEnter/pages/settlementCard/settlementCard',
    'GET /saas_merchant/verifyBankCard',
    '绑定结算卡',
    '账户类型',
  ],
  ['/app/pages/member/account', 'GET /member/cashout_account', '添加银行卡', '保存'],
  ['/app/pages/member/apply_cash_out', 'GET /member/cashout_account', '添加银行卡', '保存'],
  ['/addon/shop/pages/refund/apply?order_id=5003', 'GET /shop/refund/reason', '仅退款', '补充描述'],
  [
    '/addon/teethClean/pages/details/index?stationCode=330106-1',
    'GET /cps/teeth_cleaning/product_info',
    '暂无可预约的服务',
  ],
  [
    '/addon/teethClean/pages/teethClean/index?location=121.475,31.232',
    'POST /cps/teeth_cleaning/station_list',
    '暂无门店',
  ],
  [
    '/addon/little_demon_pusher/pages/account/index',
    'GET /magic_push/config',
    '设置推广奖励',
    '保存设置',
  ],
  [
    '/addon/little_demon_pusher/pages/little_demon_pusher/index',
    'GET /magic_push/config',
    '立即开通',
    '温馨提示',
  ],
  ['/addon/cjszr/pages/clone/voice_submit', 'GET /cjszr/site_config', '开始克隆', '请输入标题'],
  ['/addon/cjszr/pages/member/balance', 'GET /cjszr/get_member_points', '减少', '-20'],
  [
    '/addon/merchantEnter/pages/enter/enter',
    'GET /saas_merchant/getMerchantType',
    '是否有营业执照',
  ],
  [
    '/addon/merchantEnter/pages/examine/examine',
    'GET /saas_merchant/verifyIsMerchant',
    '暂无入驻申请',
  ],
  [
    `${merchantForms}/merchant_examine/merchant_examine`,
    'GET /saas_local_life/merchant/detail',
    '暂无入驻申请',
  ],
  [
    `${merchantForms}/new_merchant_enter/new_merchant_enter`,
    'GET /saas_local_life/merchant/categoryList',
    '提交',
    '请同意',
  ],
])('%s stays usable if the server refuses %s', async (page, refusedRequest, ...texts) => {
  site.refused = refusedRequest
  const [, path] = refusedRequest.split(' ')
  const requests = recordRequests(path)
  const textsToTap = texts.slice(0, -1)
  const expectedText = texts.at(-1)!
  await openApp(page)
  for (const text of textsToTap) await tap(text)
  await see(expectedText)
  expect(requests).not.toEqual([])
  const refusalMessage = '尚无记录'
  expect(document.body.textContent).not.toContain(refusalMessage)
})
