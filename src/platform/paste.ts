/** A number is often copied with blanks, and with an iPhone's invisible marks: they would fill a field of eleven signs. */
const blank = /[\s\p{Cf}]/gu
/** A phone's contacts add the calling code and hyphens to a mobile number; a landline keeps its own. */
function bare(text: string) {
  const number = text.replace(blank, '')
  const mobile = number.replace(/^\+86|-/g, '')
  return /^1[3-9]\d{9}$/.test(mobile) ? mobile : number
}
addEventListener('paste', event => {
  const text = event.clipboardData?.getData('text') ?? ''
  const number = bare(text)
  if (number === text || !(event.target as Element).matches('input[type=tel], input[inputmode=numeric]')) return
  event.preventDefault()
  // As if it were typed: the page hears of it, and it can be undone.
  document.execCommand('insertText', false, number)
})
