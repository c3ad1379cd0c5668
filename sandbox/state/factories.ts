import type { CatalogueGoods } from './goods'

export const factories = (
  [
    ['岚山食品工坊', '🍵', '杭州市', '12年', '3.2', '茶叶、零食'],
    ['栖木家居制造', '🪑', '宁波市', '8年', '12', '家居、日用'],
    ['云锦纺织', '🧵', '绍兴市', '21年', '6.5', '服饰、家纺'],
  ] as const
).map(([name, emoji, city_name, business_duration, area, goods_category], index) => ({
  id: index + 1,
  member_id: 801 + index,
  name,
  emoji,
  city_name,
  business_duration,
  area,
  goods_category,
}))

/**
 * Returns a filter for the goods of one factory. The shop's goods are distributed among the
 * factories; without a factory, all goods pass.
 */
export const isMadeBy =
  (member_id: unknown) =>
  ({ detail }: CatalogueGoods) => {
    const factory = factories[detail.goods.goods_id % factories.length]
    return !Number(member_id) || factory.member_id === Number(member_id)
  }
