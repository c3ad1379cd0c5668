/** A phone number is often copied with blanks, which would fill a field of eleven signs too early. */
addEventListener('paste', event => {
  const text = event.clipboardData?.getData('text') ?? ''
  if (!/\s/.test(text) || !(event.target as Element).matches('input[type=tel]')) return
  event.preventDefault()
  // As if it were typed: the page hears of it, and it can be undone.
  document.execCommand('insertText', false, text.replace(/\s/g, ''))
})
