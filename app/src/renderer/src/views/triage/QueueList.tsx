import { useCallback, useEffect, useMemo, useState } from 'react'
import type { ViewPrefs } from '#shared/views/preferences.ts'
import type { TriageRow } from '#shared/views/triage.ts'
import { useSteady } from '../../hooks/use-steady.ts'
import type { MailRowTarget } from '../../mail-row/mail-menu.ts'
import type { MailRowMenu } from '../../mail-row/use-mail-row-menu.tsx'
import { useRowFocus } from '../../rows/use-row-focus.ts'
import { rememberUpdateThread, takeUpdateThread } from '../../window/resume.ts'
import { drawnSpine } from './drawn-spine.ts'
import { QueueSpine } from './QueueSpine.tsx'
import type { Queue } from './queue/use-queue.ts'
import { Reader, type ReaderProps } from './Reader.tsx'
import type { QueueOfRow } from './row/queue-of-row.ts'
import { Now } from './row/timed-cells.tsx'
import { COLLAPSIBLE, type SpineNodeKey } from './spine.ts'
import type { Bulk } from './use-bulk.ts'
import { MAX_TRIAGE_LIMIT } from './use-open-tab.ts'
import type { Selection } from './use-selection.ts'

export interface QueueListProps {
  readonly queue: Queue
  readonly selection: Selection
  readonly bulk: Bulk
  readonly menu: MailRowMenu
  readonly drafterEnabled: boolean
  /** The thread that the user has come for. */
  readonly threadInView: string | undefined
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
  const { queue, selection, bulk, menu, drafterEnabled, threadInView, collapsed, onCollapse, onChanged } = props
  const { rows, now, drafts } = queue
  const [handledShown, setHandledShown] = useState(HANDLED_SHOWN)
  const kept = useMemo(
    () => (threadInView === undefined ? queue.kept : new Set([...queue.kept, threadInView])),
    [queue.kept, threadInView],
  )
  const spine = useMemo(
    () => drawnSpine(rows ?? [], now, { collapsed, handledShown, kept }),
    [rows, now, collapsed, handledShown, kept],
  )
  // Held here, not by the row: the thread may leave the queue while the user answers it.
  const [read, setRead] = useReadThread(rows)
  const rowFocus = useRowFocus(
    useMemo(() => spine.flatMap((node) => node.rows.map(({ threadId }) => threadId)), [spine]),
    { letters: 'jk' },
  )
  const isRead = rows !== undefined
  useEffect(() => {
    if (isRead && threadInView !== undefined) rowFocus.move(threadInView, 0)
  }, [isRead, threadInView, rowFocus])
  const queueOfRow = useSteady<QueueOfRow>({
    ...rowFocus,
    keep: queue.keep,
    changed: onChanged,
    toggleSelected: selection.toggle,
    openReader: setRead,
    openMenu: (item, at) => menu.openFor(menuTarget(item), at, () => setRead(item)),
    openChat: (item, at) => menu.chatFor(menuTarget(item), at),
    reversible: bulk.runOne,
    undoLast: bulk.undoLast,
  })
  const toggleNode = (node: SpineNodeKey) =>
    onCollapse(COLLAPSIBLE.filter((each) => (each === node) !== collapsed.includes(each)))
  return (
    <Now value={now}>
      {spine.length > 0 && (
        <QueueSpine
          {...{ spine, drafts, drafterEnabled }}
          selected={selection.ids}
          readThread={read?.item.threadId}
          queue={queueOfRow}
          onToggleNode={toggleNode}
          onMoreHandled={() => setHandledShown((last) => last + MORE_HANDLED)}
        />
      )}
      {read && <Reader key={read.item.threadId} {...read} onClose={() => setRead(null)} onChanged={onChanged} />}
    </Now>
  )
}

/** The thread in the reader. Whoever had to leave in the middle of it finds it open again. */
function useReadThread(rows: readonly TriageRow[] | undefined) {
  const [read, setRead] = useState<Pick<ReaderProps, 'item' | 'draftId'> | null>(null)
  const [left, setLeft] = useState<string>()
  const open = useCallback((item: TriageRow | null, draftId?: string) => {
    setLeft(undefined)
    rememberUpdateThread(item?.threadId)
    setRead(item && { item, draftId })
  }, [])
  useEffect(() => {
    const threadId = rows && takeUpdateThread('triage')
    if (threadId) setLeft(threadId)
  }, [rows])
  useEffect(() => {
    if (!rows || left === undefined) return
    let isOver = false
    const isLeft = ({ threadId }: TriageRow) => threadId === left
    const bringBack = async () => {
      // It may have been opened on another tab, or far down.
      const item = rows.find(isLeft) ?? (await window.tolvane.triageQueue('all', MAX_TRIAGE_LIMIT)).find(isLeft)
      if (!isOver) open(item ?? null)
    }
    bringBack().catch(() => {}) // then the user opens it again
    return () => {
      isOver = true
    }
  }, [rows, left, open])
  return [read, open] as const
}

function menuTarget({ threadId, subject, undoableActionId }: TriageRow): MailRowTarget {
  return { threadId, subject, markedUnread: false, hidden: false, undoableActionId }
}
