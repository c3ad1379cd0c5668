import fc from 'fast-check'
import { expect, it } from 'vitest'
import { h, nextTick, onMounted, reactive, useTemplateRef } from 'vue'
import type { GoodsDetail, GoodsSku } from '@/api/goods'
import { selectSku } from '@/utils/goods'
import { runOnPage } from '../../../tests/hook'
import GoodsSkuPopup from './goods-sku-popup.vue'

const specificationNames = ['颜色', '尺码', '袖长']
const specificationValues = ['大', '中', '小']
const anyValue = fc.constantFrom(...specificationValues)

interface Goods {
  /** Stock of each variant. The key contains its values: "大,小". Some combinations are missing. */
  stocks: Record<string, number>
  limits: { is_limit: number; max_buy: number; min_buy: number }
}
/** Goods with one to three specifications. */
const randomGoods: fc.Arbitrary<Goods> = fc.record({
  stocks: fc.integer({ min: 1, max: specificationNames.length }).chain(count => {
    const variant = fc.array(anyValue, { minLength: count, maxLength: count })
    return fc.dictionary(
      variant.map(values => values.join()),
      fc.constantFrom(0, 1, 2, 5),
      { minKeys: 1 },
    )
  }),
  limits: fc.record({
    is_limit: fc.constantFrom(0, 1),
    max_buy: fc.constantFrom(0, 1, 3),
    min_buy: fc.constantFrom(0, 1, 2),
  }),
})

/** Creates the record of the goods. Each variant has another price: 0.50, 1.50 … */
function createDetail({ stocks, limits }: Goods): GoodsDetail {
  const skuList = Object.entries(stocks).map(([sku_spec_format, stock], index) => ({
    sku_id: index,
    sku_spec_format,
    price: `${index}.50`,
    stock,
  })) as GoodsSku[]
  const specificationCount = skuList[0].sku_spec_format.split(',').length
  const goodsSpec = specificationNames
    .slice(0, specificationCount)
    .map(spec_name => ({ spec_name, spec_values: specificationValues }))
  const goods = { status: 1, ...limits } as GoodsDetail['goods']
  return reactive({ ...skuList[0], goods, skuList, goodsSpec } as GoodsDetail)
}

/** Opens the popup for these goods. Adds the orders that it starts to `orders`. */
async function openPopup(detail: GoodsDetail, orders: { sku_id: number; num: number }[]) {
  const page = runOnPage(
    () => {
      const popup = useTemplateRef<InstanceType<typeof GoodsSkuPopup>>('popup')
      onMounted(() => popup.value!.open('buy_now'))
      return {}
    },
    () =>
      h(GoodsSkuPopup, {
        ref: 'popup',
        goodsDetail: detail,
        startOrder: order => orders.push(order),
        onChange: sku_id => selectSku(detail, sku_id),
      }),
  )
  await nextTick()
  return page
}

async function tap(button?: HTMLElement | null) {
  button?.click()
  await nextTick()
}
/** Taps a value of a specification. Does nothing if the goods do not have it. */
function tapValue(specificationIndex: number, value: string) {
  const section = document.querySelectorAll('section')[specificationIndex]
  const buttons = section?.querySelectorAll('button') ?? []
  return tap([...buttons].find(({ textContent }) => textContent.trim() === value))
}
const addPiece = () => tap(document.querySelector<HTMLElement>('.van-stepper__plus'))
const buy = () => tap(document.querySelector<HTMLElement>('footer button'))

const randomTaps = fc.array(
  fc.oneof(
    fc.record({ specification: fc.nat(specificationNames.length - 1), value: anyValue }),
    fc.constant('add a piece' as const),
  ),
  { maxLength: 8 },
)

it('sells every variant in stock, at its price, in the quantity on the screen', async () => {
  const property = fc.asyncProperty(
    randomGoods,
    fc.nat(),
    randomTaps,
    async (goods, wantedNumber, taps) => {
      const detail = createDetail(goods)
      const availableVariants = detail.skuList.filter(({ stock }) => stock > 0)
      fc.pre(availableVariants.length > 0)
      const wanted = availableVariants[wantedNumber % availableVariants.length]

      const orders: { sku_id: number; num: number }[] = []
      const page = await openPopup(detail, orders)
      for (const event of taps) {
        if (event === 'add a piece') await addPiece()
        else await tapValue(event.specification, event.value)
      }
      // Whatever was selected before, the member gets a variant by tapping its values from top to
      // bottom.
      for (const [specification, value] of wanted.sku_spec_format.split(',').entries())
        await tapValue(specification, value)

      expect(document.body.textContent).toContain(`￥${wanted.price}`)

      const num = Number(document.querySelector('input')!.value)
      const { is_limit, max_buy, min_buy } = goods.limits
      const maximum = is_limit && max_buy ? Math.min(max_buy, wanted.stock) : wanted.stock
      expect(num).toBeLessThanOrEqual(maximum)
      expect(num).toBeGreaterThanOrEqual(Math.min(min_buy || 1, maximum))

      await buy()
      expect(orders).toEqual([{ sku_id: wanted.sku_id, num }])
      page.close()
    },
  )
  // To search for rare faults, increase `numRuns` and remove `seed`.
  await fc.assert(property, { numRuns: 300, seed: 1 })
})
