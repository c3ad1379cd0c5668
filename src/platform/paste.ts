/** A phone number is often copied with blanks, and with an iPhone's invisible marks: they would fill a field of eleven signs. */
const blank = /[\s\p{Cf}]/gu
addEventListener('paste', event => {
  const text = event.clipboardData?.getData('text') ?? ''
  if (text.search(blank) < 0 || !(event.target as Element).matches('input[type=tel]')) return
  event.preventDefault()
  // As if it were typed: the page hears of it, and it can be undone.
  document.execCommand('insertText', false, text.replace(blank, ''))
})
