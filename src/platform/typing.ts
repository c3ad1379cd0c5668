/**
 * Spaces and invisible characters, which copied numbers often contain, especially on iPhones. They
 * would use up the space in a field for eleven digits.
 */
const invisibleCharacters = /[\s\p{Cf}]/gu
const isMobileNumber = (text: string) => /^1[3-9]\d{9}$/.test(text)
/**
 * Removes spaces from a number. From a mobile number also removes the calling code and hyphens that
 * a phone's contacts add; a landline number keeps its hyphens. Full-width digits become normal
 * ones.
 */
function normalizeNumber(text: string): string {
  const number = text.normalize('NFKC').replace(invisibleCharacters, '')
  const mobileNumber = number.replace(/^\+86|-/g, '')
  return isMobileNumber(mobileNumber) ? mobileNumber : number
}
/**
 * Password fields, including those that currently display the password. Their input is never
 * normalised, because a password may contain spaces.
 */
const passwordFields = '[type=password], [autocomplete=new-password]'
/** Normalises a text if it is a number, and if the field is meant for such numbers. */
function normalizeFor(field: Element, text: string): string {
  const number = normalizeNumber(text)
  // Any text field may take a mobile number, for example as an account name. Other numbers are only
  // cleaned in number fields.
  const matchingFields = isMobileNumber(number)
    ? `input:not(${passwordFields})`
    : 'input[type=tel], input[inputmode=numeric]'
  return field.matches(matchingFields) ? number : text
}

/**
 * Cleans numbers that are pasted, or suggested by the on-screen keyboard. Handles `textInput`,
 * because on an iPhone, the text of `beforeinput` is already cut to the field's maximum length,
 * spaces included.
 */
function cleanInsertedText(event: Event) {
  const { data, target } = event as TextEvent
  const text = normalizeFor(target as Element, data)
  if (text === data) return
  event.preventDefault()
  // Insert the text as if it were typed, so that the page gets an `input` event and the member can
  // undo it.
  document.execCommand('insertText', false, text)
}
addEventListener('textInput', cleanInsertedText)

/** Cleans a field on `change`, which comes before the tap or key press that submits the form. */
function cleanField({ target }: Event) {
  const field = target as HTMLInputElement
  if (!field.matches(`input:not([type=file], ${passwordFields})`)) return
  // Remove the thin spaces that an iPhone leaves in pinyin that was not converted to characters.
  let text = normalizeFor(field, field.value).replaceAll('\u2006', '')
  const isSearch = field.matches('[enterkeyhint=search]')
  if (!isSearch) text = text.trim()
  // Names may contain a middle dot, which not every keyboard has: convert similar characters.
  const isName = field.placeholder.includes('姓名')
  if (isName) text = text.replace(/[•・‧]/g, '·')
  if (text === field.value) return
  field.value = text
  field.dispatchEvent(new Event('input', { bubbles: true }))
}
addEventListener('change', cleanField)
