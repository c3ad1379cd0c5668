/*
 * Describes the membership levels and their benefits. The benefits are display texts, so changing
 * one alters no price or points calculation here.
 */
import type { LevelDetail } from '../../src/api/membership'
import { picture } from '../pictures'

const benefit = (emoji: string, title: string, desc: string) => ({
  icon: picture('icon', emoji),
  title,
  desc,
})

/**
 * Ordered by rising `growth`, starting at 0. The demo members repeat the first level's ID and
 * name, so change them together.
 */
export const levels: LevelDetail[] = [
  {
    level_id: 1,
    level_name: '普通会员',
    growth: 0,
    benefits: [
      benefit('🪙', '购物返积分', '每消费1元得1积分'),
      benefit('🎂', '生日礼券', '生日当月送5元券'),
    ],
  },
  {
    level_id: 2,
    level_name: '黄金会员',
    growth: 1000,
    benefits: [
      benefit('🏷️', '会员折扣', '商品享95折'),
      benefit('🪙', '双倍积分', '每消费1元得2积分'),
      benefit('🎂', '生日礼券', '生日当月送20元券'),
    ],
  },
  {
    level_id: 3,
    level_name: '钻石会员',
    growth: 5000,
    benefits: [
      benefit('🏷️', '会员折扣', '商品享9折'),
      benefit('🪙', '三倍积分', '每消费1元得3积分'),
      benefit('🚚', '每月包邮', '每月送3张包邮券'),
      benefit('🎧', '专属客服', '优先接入人工服务'),
    ],
  },
]
