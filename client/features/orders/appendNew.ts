/** A list that shifts between two pages repeats rows; each stays where it came first. */
export function appendNew<Row extends { id: string | number }>(
  held: readonly Row[],
  page: readonly Row[],
): Row[] {
  const rows = new Map(held.map((row) => [row.id, row]))
  for (const row of page) if (!rows.has(row.id)) rows.set(row.id, row)
  return [...rows.values()]
}
