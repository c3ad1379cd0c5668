import { expect, it, vi } from 'vitest'
import { h, nextTick, shallowReactive } from 'vue'
import { see, waitUntilGone, tap, type } from '../../../tests/app'
import { runOnPage } from '../../../tests/hook'
import CitySelect from './city-select.vue'

const cityNames = ['厦门', '成都', '101城', '重庆', '长沙', '北京', '长春', '南京']
const cities = cityNames.map((name, id) => ({ id, name }))
const findCity = (name: string) => cities.find(city => city.name === name)!
const currentCity = { id: 20, name: '杭州' }
const popularCity = { id: 21, name: '三亚' }

/** Renders the cities. Returns the props, which the test can change. */
function renderCitySelect() {
  const props = shallowReactive({
    formatName: 'name',
    obtainCitys: cities,
    activeCity: currentCity,
    hotCity: [popularCity],
    onCityClick: vi.fn(),
    onReposition: vi.fn(),
  })
  return runOnPage(
    () => props,
    () => h(CitySelect, { ...props }),
  )
}
const textsOf = (selector: string) =>
  [...document.querySelectorAll(selector)].map(element => element.textContent!.trim()).join(' ')
/** The headings of the groups, each followed by its cities. */
const displayedGroups = () => textsOf('.van-index-anchor, .van-index-bar button')

const allGroups = 'B 北京 C 长沙 长春 成都 重庆 N 南京 X 厦门 # 101城'

it('groups cities by pinyin initial, and lists the initials beside them', async () => {
  renderCitySelect()
  await see('厦门')
  expect(displayedGroups()).toBe(allGroups)
  expect(textsOf('.van-index-bar__index')).toBe('B C N X #')
})

it('shows a new list of cities, but keeps the previous one if the new one is empty', async () => {
  const props = renderCitySelect()
  await see('厦门')
  props.obtainCitys = []
  await nextTick()
  expect(displayedGroups()).toBe(allGroups)
  props.obtainCitys = [{ id: 9, name: '安庆' }]
  await nextTick()
  expect(displayedGroups()).toBe('A 安庆')
})

it.each([
  { position: 'the chip of the current city', city: currentCity },
  { position: 'the chip of a popular city', city: popularCity },
  { position: 'a group', city: findCity('重庆') },
])('emits the original city object for a tap on a city in $position', async ({ city }) => {
  const { onCityClick } = renderCitySelect()
  await tap(city.name)
  expect(onCityClick).toHaveBeenCalledOnce()
  expect(onCityClick.mock.lastCall![0]).toBe(city)
})

it('replaces the chips and groups by the search results, which also emit the original city object', async () => {
  const { onCityClick } = renderCitySelect()
  await see('重庆')
  const termWithSpace = '京 '
  await type('请输入城市名称', termWithSpace)
  for (const text of ['当前定位城市', '热门城市', '重庆']) await waitUntilGone(text)
  await see('北京')
  await tap('南京')
  expect(onCityClick).toHaveBeenCalledOnce()
  expect(onCityClick.mock.lastCall![0]).toBe(findCity('南京'))
})

it('emits "reposition" instead of a city for a tap on "重新定位"', async () => {
  const { onCityClick, onReposition } = renderCitySelect()
  await tap('重新定位')
  expect(onReposition).toHaveBeenCalledOnce()
  expect(onCityClick).not.toHaveBeenCalled()
})
