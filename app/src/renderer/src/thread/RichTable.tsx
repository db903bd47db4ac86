import type { RichMessageBlockView } from '#shared/views/rich-message.ts'
import { inOrder } from './in-order.tsx'
import { RichSpans } from './RichSpans.tsx'
import './RichTable.css'

type Rows = Extract<RichMessageBlockView, { kind: 'table' }>['rows']

/** Scrolls by itself when it is wider than the text. A single column is no table but a sender's way to lay out a mail. */
export function RichTable({ rows }: { readonly rows: Rows }) {
  const columns = rows.reduce((most, { cells }) => Math.max(most, cells.length), 1)
  const hasPlaces = rows.some(({ cells }) => cells.some((cell) => cell.columns || cell.rows || !cell.spans.length))
  return (
    <div className="message-block rich-table" data-single={columns === 1}>
      <table>
        <tbody>
          {inOrder(rows, ({ cells }) => (
            <tr>
              {inOrder(cells, (cell, place) => {
                // Without any of these, what a row lacks was mostly spanned by its first cell, as by "Total".
                const lacking = place === 0 && !hasPlaces ? columns - cells.length : 0
                const size = { colSpan: (cell.columns ?? 1) + lacking, rowSpan: cell.rows }
                const content = <RichSpans spans={cell.spans} />
                return cell.header ? (
                  <th scope="col" {...size}>
                    {content}
                  </th>
                ) : (
                  <td {...size}>{content}</td>
                )
              })}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  )
}
