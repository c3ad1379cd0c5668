import { pinyin } from 'pinyin-pro'

/** The whole name decides how its first character is read: 重庆 stands under C, 厦门 under X. */
const readingOf = (name: string) => pinyin(name, { toneType: 'none', type: 'array' })[0]?.toUpperCase() ?? ''

/** Records under the first letters of their names, A to Z and then "#"; names that begin alike keep their order. */
export function byFirstLetter<Item>(items: Item[], nameOf: (item: Item) => string): Map<string, Item[]> {
  const read = items.map(item => {
    const reading = readingOf(nameOf(item))
    const letter = /^[A-Z]/.test(reading) ? reading[0] : '#'
    return { item, letter, rank: letter === '#' ? '~' : `${reading} ${nameOf(item)[0]}` }
  })
  read.sort((a, b) => Number(a.rank > b.rank) - Number(a.rank < b.rank))
  const groups = new Map<string, Item[]>()
  for (const { item, letter } of read) groups.set(letter, [...(groups.get(letter) ?? []), item])
  return groups
}
