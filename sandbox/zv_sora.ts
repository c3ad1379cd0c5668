import type * as api from '../src/api/ai'
import { answer } from './answer'

answer<typeof api.getVideoConfig>('GET /zv_sora/config/getconfig', () => ({
  point: 600,
  alias_name: '积分',
  notice: '高峰时段制作时间较长，完成后可在“我的作品”中查看。',
  scene_point: 60,
  product_point: 120,
  fj_point: 10,
  chat_point: 1,
  gq_point: 5,
  is_gq: 1,
  need_buy_soft: 0,
  soft_content: '<p>开通后可购买套餐，制作商品视频与场景视频。</p>',
  soft_price: '99.00',
  ai_free_experience_count: 3,
  consumer_voucher_balance: '268.50',
  ai_image_config: { chat_point: 1 },
}))
