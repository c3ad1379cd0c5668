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
interface PageWithRefusal {
  page: string
  /** The request that the server refuses, because there is no data yet. */
  refused: string
  /** Texts that the member taps, one after the other. */
  taps?: string[]
  /** Text that appears in the end. */
  shown: string
}
it.each<PageWithRefusal>([
  {
    page: '/addon/shop/pages/order/payment',
    refused: 'GET /shop/order_create/coupon',
    taps: ['提交订单'],
    shown: '确认支付',
  },
  {
    page: '/addon/shop/pages/order/payment',
    refused: 'GET /shop/order_create/local',
    taps: ['提交订单'],
    shown: '确认支付',
  },
  {
    page: '/addon/shop/pages/point/payment',
    refused: 'GET /shop/order_create/local',
    taps: ['提交订单'],
    shown: '待发货',
  },
  {
    page: '/addon/saas_supply_chain/pages/payment/payment',
    refused: 'GET /saas_supply_chain/getSupplyGoodsCoupon',
    taps: ['提交订单'],
    shown: '确认支付',
  },
  {
    page: '/addon/cps/pages/create_order/create_order',
    refused: 'GET /member/address',
    taps: ['添加收货地址', '暂无收货地址', '新增收货地址'],
    shown: '保存',
  },
  {
    page: '/addon/cps/pages/living_payment/living_payment/index',
    refused: 'GET /cps/gas/bind_list',
    taps: ['下一步'],
    shown: '请输入户号',
  },
  {
    page: '/addon/cps/pages/living_payment/living_payment/index',
    refused: 'GET /cps/gas/weg_map',
    taps: ['下一步'],
    shown: '缴费？',
  },
  {
    page: '/addon/performance/pages/create_order/index?performance_id=101',
    refused: 'GET /cps/member/list',
    taps: ['添加观演人'],
    shown: '必填，请选择地区',
  },
  {
    page: '/addon/scenic_area/pages/reserveFund/index?product_id=11',
    refused: 'GET /cps/ticket/tourist_list',
    taps: ['添加游客'],
    shown: '游客性别',
  },
  {
    page: '/addon/performance/pages/list_detail/index?id=101',
    refused: 'GET /cps/perform/performance_tick_line',
    taps: ['立即购买'],
    shown: '票面选择',
  },
  {
    page: '/addon/saas_supply_chain/pages/realname/realname',
    refused: 'GET /saas_merchant/verifyExistRealName',
    taps: ['立即实名'],
    shown: '请填写完整信息',
  },
  {
    page: '/addon/merchantEnter/pages/settlementCard/settlementCard',
    refused: 'GET /saas_merchant/verifyBankCard',
    taps: ['绑定结算卡'],
    shown: '账户类型',
  },
  {
    page: '/app/pages/member/account',
    refused: 'GET /member/cashout_account',
    taps: ['添加银行卡'],
    shown: '保存',
  },
  {
    page: '/app/pages/member/apply_cash_out',
    refused: 'GET /member/cashout_account',
    taps: ['添加银行卡'],
    shown: '保存',
  },
  {
    page: '/addon/shop/pages/refund/apply?order_id=5003',
    refused: 'GET /shop/refund/reason',
    taps: ['仅退款'],
    shown: '补充描述',
  },
  {
    page: '/addon/teethClean/pages/details/index?stationCode=330106-1',
    refused: 'GET /cps/teeth_cleaning/product_info',
    shown: '暂无可预约的服务',
  },
  {
    page: '/addon/teethClean/pages/teethClean/index?location=121.475,31.232',
    refused: 'POST /cps/teeth_cleaning/station_list',
    shown: '暂无门店',
  },
  {
    page: '/addon/little_demon_pusher/pages/account/index',
    refused: 'GET /magic_push/config',
    taps: ['设置推广奖励'],
    shown: '保存设置',
  },
  {
    page: '/addon/little_demon_pusher/pages/little_demon_pusher/index',
    refused: 'GET /magic_push/config',
    taps: ['立即开通'],
    shown: '温馨提示',
  },
  {
    page: '/addon/cjszr/pages/clone/voice_submit',
    refused: 'GET /cjszr/site_config',
    taps: ['开始克隆'],
    shown: '请输入标题',
  },
  {
    page: '/addon/cjszr/pages/member/balance',
    refused: 'GET /cjszr/get_member_points',
    taps: ['减少'],
    shown: '-20',
  },
  {
    page: '/addon/merchantEnter/pages/enter/enter',
    refused: 'GET /saas_merchant/getMerchantType',
    shown: '是否有营业执照',
  },
  {
    page: '/addon/merchantEnter/pages/examine/examine',
    refused: 'GET /saas_merchant/verifyIsMerchant',
    shown: '暂无入驻申请',
  },
  {
    page: `${merchantForms}/merchant_examine/merchant_examine`,
    refused: 'GET /saas_local_life/merchant/detail',
    shown: '暂无入驻申请',
  },
  {
    page: `${merchantForms}/new_merchant_enter/new_merchant_enter`,
    refused: 'GET /saas_local_life/merchant/categoryList',
    taps: ['提交'],
    shown: '请同意',
  },
])(
  '$page stays usable if the server refuses $refused',
  async ({ page, refused, taps = [], shown }) => {
    site.refused = refused
    const [, path] = refused.split(' ')
    const requests = recordRequests(path)
    await openApp(page)
    for (const text of taps) await tap(text)
    await see(shown)
    expect(requests).not.toEqual([])
    const refusalMessage = '尚无记录'
    expect(document.body.textContent).not.toContain(refusalMessage)
  },
)
