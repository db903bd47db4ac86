import { useEffect, useState } from 'react'
import type { TriageRow } from '#shared/views/triage.ts'
import { refusalOfDrafter } from '../../../agents/ask-drafter.ts'
import { useLatest } from '../../../hooks/use-latest.ts'
import { isEditable } from '../../../window/commands/focus-facts.ts'
import type { QueueOfRow } from './queue-of-row.ts'

const RESULT_SHOWN_MS = { success: 5000, error: 8000 }

export interface Reply {
  /** In ms of the clock. */
  readonly startedAt: number
  /** Shown for a moment. */
  readonly result: { readonly state: 'success' | 'error'; readonly message: string } | null
  readonly write: () => Promise<void>
  readonly dismiss: () => void
}

/** Has a reply to the thread written, and opens it for review. */
export function useReply(item: TriageRow, queue: QueueOfRow): Reply {
  const [startedAt, setStartedAt] = useState(0)
  const [result, setResult] = useState<Reply['result']>(null)
  const latest = useLatest(item)
  useEffect(() => {
    if (!result) return
    const timer = setTimeout(() => setResult(null), RESULT_SHOWN_MS[result.state])
    return () => clearTimeout(timer)
  }, [result])

  const write = async () => {
    setStartedAt(Date.now())
    setResult(null)
    const refusal = await refusalOfDrafter(item.threadId)
    if (refusal) return setResult({ state: 'error', message: `Could not prepare the reply: ${refusal}` })
    await queue.changed()
    if (!latest.current) return // the row has left the queue
    const opens = !isBusyElsewhere()
    const message = opens
      ? 'Draft ready — opening it for review. Nothing was sent.'
      : 'Draft ready for review. Nothing was sent.'
    setResult({ state: 'success', message })
    if (opens) queue.openReader(latest.current)
  }
  return { startedAt, result, write, dismiss: () => setResult(null) }
}

/** A minute may have passed. What the user is writing or choosing by now goes on. */
function isBusyElsewhere(): boolean {
  const layer = document.querySelector('[aria-modal="true"], [role="dialog"], [role="menu"]')
  return layer !== null || isEditable(document.activeElement)
}
