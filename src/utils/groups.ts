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
      // A row that lacks the field for its heading, such as a date, gets an empty heading.
    }
    groups.set(heading, [...(groups.get(heading) ?? []), row])
  }
  return [...groups]
}
