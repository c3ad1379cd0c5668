/** A post comes from the back office's editor as HTML, or from a member as it was typed: there "S<M" opens no tag. */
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
