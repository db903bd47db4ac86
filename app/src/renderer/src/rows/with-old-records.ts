/**
 * Each answer brings new records, also of what has not changed. With the old ones in their place, the rows of these need not be
 * drawn anew.
 */
export function withOldRecords<Item>(
  records: readonly Item[],
  before: readonly Item[],
  idOf: (record: Item) => string,
): readonly Item[] {
  const known = new Map(before.map((record) => [idOf(record), record]))
  return records.map((record) => {
    const old = known.get(idOf(record))
    return old !== undefined && JSON.stringify(old) === JSON.stringify(record) ? old : record
  })
}
