import fc from 'fast-check'
import { expect, it, vi } from 'vitest'
import { h, nextTick } from 'vue'
import { emit, topPage } from '@/platform/pages'
import { openPage } from '@/utils/navigation'
import { flushPromises, runOnPage } from '../../../../../tests/hook'
import { getPerformanceTickLine, type PerformanceDetail } from '../../api'
import { loadChosenShow } from '../../utils/chosenShow'
import ShowPage from './index.vue'

vi.mock('@/utils/navigation')
vi.mock('../../api')
vi.mock('../../utils/chosenShow')

const sessionNames = ['首场', '中场', '末场']
const categoryNames = ['看台', '内场']

/** Total prices, keyed by session, price category and number of tickets. */
type Offers = Record<string, Record<string, Record<string, number>>>
const anySubset = { requiredKeys: [] }
const category = fc.dictionary(fc.constantFrom('1', '2', '3', '4', '6'), fc.integer({ min: 1 }))
const session = fc.record({ 看台: category, 内场: category }, anySubset)
const randomOffers = fc.record(
  { 首场: session, 中场: session, 末场: session },
  anySubset,
) as fc.Arbitrary<Offers>

const toSessions = (offers: Offers) =>
  Object.entries(offers).map(([sessionName, categories]) => ({
    id: sessionName,
    name: sessionName,
    sessionTime: '',
    ticketFaceList: Object.entries(categories).map(([categoryName, totals]) => ({
      id: categoryName,
      name: categoryName,
      facePrice: '',
      sellInfoList: Object.entries(totals).map(([qty, payAmount]) => ({
        qty,
        payAmount,
        quotationId: qty,
        issuanceType: 2,
      })),
    })),
  }))

/** Offers that the server sends at present. */
let offers: Offers = {}
async function openShow(firstOffers: Offers) {
  offers = firstOffers
  vi.mocked(loadChosenShow).mockResolvedValue({ data: { id: 1 } as PerformanceDetail })
  vi.mocked(getPerformanceTickLine).mockImplementation(async () => ({
    code: 1,
    msg: '',
    data: { sessionList: toSessions(offers) },
  }))
  const page = runOnPage(
    () => ({}),
    () => h(ShowPage),
  )
  await returnToPage()
  document.querySelector<HTMLElement>('.van-button')!.click()
  await flushPromises()
  return page
}
function returnToPage() {
  emit(topPage()!, 'show')
  return flushPromises()
}

const findInSheet = (selector: string) => [
  ...document.querySelectorAll<HTMLElement>(`.van-popup ${selector}`),
]
async function tap(name: string) {
  const isNamed = (button: HTMLElement) =>
    button.getAttribute('aria-label') === name || button.textContent.trim() === name
  findInSheet('button').find(isNamed)?.click()
  await nextTick()
}
/** Reads the selected session and price category from the screen. */
const readSelection = () =>
  findInSheet('[aria-selected=true], [aria-checked=true]').map(({ textContent }) =>
    textContent.trim(),
  )
const readQuantity = () => findInSheet('output')[0].textContent

const randomEvents = fc.array(
  fc.oneof(
    fc.constantFrom(...sessionNames, ...categoryNames, '增加', '减少', '确定'),
    fc.record({ newOffers: randomOffers }),
  ),
  { maxLength: 15 },
)

it('orders only tickets that the member has selected, and sells every offer', async () => {
  const property = fc.asyncProperty(randomOffers, randomEvents, fc.nat(), checkOrders)
  // To search for rare faults, increase `numRuns` and remove `seed`.
  await fc.assert(property, { numRuns: 150, seed: 1 })
})

async function checkOrders(
  firstOffers: Offers,
  events: (string | { newOffers: Offers })[],
  wantedNumber: number,
) {
  const page = await openShow(firstOffers)
  /** Session and price category that the member has seen as selected. */
  let selection: string[] = []
  function updateSelection() {
    const selected = readSelection()
    const isComplete = selected.length === 2
    if (isComplete) selection = selected
  }
  updateSelection()

  /**
   * Taps "确定". Returns whether the order form opens, and checks that it opens for the selected
   * tickets.
   */
  async function order() {
    vi.mocked(openPage).mockClear()
    await tap('确定')
    const param = vi.mocked(openPage).mock.lastCall?.[0].param
    if (!param) return false
    const [sessionName, categoryName] = selection
    const quantity = readQuantity()
    expect(param).toMatchObject({
      session_id: sessionName,
      ticket_id: categoryName,
      quantity: Number(quantity),
      money: offers[sessionName][categoryName][quantity],
    })
    return true
  }

  for (const event of events) {
    if (event === '确定') await order()
    else if (typeof event === 'string') {
      await tap(event)
      updateSelection()
    } else {
      offers = event.newOffers
      await returnToPage()
      // The page selects tickets only if none were selected before. Otherwise, the next tap must not
      // order others.
      if (!selection.length) updateSelection()
      await order()
    }
  }

  // Whatever was selected before, the member can order each offer.
  const allOffers = Object.entries(offers).flatMap(([sessionName, categories]) =>
    Object.entries(categories).flatMap(([categoryName, totals]) =>
      Object.keys(totals).map(quantity => ({ sessionName, categoryName, quantity })),
    ),
  )
  if (allOffers.length) {
    const { sessionName, categoryName, quantity } = allOffers[wantedNumber % allOffers.length]
    await tap(sessionName)
    await tap(categoryName)
    updateSelection()
    const button = Number(readQuantity()) > Number(quantity) ? '减少' : '增加'
    for (let taps = 0; taps < 5 && readQuantity() !== quantity; taps++) await tap(button)
    expect(readQuantity()).toBe(quantity)
    expect(await order()).toBe(true)
  }
  page.close()
}
