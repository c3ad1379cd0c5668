import { deepClone } from './text'

/** Returns a value as JSON, to compare it. A missing value counts as an empty text. */
const written = (value: unknown) => JSON.stringify(value ?? '')
const isEmpty = (value: unknown) => ['""', '[]', '{}'].includes(written(value))

/**
 * Fills a form from a response without overwriting changes that the member has made since the
 * request, and never empties a field. Call it before the request, and the function that it returns
 * with the response:
 *
 *   const fill = trackUntouchedFields(form)
 *   fill(await readLicence(path))
 *
 * If one of the `joined` fields has changed, all of them stay as they are. For example, a licence
 * that is valid for ever has no end date.
 */
export function trackUntouchedFields<Form extends object>(form: Form, joined: (keyof Form)[] = []) {
  const before = deepClone({ ...form })
  const isSame = (field: keyof Form) => written(form[field]) === written(before[field])
  return (found: Partial<Form>) => {
    const kept = joined.every(isSame) ? [] : joined
    for (const field of Object.keys(found) as (keyof Form)[]) {
      if (!isEmpty(found[field]) && isSame(field) && !kept.includes(field))
        form[field] = found[field]!
    }
  }
}
