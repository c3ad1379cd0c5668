import { expect, it } from 'vitest'
import { renderAnswer, withoutNotes } from './answer'

it.each([
  ['若 a<b 且 c>d', '若 a&lt;b 且 c&gt;d'],
  ['a<b and c>d, List<String>', 'a&lt;b and c&gt;d, List&lt;String&gt;'],
  [
    '一<span style="color: red">**二**</span><img src=x onerror=alert(1)>三',
    '<p>一<strong>二</strong>三</p>',
  ],
  ['用 `<b>` 加粗', '<code>&lt;b&gt;</code>'],
  ['```html\n<div>还在写', '&lt;div&gt;还在写'],
  ['见 https://example.com\n再见', '<a href="https://example.com">https://example.com</a><br>'],
  ['[店][1]\n\n好\n\n[1]: https://example.com', '<p><a href="https://example.com">店</a></p>'],
  ['题\n---\n文', '<h2>题</h2>'],
  ['2. 一\n2. 二\n   - 内\n2. 三', '</ol>\n<ol start="4">\n<li>三</li>'],
])('renders %j', (text, html) => expect(renderAnswer(text).join('')).toContain(html))

it.each(['文', '1. 一\n2. 二', '- 一\n\n- 二', '> 引', '| 甲 |\n|---|\n| 乙', '```\n码'])(
  'changes only the last block while %j grows',
  last => {
    const text = `# 题\n\n1. 一\n2. 二\n\n***\n${last}`
    const pieces = renderAnswer(text)
    const grown = renderAnswer(`${text}长`)
    expect(grown.at(-1)).toBe(pieces.at(-1)!.replace(/(?<=[文二引乙码])/, '长'))
    expect(grown.slice(0, -1)).toEqual(pieces.slice(0, -1))
  },
)

it("removes the assistant's notes from a stored answer", () => {
  expect(
    withoutNotes(
      '```json\n{}\n```\n> *Thought for 2s*\n> **Looking up** tea\n> 茶\n```js\n1\n```\n',
    ),
  ).toBe('> 茶\n```js\n1\n```')
})
