/** Rows that stand together under one heading, in the order in which they come. */
export function inGroups<Row>(
  rows: Row[],
  headingOf: (row: Row) => string,
): [heading: string, rows: Row[]][] {
  const groups = new Map<string, Row[]>()
  for (const row of rows) {
    let heading = ''
    try {
      heading = headingOf(row)
    } catch {
      // One without its day stands below none.
    }
    groups.set(heading, [...(groups.get(heading) ?? []), row])
  }
  return [...groups]
}
