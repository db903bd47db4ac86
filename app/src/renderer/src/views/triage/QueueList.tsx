import { useMemo, useState } from 'react'
import type { ViewPrefs } from '#shared/views/preferences.ts'
import type { TriageRow } from '#shared/views/triage.ts'
import { useSteady } from '../../hooks/use-steady.ts'
import type { MailRowTarget } from '../../mail-row/mail-menu.ts'
import type { MailRowMenu } from '../../mail-row/use-mail-row-menu.tsx'
import { useRowFocus } from '../../rows/use-row-focus.ts'
import { drawnSpine } from './drawn-spine.ts'
import { QueueSpine } from './QueueSpine.tsx'
import type { Queue } from './queue/use-queue.ts'
import { Reader } from './Reader.tsx'
import type { QueueOfRow } from './row/queue-of-row.ts'
import { Now } from './row/timed-cells.tsx'
import { COLLAPSIBLE, type SpineNodeKey } from './spine.ts'
import type { Bulk } from './use-bulk.ts'
import type { Selection } from './use-selection.ts'

export interface QueueListProps {
  readonly queue: Queue
  readonly selection: Selection
  readonly bulk: Bulk
  readonly menu: MailRowMenu
  readonly drafterEnabled: boolean
  /** The nodes that the user has closed. */
  readonly collapsed: ViewPrefs['triageCollapsed']
  readonly onCollapse: (nodes: ViewPrefs['triageCollapsed']) => void
  /** Ends when what has changed is on screen. */
  readonly onChanged: () => Promise<void>
}

const HANDLED_SHOWN = 5
const MORE_HANDLED = 20

/** The rows on their spine, and the one thread that is being read. */
export function QueueList(props: QueueListProps) {
  const { queue, selection, bulk, menu, drafterEnabled, collapsed, onCollapse, onChanged } = props
  const { rows, kept, now, drafts } = queue
  const [handledShown, setHandledShown] = useState(HANDLED_SHOWN)
  const spine = useMemo(
    () => drawnSpine(rows ?? [], now, { collapsed, handledShown, kept }),
    [rows, now, collapsed, handledShown, kept],
  )
  // Held here, not by the row: the thread may leave the queue while the user answers it.
  const [read, setRead] = useState<TriageRow | null>(null)
  const rowFocus = useRowFocus(
    useMemo(() => spine.flatMap((node) => node.rows.map(({ threadId }) => threadId)), [spine]),
  )
  const queueOfRow = useSteady<QueueOfRow>({
    ...rowFocus,
    keep: queue.keep,
    changed: onChanged,
    toggleSelected: selection.toggle,
    openReader: setRead,
    openMenu: (item, at) => menu.openFor(menuTarget(item), at, () => setRead(item)),
    openChat: (item, at) => menu.chatFor(menuTarget(item), at),
    reversible: async (what, change) => bulk.offerUndo(what, await change()),
  })
  const toggleNode = (node: SpineNodeKey) =>
    onCollapse(COLLAPSIBLE.filter((each) => (each === node) !== collapsed.includes(each)))
  return (
    <Now value={now}>
      {spine.length > 0 && (
        <QueueSpine
          {...{ spine, drafts, drafterEnabled }}
          selected={selection.ids}
          readThread={read?.threadId}
          queue={queueOfRow}
          onToggleNode={toggleNode}
          onMoreHandled={() => setHandledShown((last) => last + MORE_HANDLED)}
        />
      )}
      {read && <Reader key={read.threadId} item={read} onClose={() => setRead(null)} onChanged={onChanged} />}
    </Now>
  )
}

function menuTarget({ threadId, subject, actionId }: TriageRow): MailRowTarget {
  return { threadId, subject, markedUnread: false, hidden: false, undoableActionId: actionId }
}
