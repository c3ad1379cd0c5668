import { expect, it } from 'vitest'
import { postHtml, postText } from './postText'

it.each([
  ['尺码 S<M 都合适', '尺码 S&lt;M 都合适', '尺码 S<M 都合适'],
  ['a<b 且 c>d&copy=1', 'a&lt;b 且 c>d&amp;copy=1', 'a<b 且 c>d&copy=1'],
  ['<p>S<M<img src="a?b&c"/></p>', '<p>S&lt;M<img src="a?b&c"/></p>', 'S<M'],
  [null, '', ''],
])('distinguishes typed text from markup in %s', (content, html, text) => {
  expect([postHtml(content), postText(content)]).toEqual([html, text])
})
