import type { RichMessageBlockView } from '#shared/views/rich-message.ts'
import { inOrder } from './in-order.tsx'
import { RichSpans } from './RichSpans.tsx'
import './RichTable.css'

type Rows = Extract<RichMessageBlockView, { kind: 'table' }>['rows']

/** Scrolls by itself when it is wider than the text. A single column is no table but a sender's way to lay out a mail. */
export function RichTable({ rows }: { readonly rows: Rows }) {
  const columns = rows.reduce((most, { cells }) => Math.max(most, cells.length), 1)
  return (
    <div className="message-block rich-table" data-single={columns === 1}>
      <table>
        <tbody>
          {inOrder(rows, ({ cells }) => (
            <tr>
              {inOrder(cells, ({ header, spans }, place) => {
                // What a row lacks was empty or spanned. This way its last cells, mostly figures, keep their columns.
                const colSpan = place === 0 ? columns - cells.length + 1 : 1
                const content = <RichSpans spans={spans} />
                return header ? (
                  <th scope="col" colSpan={colSpan}>
                    {content}
                  </th>
                ) : (
                  <td colSpan={colSpan}>{content}</td>
                )
              })}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  )
}
