/** A number is often copied with blanks, and with an iPhone's invisible marks: they would fill a field of eleven signs. */
const blank = /[\s\p{Cf}]/gu
const isMobile = (text: string) => /^1[3-9]\d{9}$/.test(text)
/** A phone's contacts add the calling code and hyphens to a mobile number; a landline keeps its own. */
function bare(text: string) {
  const number = text.replace(blank, '')
  const mobile = number.replace(/^\+86|-/g, '')
  return isMobile(mobile) ? mobile : number
}
addEventListener('paste', event => {
  const text = event.clipboardData?.getData('text') ?? ''
  const number = bare(text)
  // An account may be a mobile number, too, though its field takes any text.
  const fields = isMobile(number) ? 'input:not([type=password])' : 'input[type=tel], input[inputmode=numeric]'
  if (number === text || !(event.target as Element).matches(fields)) return
  event.preventDefault()
  // As if it were typed: the page hears of it, and it can be undone.
  document.execCommand('insertText', false, number)
})
