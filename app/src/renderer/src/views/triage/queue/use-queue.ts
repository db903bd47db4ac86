import { useEffect, useMemo, useRef, useState } from 'react'
import type { StoreStatus } from '#shared/views/status.ts'
import type { TriageCounts, TriageRow } from '#shared/views/triage.ts'
import { useReading } from '../../../hooks/use-reading.ts'
import { useToday } from '../../../hooks/use-today.ts'
import { withOldRecords } from '../../../rows/with-old-records.ts'
import { useTicker } from '../../../window/agent-runs/use-ticker.ts'
import { useChangesElsewhere } from '../../../window/changes-elsewhere.ts'
import type { TriageTab } from '../triage-tabs.ts'
import { byThread, type DraftsByThread } from './drafts-by-thread.ts'
import { type KeptRows, useKeptRows } from './use-kept-rows.ts'

export interface QueueRequest {
  /** Nothing is read before it is known. */
  readonly tab: TriageTab | undefined
  /** Another number reads the tab from its beginning. */
  readonly opening: number
  readonly limit: number
  /** What was done and undone today. When it changes, the queue may have. */
  readonly actions: StoreStatus['actionsToday'] | undefined
  /** These threads were in the queue, and are not any more. */
  readonly onLeft: (threadIds: readonly string[]) => void
}

/** Its rows are undefined until the tab has been read. */
export interface Queue extends KeptRows {
  readonly counts: TriageCounts | undefined
  readonly drafts: DraftsByThread
  /** One instant for all that is drawn, or two rows could disagree about what today is. */
  readonly now: Date
  /** Why the last read failed, or ''. */
  readonly failure: string
  readonly isReading: boolean
  /** Ends when the answer is on screen. */
  readonly refresh: () => Promise<void>
}

interface Answer extends Pick<Queue, 'counts' | 'drafts'> {
  readonly subject: string | null
  readonly rows: readonly TriageRow[]
  readonly readAt: number
}

/** Its subject is nobody's: even before there is a tab, it must not pass for an empty queue that was read. */
const NOTHING: Answer = { subject: '', rows: [], counts: undefined, drafts: new Map(), readAt: 0 }

/** Rows, counts and drafts always come from one read. What was read last stays until the next has been. */
export function useQueue({ tab, opening, limit, actions, onLeft }: QueueRequest): Queue {
  const [last, setLast] = useState(NOTHING)
  const [failure, setFailure] = useState('')
  const [isReading, setIsReading] = useState(false)
  const minute = useTicker(true, 60_000)
  const today = useToday() // snoozed threads come back on their day
  const subject = tab === undefined ? null : `${tab} ${opening}`
  const elsewhere = useChangesElsewhere()
  const counted = actions && inWords(actions)
  const known = useRef(counted) // to the last read
  const { refresh } = useReading({
    subject,
    again: `${limit} ${elsewhere.count} ${today}`,
    async read() {
      setIsReading(true)
      setFailure('')
      noteActions() // before the rows, which are no older then
      return Promise.all([window.tolvane.triageQueue(tab, limit), window.tolvane.triageCounts(), liveDrafts()])
    },
    onRead([rows, counts, drafts]) {
      const readAt = Date.now()
      if (last.subject === subject) onLeft(threadsNotIn(rows, last.rows))
      const kept = withOldRecords(rows, last.rows, ({ threadId }) => threadId)
      setLast({ subject, rows: kept, counts, drafts: byThread(drafts, last.drafts), readAt })
      setIsReading(false)
    },
    onFailure(sentence) {
      setFailure(sentence)
      setIsReading(false)
    },
  })
  /** The frame asks the same after each change, and both get one answer. */
  const noteActions = async () => {
    const status = await window.tolvane.storeStatus().catch(() => null) // the frame says why
    if (status) known.current = inWords(status.actionsToday)
  }
  useEffect(() => {
    if (counted !== known.current) refresh() // else it was this screen's own change, which has been read
  }, [counted, refresh])
  const drawnAt = Math.max(minute, last.readAt)
  const now = useMemo(() => new Date(drawnAt), [drawnAt])
  return {
    ...useKeptRows(last.subject === subject ? last.rows : undefined),
    counts: last.counts,
    drafts: last.drafts,
    now,
    failure,
    isReading,
    refresh,
  }
}

function inWords({ total, reversed }: StoreStatus['actionsToday']): string {
  return `${total} ${reversed}`
}

/** All of them: a page of drafts would not match a page of rows. */
async function liveDrafts() {
  const { live } = await window.tolvane.draftCounts()
  return live > 0 ? window.tolvane.drafts(live) : []
}

function threadsNotIn(rows: readonly TriageRow[], before: readonly TriageRow[]): string[] {
  const present = new Set(rows.map(({ threadId }) => threadId))
  return before.map(({ threadId }) => threadId).filter((threadId) => !present.has(threadId))
}
