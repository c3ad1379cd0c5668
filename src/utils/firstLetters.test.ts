import { expect, it } from 'vitest'
import { groupByFirstLetter } from './firstLetters'

it('groups places by the first letter of their pinyin, and puts all others under "#"', () => {
  const expectedGroups = [
    ['A', ['abc', '阿坝', '安庆']],
    ['B', ['八公山', '蚌埠', '泊头', '亳州']],
    ['C', ['沧州', '长沙', '朝阳', '重庆']],
    ['D', ['大连', '东莞']],
    ['E', ['鄂州']],
    ['F', ['佛山']],
    ['G', ['甘孜']],
    ['H', ['哈密', '会昌']],
    ['J', ['鸡西', '九江']],
    ['K', ['KTV', '喀什']],
    ['L', ['拉萨', '乐山', '六安']],
    ['M', ['马鞍山']],
    ['N', ['那曲', '宁波']],
    ['P', ['番禺', '盘锦']],
    ['Q', ['七台河', '衢州']],
    ['R', ['日照']],
    ['S', ['三亚', '宿州']],
    ['T', ['塔城', '台州']],
    ['U', ['U城']],
    ['W', ['瓦房店', '武汉']],
    ['X', ['西安', '厦门']],
    ['Y', ['雅安', '铅山']],
    ['Z', ['枣庄', '长子']],
    ['#', ['101城', 'é']],
  ] as [string, string[]][]
  const places = expectedGroups.flatMap(([, names]) => names)
  expect([...groupByFirstLetter(places, name => name)]).toEqual(expectedGroups)
})
