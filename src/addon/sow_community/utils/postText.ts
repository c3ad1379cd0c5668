/**
 * Names of the HTML tags that are recognised in posts. Posts from the back office are HTML, but
 * posts of members are plain text, in which "S<M" does not start a tag.
 */
const tagNames =
  'a|b|blockquote|br|div|em|font|h[1-6]|hr|i|iframe|img|li|ol|p|s|script|section|source|span|strong|style|sub|sup|table|tbody|t[dhr]|thead|u|ul|video'
const attribute = String.raw`\s+[\w:-]+(?:\s*=\s*(?:"[^"]*"|'[^']*'|[^\s"'>]+))?`
const tag = String.raw`</?(?:${tagNames})(?:${attribute})*\s*/?>`
const entity = String.raw`&#?\w+;`

/**
 * Returns the content of a post as HTML: keeps its HTML tags and entities, and escapes any other
 * "<" and "&".
 */
export const postHtml = (content?: string | null) =>
  (content ?? '').replace(
    new RegExp(`(${tag}|${entity})|[<&]`, 'gi'),
    (match, markup?: string) => markup ?? (match === '<' ? '&lt;' : '&amp;'),
  )

/** Returns the content of a post as plain text, without HTML tags. */
export const postText = (content?: string | null) =>
  (content ?? '').replace(new RegExp(tag, 'gi'), '')
