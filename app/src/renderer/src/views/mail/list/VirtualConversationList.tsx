import { type CSSProperties, type RefObject, useLayoutEffect, useMemo, useRef, useState } from 'react'
import type { ConversationView } from '#shared/views/mailbox.ts'
import { formatWhen } from '../../../components/format-when.ts'
import { useKeptFocus } from '../../../hooks/use-kept-focus.ts'
import { ConversationRow, type RowActions } from './ConversationRow.tsx'
import { tabIntoView } from './tab-into-view.ts'
import { carryThreads } from './thread-drag.ts'
import { useViewport } from './use-viewport.ts'
import { ROW_HEIGHT, visibleRows } from './visible-rows.ts'
import './VirtualConversationList.css'

export interface VirtualConversationListProps {
  /** One page, in the order to show. */
  readonly rows: readonly ConversationView[]
  /** Says that nothing matches when there are no rows: they have been read, and without an error. */
  readonly showEmpty: boolean
  /** The thread that was opened last. */
  readonly selected: string | undefined
  readonly checked: ReadonlySet<string>
  /** The list's route filter, which its rows needn't repeat. */
  readonly route: string
  /** For the owner, who remembers where the list was scrolled to and puts it back there. */
  readonly listRef: RefObject<HTMLDivElement | null>
  readonly onOpen: (row: ConversationView) => void
  readonly onCheck: (threadId: string, isChecked: boolean) => void
  /** A drag has begun, and carries these threads. */
  readonly onDrag: (threadIds: readonly string[]) => void
}

/** Only the rows in and near the visible part exist, the one that had the focus last, and the one that the reader shows. */
export function VirtualConversationList(props: VirtualConversationListProps) {
  const { rows, showEmpty, selected, checked, route, listRef } = props
  const { viewport, follow } = useViewport(listRef)
  // Without it the focus would fall to the page as the row scrolls away, and the keys would scroll something else.
  const [focused, setFocused] = useState<string>()
  const actions = useRowActions(props, setFocused)
  useKeptFocus(listRef) // the reader gives the focus back to its row, which a re-read takes away when it was hidden there
  const { start, end } = visibleRows(viewport, rows.length)
  const isBuilt = ({ threadId }: ConversationView, index: number) =>
    (start <= index && index < end) || threadId === focused || threadId === selected
  return (
    <section
      ref={listRef}
      className="conversation-list"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll it
      tabIndex={0}
      aria-label="Scrollable conversations"
      data-selecting={checked.size > 0}
      style={{ '--inbox-row-height': `${ROW_HEIGHT}px` } as CSSProperties}
      onScroll={follow}
      onKeyDown={tabIntoView}
    >
      <div className="conversation-list__rows" style={{ height: rows.length * ROW_HEIGHT }}>
        {rows.map(
          (row, index) =>
            isBuilt(row, index) && (
              <ConversationRow
                key={row.threadId}
                row={row}
                top={index * ROW_HEIGHT}
                when={formatWhen(row.receivedAt)}
                route={route}
                isSelected={row.threadId === selected}
                isChecked={checked.has(row.threadId)}
                actions={actions}
              />
            ),
        )}
      </div>
      {showEmpty && rows.length === 0 && <p className="conversation-list__empty">No conversations match this view.</p>}
    </section>
  )
}

/** Always the same object, so that a row is drawn again only when something about it has changed. */
function useRowActions(props: VirtualConversationListProps, focus: (threadId: string) => void): RowActions {
  const latest = useRef(props)
  useLayoutEffect(() => {
    latest.current = props
  })
  return useMemo(
    () => ({
      focus,
      open: (row) => latest.current.onOpen(row),
      check: (threadId, isChecked) => latest.current.onCheck(threadId, isChecked),
      drag(threadId, data) {
        const { checked, onDrag } = latest.current
        const threadIds = checked.has(threadId) ? [...checked] : [threadId]
        carryThreads(data, threadIds)
        onDrag(threadIds)
      },
    }),
    [focus],
  )
}
