import { expect, it, vi } from 'vitest'
import { h, nextTick, shallowReactive } from 'vue'
import { see, waitUntilGone, tap, type } from '../../../tests/app'
import { runOnPage } from '../../../tests/hook'
import CitySelect from './city-select.vue'

const cities = ['厦门', '成都', '101城', '重庆', '长沙', '北京', '长春', '南京'].map(
  (name, id) => ({ id, name }),
)
const texts = (selector: string) =>
  [...document.querySelectorAll(selector)].map(one => one.textContent!.trim()).join(' ')
function draw() {
  const props = shallowReactive({
    formatName: 'name',
    obtainCitys: cities,
    activeCity: { id: 20, name: '杭州' },
    hotCity: [{ id: 21, name: '三亚' }],
    onCityClick: vi.fn(),
    onReposition: vi.fn(),
  })
  return runOnPage(
    () => props,
    () => h(CitySelect, { ...props }),
  )
}

it('groups cities by pinyin initial, and keeps them when it receives an empty list', async () => {
  const props = draw()
  await see('厦门')
  props.obtainCitys = []
  await nextTick()
  expect(texts('.van-index-anchor, .van-index-bar button')).toBe(
    'B 北京 C 长沙 长春 成都 重庆 N 南京 X 厦门 # 101城',
  )
  expect(texts('.van-index-bar__index')).toBe('B C N X #')
  props.obtainCitys = [{ id: 9, name: '安庆' }]
  await nextTick()
  expect(texts('.van-index-anchor, .van-index-bar button')).toBe('A 安庆')
})

it('emits the original city object for a tap on a chip, in a group or in the search results', async () => {
  const { onCityClick, onReposition, activeCity, hotCity } = draw()
  for (const text of ['杭州', '三亚', '重庆', '重新定位']) await tap(text)
  await type('请输入城市名称', '京')
  for (const text of ['当前定位城市', '热门城市', '重庆']) await waitUntilGone(text)
  await see('北京')
  await tap('南京')
  ;[activeCity, hotCity[0], cities[3], cities[7]].forEach((city, at) =>
    expect(onCityClick.mock.calls[at][0]).toBe(city),
  )
  expect(onReposition).toHaveBeenCalledOnce()
})
