import type { RichMessageCell, RichMessageRow } from './rich-message-types.ts'

/** A cell where a browser would put it. The ends are the first row and column behind it. */
interface Placed {
  readonly cell: RichMessageCell
  readonly row: number
  readonly column: number
  readonly endRow: number
  readonly endColumn: number
}

/** Further right no cell spans others. Each row looks at all that reach into it from above. */
const SPANNING_COLUMNS = 100

/**
 * The rows of a sender's table, whose cells stay below their headings. Rows and columns in which nothing begins only kept
 * a distance, and are gone.
 */
export function filledRows(rows: readonly RichMessageRow[]): RichMessageRow[] {
  const grid = placedRows(rows)
  const filled = grid.flat().filter(({ cell }) => cell.spans.length > 0)
  const rowsBefore = countBefore(filled.map(({ row }) => row))
  const columnsBefore = countBefore(filled.map(({ column }) => column))
  return grid
    .filter((_, row) => rowsBefore(row + 1) > rowsBefore(row))
    .map((cells) => ({
      cells: cells.flatMap(({ cell: { header, spans }, row, endRow, column, endColumn }) => {
        const height = rowsBefore(endRow) - rowsBefore(row)
        const width = columnsBefore(endColumn) - columnsBefore(column)
        if (width === 0) return []
        return { header, spans, ...(width > 1 && { columns: width }), ...(height > 1 && { rows: height }) }
      }),
    }))
}

function placedRows(rows: readonly RichMessageRow[]): Placed[][] {
  /** For each column the first row that no cell from above reaches. */
  const free: number[] = []
  return rows.map(({ cells }, row) => {
    let column = 0
    return cells.map((cell) => {
      while (free[column] > row) column++
      const start = column
      const { columns = 1, rows = 1 } = start < SPANNING_COLUMNS ? cell : {}
      const endColumn = start + Math.min(columns, SPANNING_COLUMNS)
      for (; column < endColumn; column++) free[column] = row + rows
      return { cell, row, column: start, endRow: row + rows, endColumn }
    })
  })
}

/** Gives how many of the places lie before another one. */
function countBefore(places: readonly number[]): (end: number) => number {
  const isOne: boolean[] = []
  for (const place of places) isOne[place] = true
  const counts = [0]
  for (const [place, is] of isOne.entries()) counts.push(counts[place] + (is ? 1 : 0))
  return (end) => counts[Math.min(end, isOne.length)]
}
