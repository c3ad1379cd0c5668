/** Groups rows by their headings, and keeps their original order. */
export function groupRows<Row>(
  rows: Row[],
  headingOf: (row: Row) => string,
): [heading: string, rows: Row[]][] {
  const groups = new Map<string, Row[]>()
  for (const row of rows) {
    let heading = ''
    try {
      heading = headingOf(row)
    } catch {
      // The row lacks the field from which its heading is derived, e.g. a date: leave it empty.
    }
    groups.set(heading, [...(groups.get(heading) ?? []), row])
  }
  return [...groups]
}
