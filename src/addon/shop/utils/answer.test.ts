import { expect, it } from 'vitest'
import { renderAnswer, withoutNotes } from './answer'

it.each([
  ['若 a<b 且 c>d', '若 a&lt;b 且 c&gt;d'],
  ['a<b and c>d, List<String>', 'a&lt;b and c&gt;d, List&lt;String&gt;'],
  ['一<span style="color: red">**二**</span><img src=x onerror=alert(1)>三', '<p>一<strong>二</strong>三</p>'],
  ['用 `<b>` 加粗', '<code>&lt;b&gt;</code>'],
  ['```html\n<div>还在写', '&lt;div&gt;还在写'],
  ['见 https://example.com\n再见', '<a href="https://example.com">https://example.com</a><br>'],
])('renders %j', (text, html) => expect(renderAnswer(text)).toContain(html))

it('takes the notes out of a stored answer', () => {
  expect(withoutNotes('```json\n{}\n```\n> *Thought for 2s*\n> **Looking up** tea\n> 茶\n```js\n1\n```\n')).toBe('> 茶\n```js\n1\n```')
})
