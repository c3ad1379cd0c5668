/**
 * Spaces and invisible characters, which copied numbers often contain, especially on iPhones. They
 * would use up the space in a field for eleven digits.
 */
const blank = /[\s\p{Cf}]/gu
const isMobile = (text: string) => /^1[3-9]\d{9}$/.test(text)
/**
 * Removes spaces from a number. From a mobile number also removes the calling code and hyphens that
 * a phone's contacts add; a landline number keeps its hyphens. Full-width digits become normal
 * ones.
 */
function bare(text: string) {
  const number = text.normalize('NFKC').replace(blank, '')
  const mobile = number.replace(/^\+86|-/g, '')
  return isMobile(mobile) ? mobile : number
}
/**
 * Password fields, even while the password is visible. A password may contain spaces, so it is
 * never changed.
 */
const password = '[type=password], [autocomplete=new-password]'
function fitting(field: Element, text: string) {
  const number = bare(text)
  // Any text field may take a mobile number, for example as an account name. Other numbers are only
  // cleaned in number fields.
  const fields = isMobile(number)
    ? `input:not(${password})`
    : 'input[type=tel], input[inputmode=numeric]'
  return field.matches(fields) ? number : text
}

// Clean numbers that are pasted, or suggested by the on-screen keyboard. On an iPhone `beforeinput`
// cannot be used: its text is already cut to the field's maximum length.
addEventListener('textInput', event => {
  const { data, target } = event as TextEvent
  const text = fitting(target as Element, data)
  if (text === data) return
  event.preventDefault()
  // Insert the text as if it were typed, so that the page gets an `input` event and the member can
  // undo it.
  document.execCommand('insertText', false, text)
})

// Clean the field on `change`, which comes before the tap or key press that submits the form.
addEventListener('change', ({ target }) => {
  const field = target as HTMLInputElement
  if (!field.matches(`input:not([type=file], ${password})`)) return
  // An iPhone leaves thin spaces between the letters of an unfinished word.
  let text = fitting(field, field.value).replaceAll('\u2006', '')
  if (!field.matches('[enterkeyhint=search]')) text = text.trim()
  // Names may contain a middle dot, which not every keyboard has: convert similar characters.
  if (field.placeholder.includes('姓名')) text = text.replace(/[•・‧]/g, '·')
  if (text === field.value) return
  field.value = text
  field.dispatchEvent(new Event('input', { bubbles: true }))
})
