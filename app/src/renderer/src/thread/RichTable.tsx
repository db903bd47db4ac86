import { inOrder } from './in-order.tsx'
import { heightOf } from './in-passages.tsx'
import { sumOf } from './passages.ts'
import { RichSpans } from './RichSpans.tsx'
import type { TableRow } from './rich-lines.ts'
import { slicedTable, type TableColumn, type TableSlice } from './table-slices.ts'
import './RichTable.css'

/** Scrolls by itself when it is wider than the text. A single column is no table but a sender's way to lay out a mail. */
export function RichTable({ rows: given }: { readonly rows: readonly TableRow[] }) {
  const rows = withinColumns(given)
  const columns = rows.reduce((most, { cells }) => Math.max(most, cells.length), 1)
  const wholeRows = withWholeRows(rows, columns)
  const sliced = slicedTable(wholeRows)
  return (
    <div className="message-block rich-table" data-single={columns === 1} data-sliced={sliced ? true : undefined}>
      <table>
        {sliced ? slices(sliced.slices, widthsOf(sliced.columns)) : <tbody>{inOrder(wholeRows, row)}</tbody>}
      </table>
    </div>
  )
}

const MOST_COLUMNS = 400
const WRAPPED_COLUMNS = 100

/** A row of 80,000 cells, which no screen could show, goes on in the next. */
function withinColumns(rows: readonly TableRow[]): readonly TableRow[] {
  if (rows.every(({ cells }) => cells.length <= MOST_COLUMNS)) return rows
  return rows.flatMap(({ cells }) =>
    Array.from({ length: Math.ceil(cells.length / WRAPPED_COLUMNS) }, (_, part) => ({
      cells: cells.slice(part * WRAPPED_COLUMNS, (part + 1) * WRAPPED_COLUMNS),
    })),
  )
}

/** Where no cell spans others or is empty, what a row lacks was mostly spanned by its first cell, as by "Total". */
function withWholeRows(rows: readonly TableRow[], columns: number): readonly TableRow[] {
  const hasPlaces = rows.some(({ cells }) => cells.some((cell) => cell.columns || cell.rows || !cell.spans.length))
  if (hasPlaces) return rows
  return rows.map(({ cells }) => ({
    cells: cells.map((cell, place) => (place === 0 ? { ...cell, columns: 1 + columns - cells.length } : cell)),
  }))
}

/**
 * Slices out of sight aren't laid out. So that a column is as wide in each of them, they begin with a row that nobody sees. It
 * also holds what is left of the cells that reach in from above.
 */
function slices(slices: readonly TableSlice[], widths: readonly string[]) {
  return inOrder(slices, ({ rows, lines, taken }) => (
    <tbody className="passage" style={{ containIntrinsicBlockSize: heightOf(lines) }}>
      <tr className="rich-table__widths">
        {inOrder(widths, (width, column) => (
          <td rowSpan={1 + (taken[column] ?? 0)} style={{ width }} />
        ))}
      </tr>
      {inOrder(rows, row)}
    </tbody>
  ))
}

/** As a browser divides the room: each column gets what its longest word needs, and of the rest what its lines could use. */
function widthsOf(columns: readonly TableColumn[]): string[] {
  if (columns.length === 1) return ['100cqi']
  const needed = sumOf(columns, ({ longestWord }) => longestWord + 1)
  const wished = sumOf(columns, ({ longestWord, longestLine }) => longestLine - longestWord)
  const rest = `max(0px, 100cqi - ${needed}ch - ${columns.length} * var(--cell-edges))`
  return columns.map(({ longestWord, longestLine }) => {
    const share = wished && (longestLine - longestWord) / wished
    return `min(${longestLine + 1}ch, ${longestWord + 1}ch + ${share} * ${rest})`
  })
}

function row({ cells }: TableRow) {
  return (
    <tr>
      {inOrder(cells, ({ header, spans, columns = 1, rows }) => {
        const size = { colSpan: columns, rowSpan: rows }
        const content = <RichSpans spans={spans} />
        return header ? (
          <th scope="col" {...size}>
            {content}
          </th>
        ) : (
          <td {...size}>{content}</td>
        )
      })}
    </tr>
  )
}
