import { expect, it, vi } from 'vitest'
import { h, nextTick, shallowReactive } from 'vue'
import { see, waitUntilGone, tap, type } from '../../../tests/app'
import { runOnPage } from '../../../tests/hook'
import CitySelect from './city-select.vue'

const cityNames = ['厦门', '成都', '101城', '重庆', '长沙', '北京', '长春', '南京']
const cities = cityNames.map((name, id) => ({ id, name }))
const findCity = (name: string) => cities.find(city => city.name === name)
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

it('groups cities by pinyin initial, and keeps them when it receives an empty list', async () => {
  const props = renderCitySelect()
  await see('厦门')
  const groups = 'B 北京 C 长沙 长春 成都 重庆 N 南京 X 厦门 # 101城'
  expect(displayedGroups()).toBe(groups)
  expect(textsOf('.van-index-bar__index')).toBe('B C N X #')

  props.obtainCitys = []
  await nextTick()
  expect(displayedGroups()).toBe(groups)
  props.obtainCitys = [{ id: 9, name: '安庆' }]
  await nextTick()
  expect(displayedGroups()).toBe('A 安庆')
})

it('emits the original city object for a tap on a chip, in a group or in the search results', async () => {
  const { onCityClick, onReposition } = renderCitySelect()
  await tap(currentCity.name)
  expect(onCityClick.mock.lastCall![0]).toBe(currentCity)
  await tap(popularCity.name)
  expect(onCityClick.mock.lastCall![0]).toBe(popularCity)
  await tap('重庆')
  expect(onCityClick.mock.lastCall![0]).toBe(findCity('重庆'))

  // Search results replace the chips and the groups.
  await type('请输入城市名称', '京')
  for (const text of ['当前定位城市', '热门城市', '重庆']) await waitUntilGone(text)
  await see('北京')
  await tap('南京')
  expect(onCityClick.mock.lastCall![0]).toBe(findCity('南京'))
  expect(onCityClick).toHaveBeenCalledTimes(4)
  expect(onReposition).not.toHaveBeenCalled()
})

it('emits "reposition" for a tap on "重新定位"', async () => {
  const { onCityClick, onReposition } = renderCitySelect()
  await tap('重新定位')
  expect(onReposition).toHaveBeenCalledOnce()
  expect(onCityClick).not.toHaveBeenCalled()
})
