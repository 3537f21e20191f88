/** The groups that have rows, in the order given. Rows of any other group are left out. */
export function groupsInOrder<Row>(
  rows: readonly Row[],
  order: readonly string[],
  groupOf: (row: Row) => string,
): { group: string; members: Row[] }[] {
  return order
    .map((group) => ({ group, members: rows.filter((row) => groupOf(row) === group) }))
    .filter(({ members }) => members.length > 0);
}
