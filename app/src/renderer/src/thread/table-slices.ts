import type { RichMessageCellView } from '#shared/views/rich-message.ts'
import { isShort, PASSAGE, sumOf } from './passages.ts'
import { linesOfRow, type TableRow } from './rich-lines.ts'

/** Rows of a long table, which are laid out without the others. */
export interface TableSlice {
  readonly rows: readonly TableRow[]
  readonly lines: number
  /** For each column, how many of the rows a cell reaches into from above. */
  readonly taken: readonly number[]
}

/** What has to have room in a column, in letters. */
export interface TableColumn {
  readonly longestWord: number
  readonly longestLine: number
}

export interface SlicedTable {
  readonly slices: readonly TableSlice[]
  readonly columns: readonly TableColumn[]
}

/** Null for a table that is laid out whole. */
export function slicedTable(rows: readonly TableRow[]): SlicedTable | null {
  if (isShort(sumOf(rows, linesOfRow))) return null
  const slices: { rows: TableRow[]; lines: number; cells: number; taken: number[] }[] = []
  const columns: TableColumn[] = []
  const spanning: SpanningCell[] = []
  /** For each column the first row that no cell from above reaches. */
  const free: number[] = []
  for (const [index, row] of rows.entries()) {
    let slice = slices.at(-1)
    // Each slice names all columns, so it has at least as many cells.
    if (!slice || (slice.lines >= PASSAGE && slice.cells >= free.length)) {
      slice = { rows: [], lines: 0, cells: 0, taken: free.map((end) => Math.max(0, end - index)) }
      slices.push(slice)
    }
    slice.rows.push(row)
    slice.lines += linesOfRow(row)
    slice.cells += row.cells.length
    let column = 0
    for (const cell of row.cells) {
      while (free[column] > index) column++
      const end = column + (cell.columns ?? 1)
      if (end === column + 1) columns[column] = withRoomFor(cell, columns[column])
      else spanning.push({ cell, column, end })
      for (; column < end; column++) free[column] = index + (cell.rows ?? 1)
    }
  }
  const alone = Array.from(free, (_, column) => columns[column] ?? NARROW)
  return { slices, columns: widenedFor(spanning, alone) }
}

interface SpanningCell {
  readonly cell: RichMessageCellView
  readonly column: number
  /** The first column behind it. */
  readonly end: number
}

/** The columns share what a cell that spans them needs beyond them: a whole letter may stand below a name and a time. */
function widenedFor(spanning: readonly SpanningCell[], columns: readonly TableColumn[]): TableColumn[] {
  const wide = [...columns]
  for (const { cell, column, end } of spanning) {
    const missing = withRoomFor(cell).longestLine - sumOf(wide.slice(column, end), ({ longestLine }) => longestLine)
    if (missing <= 0) continue
    for (let place = column; place < end; place++) {
      const { longestWord, longestLine } = wide[place]
      wide[place] = { longestWord, longestLine: longestLine + Math.ceil(missing / (end - column)) }
    }
  }
  return wide
}

const NARROW: TableColumn = { longestWord: 1, longestLine: 1 }

/** A longer word is broken. */
const MOST_LETTERS = 30

/** As wide as a thumbnail. A larger picture is drawn as small. */
const PICTURE = 'x'.repeat(20)

function withRoomFor({ spans }: RichMessageCellView, { longestWord, longestLine } = NARROW): TableColumn {
  const text = spans.map((span) => (span.kind !== 'image' ? span.text : span.src ? PICTURE : span.alt)).join('')
  const longest = (border: RegExp) => text.split(border).reduce((most, part) => Math.max(most, part.length), 0)
  return {
    longestWord: Math.max(longestWord, Math.min(longest(/\s/), MOST_LETTERS)),
    longestLine: Math.max(longestLine, longest(/\n/)),
  }
}
