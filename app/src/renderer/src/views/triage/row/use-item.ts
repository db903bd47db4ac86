import { useEffect, useState } from 'react'
import type { TriageRow } from '#shared/views/triage.ts'
import { useAction } from '../../../hooks/use-action.ts'
import type { QueueOfRow } from './queue-of-row.ts'
import { type Reply, useReply } from './use-reply.ts'

type Request = 'done' | 'reply' | 'good' | 'wrong' | 'undo' | 'snooze'

interface Panels {
  /** The agent's action that the note is about. The thread may be judged anew while it is written. */
  readonly noteOn: string | null
  readonly feedback: boolean
  readonly snooze: boolean
}

const CLOSED: Panels = { noteOn: null, feedback: false, snooze: false }

export interface ItemState {
  /** One request at a time. */
  readonly busy: Request | null
  /** Why something did not happen, or ''. */
  readonly error: string
  readonly panels: Panels
  readonly reply: Reply

  readonly done: () => void
  readonly writeReply: () => void
  readonly snooze: (until: 'tomorrow' | 'next-week') => void
  readonly judge: (verdict: 'good' | 'wrong', actionId: string, note?: string) => void
  readonly undo: (actionId: string) => void
  readonly toggleNote: () => void
  readonly toggleFeedback: () => void
  readonly toggleSnooze: () => void
  /** In place of an action that can't be. */
  readonly refuse: (why: string) => void
}

/** What the user does to one thread of the queue, and what is open in its row. It goes with the row. */
export function useItem(item: TriageRow, queue: QueueOfRow): ItemState {
  const { actionId = null } = item
  const { running: busy, failure, run } = useAction<Request>()
  const [refusal, setRefusal] = useState('')
  const [panels, setPanels] = useState(CLOSED)
  const reply = useReply(item, queue)
  const isWriting = panels.noteOn !== null
  // biome-ignore lint/correctness/useExhaustiveDependencies: as it was when the note was begun
  useEffect(() => (isWriting ? queue.keep(item) : undefined), [isWriting, queue])

  const start = (request: Request, work: () => Promise<unknown>) => {
    setRefusal('')
    run(request, work)
  }
  const act = (request: Request, change: () => Promise<unknown>) =>
    start(request, async () => {
      await change()
      setPanels(({ snooze }) => ({ ...CLOSED, snooze: snooze && request !== 'snooze' }))
      await queue.changed() // until the row has gone, a second press would be a second request
    })
  const toggle = (panel: 'feedback' | 'snooze') => () => setPanels((last) => ({ ...last, [panel]: !last[panel] }))

  return {
    busy,
    error: failure || refusal,
    panels,
    reply,
    done: () => act('done', () => queue.reversible('done', item, window.tolvane.completeThread)),
    writeReply: () => start('reply', reply.write),
    snooze: (until) =>
      act('snooze', () =>
        queue.reversible('snoozed', item, (threadId, shown) => window.tolvane.snoozeThread(threadId, until, shown)),
      ),
    judge: (verdict, judged, note) => act(verdict, () => window.tolvane.recordFeedback(judged, verdict, note)),
    undo: (undone) => act('undo', () => window.tolvane.undoAction(undone)),
    toggleNote: () => setPanels((last) => ({ ...last, noteOn: last.noteOn === null ? actionId : null })),
    toggleFeedback: toggle('feedback'),
    toggleSnooze: toggle('snooze'),
    refuse: setRefusal,
  }
}
