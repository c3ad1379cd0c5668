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
 */
export function lateFill<Form extends object>(form: Form) {
  const before = deepClone({ ...form })
  return (found: Partial<Form>) => {
    for (const field of Object.keys(found) as (keyof Form)[]) {
      if (!isEmpty(found[field]) && written(form[field]) === written(before[field])) form[field] = found[field]!
    }
  }
}
