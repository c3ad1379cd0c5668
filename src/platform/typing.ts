/** A number is often copied with blanks, and with an iPhone's invisible marks: they would fill a field of eleven signs. */
const blank = /[\s\p{Cf}]/gu
const isMobile = (text: string) => /^1[3-9]\d{9}$/.test(text)
/** A phone's contacts add the calling code and hyphens to a mobile number; a landline keeps its own. Full-width digits count, too. */
function bare(text: string) {
  const number = text.normalize('NFKC').replace(blank, '')
  const mobile = number.replace(/^\+86|-/g, '')
  return isMobile(mobile) ? mobile : number
}
/** It may hold any blank, also while it is shown. */
const password = '[type=password], [autocomplete=new-password]'
function fitting(field: Element, text: string) {
  const number = bare(text)
  // An account may be a mobile number, too, though its field takes any text.
  const fields = isMobile(number)
    ? `input:not(${password})`
    : 'input[type=tel], input[inputmode=numeric]'
  return field.matches(fields) ? number : text
}

// Pasted, or offered by the keyboard above its keys. On an iPhone `beforeinput` only has what the field's limit has left of it.
addEventListener('textInput', event => {
  const { data, target } = event as TextEvent
  const text = fitting(target as Element, data)
  if (text === data) return
  event.preventDefault()
  // As if it were typed: the page hears of it, and it can be undone.
  document.execCommand('insertText', false, text)
})

// It comes before the tap or the key that sends the form.
addEventListener('change', ({ target }) => {
  const field = target as HTMLInputElement
  if (!field.matches(`input:not([type=file], ${password})`)) return
  // An iPhone leaves thin blanks between the letters of a word that was not finished.
  let text = fitting(field, field.value).replaceAll('\u2006', '')
  if (!field.matches('[enterkeyhint=search]')) text = text.trim()
  // Not every keyboard has the dot that stands in names.
  if (field.placeholder.includes('姓名')) text = text.replace(/[•・‧]/g, '·')
  if (text === field.value) return
  field.value = text
  field.dispatchEvent(new Event('input', { bubbles: true }))
})
