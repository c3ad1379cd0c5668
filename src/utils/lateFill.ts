import { deepClone } from './text'

/** As JSON, without the difference between nothing and an empty text. */
const written = (value: unknown) => JSON.stringify(value ?? '')
const isEmpty = (value: unknown) => ['""', '[]', '{}'].includes(written(value))

/**
 * What comes late fills only the fields that are still as they were when it was asked for, and never empties one. Called
 * before the request; what it gives takes the answer:
 *
 *   const fill = lateFill(form)
 *   fill(await readLicence(path))
 *
 * One of the `joined` fields that has changed keeps them all: what is valid for ever has no end date.
 */
export function lateFill<Form extends object>(form: Form, joined: (keyof Form)[] = []) {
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
