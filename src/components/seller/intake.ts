import { nextTick, type Component } from 'vue'
import type { uploadFile } from '@/api/file'
import type { AreaChoice, AreaSource } from '@/api/area'
import type { Bank } from '@/api/sellerBanks'
import { usePage } from '@/platform/page'
import { check, type Rule } from '@/utils/rules'

// A merchant's form is a table of rows: `intake-row` draws one, `lacking` checks them.

export interface Option {
  value: string | number
  label: string
}
type Field<Form> = keyof Form & string

export interface PictureSlot<Form> {
  field: Field<Form>
  /** These go to `picture-field`. With a `sample` the slot is as wide as a card. */
  max?: number
  title?: string
  sample?: string
  albumOnly?: boolean
  /** Has the server read the picture, and gives the fields that it fills. */
  recognise?(path: string): Promise<Partial<Form>>
  joined?: Field<Form>[]
}

type Control<Form> =
  | {
      kind: 'text'
      field: Field<Form>
      type?: 'number' | 'digit' | 'tel' | 'textarea'
      unit?: string
    }
  | { kind: 'date' | 'time'; field: Field<Form> }
  /** With `others`, the last option stands for every value that no option has. */
  | {
      kind: 'radio'
      field: Field<Form>
      options: Option[]
      others?: boolean
      vertical?: boolean
      barred?(form: Form): unknown
    }
  /** `name` keeps the chosen option's label. */
  | { kind: 'list'; field: Field<Form>; name?: Field<Form>; options(): Option[] }
  | {
      kind: 'region'
      source: AreaSource
      depth?: 2
      fields: { [Level in keyof AreaChoice]: [name: Field<Form>, id?: Field<Form>] }
      none: 0 | ''
    }
  | {
      kind: 'bank'
      name: Field<Form>
      code?: Field<Form>
      search(form: Form, keyword: string): Promise<Bank[]>
      needs?(form: Form): Rule[]
      within?: Field<Form>[]
      /** These go to `bank-lookup`. */
      lookup?: { title?: string; empty?: string; searches?: 'never' }
    }
  | {
      kind: 'pictures'
      slots: PictureSlot<Form>[]
      upload: typeof uploadFile
      lockedText?: string
      hint?: string
      example?: string
    }
  /** A line of the area's own, which is given `form`, `label`, `placeholder`, `required` and `locked`. */
  | { kind: 'own'; is: Component; fields: Field<Form>[] }

export type Row<Form> = Control<Form> & {
  label: string
  placeholder?: string
  shown?(form: Form): unknown
  /** Any other row carries the star, and must be filled while it is shown. */
  optional?: boolean
  /** Carries no star, and must be filled all the same. */
  starless?: boolean
}

function neededBy<Form>(row: Row<Form>): (keyof Form)[] {
  switch (row.kind) {
    case 'radio':
      return []
    // The server may not offer any yet.
    case 'list':
      return row.options().length ? [row.field] : []
    // Where a level that the region does not have stays empty, only the province tells.
    case 'region':
      return (row.none === '' ? [row.fields.province!] : Object.values(row.fields)).map(
        ([name, id]) => id ?? name,
      )
    case 'bank':
      return row.code ? [row.name, row.code] : [row.name]
    case 'pictures':
      return row.slots.map(({ field }) => field)
    case 'own':
      return row.fields
    default:
      return [row.field]
  }
}

export const isShown = <Form>(row: Row<Form>, form: Form) => !row.shown || !!row.shown(form)

/** The rows that still have to be filled. */
export const lacking = <Form>(rows: Row<Form>[], form: Form) =>
  rows.filter(
    row => !row.optional && isShown(row, form) && neededBy(row).some(field => form[field] === ''),
  )

/** Where each row stands on its page. */
export const rowElements = new WeakMap<object, HTMLElement>()

const controls = 'input, textarea, button, [tabindex="0"]'
/** Brings a refused line into view, clear of the message, and gives the focus to what is missing: that opens nothing. */
function showLine(line?: HTMLElement | null, part = line) {
  line?.style.setProperty('scroll-margin-top', 'calc(var(--rpx) * 240)')
  line?.scrollIntoView?.({ block: 'start' })
  const control = part?.matches(controls) ? part : part?.querySelector<HTMLElement>(controls)
  control?.focus({ preventScroll: true })
}

export async function showRow<Form>(row: Row<Form>, form: Form) {
  // Its tab may just have been opened.
  await nextTick()
  const element = rowElements.get(row)
  const part = neededBy(row).find(field => form[field] === '')
  showLine(
    element,
    element?.querySelector<HTMLElement>(`[data-field="${String(part)}"]`) ?? element,
  )
}

/** The check of a form without such a table, for some fields or all: what must be filled names its field as `data-field`. */
export function useFilled<Form extends object>(form: Form, refusal = '请输入完整信息') {
  const page = usePage()
  return (...fields: (keyof Form & string)[]) => {
    const missing = (fields.length ? fields : Object.keys(form)).find(
      field => !String(form[field as keyof Form] ?? '').trim(),
    )
    if (missing) showLine(page.scroller?.querySelector<HTMLElement>(`[data-field="${missing}"]`))
    return check([!missing, refusal])
  }
}

/** What a stored record has for the fields of a form. */
export const storedFields = <Form extends object>(form: Form, record: Record<string, unknown>) =>
  Object.fromEntries(
    Object.keys(form).flatMap(field =>
      (record[field] ?? '') === '' ? [] : [[field, record[field]]],
    ),
  ) as Partial<Form>

/** `YYYY-MM-DD`, read from the digits so that no time zone shifts the day. A text without a date ("长期") stays as it is. */
export function asDate(value: unknown) {
  const text = String(value ?? '')
  const parts =
    /^\s*(\d{4})(\d\d)(\d\d)\s*$/.exec(text) ?? /^\s*(\d{4})\D+(\d\d?)\D+(\d\d?)(?!\d)/.exec(text)
  return parts ? `${parts[1]}-${parts[2].padStart(2, '0')}-${parts[3].padStart(2, '0')}` : text
}

export const optionsOf = (values: Record<string, Option['value']>): Option[] =>
  Object.entries(values).map(([label, value]) => ({ label, value }))
