/**
 * Known tag names. Posts from the back office are HTML, but those of members are plain text, in
 * which "S<M" does not start a tag.
 */
const names =
  'a|b|blockquote|br|div|em|font|h[1-6]|hr|i|iframe|img|li|ol|p|s|script|section|source|span|strong|style|sub|sup|table|tbody|t[dhr]|thead|u|ul|video'
const attribute = String.raw`\s+[\w:-]+(?:\s*=\s*(?:"[^"]*"|'[^']*'|[^\s"'>]+))?`
const tag = String.raw`</?(?:${names})(?:${attribute})*\s*/?>`

export const postHtml = (content?: string | null) =>
  (content ?? '').replace(
    new RegExp(String.raw`(${tag}|&#?\w+;)|[<&]`, 'gi'),
    (sign, markup) => markup ?? (sign === '<' ? '&lt;' : '&amp;'),
  )

export const postText = (content?: string | null) =>
  (content ?? '').replace(new RegExp(tag, 'gi'), '')
