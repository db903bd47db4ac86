import { useEffect, useState } from 'react'
import type { TriageRow } from '#shared/views/triage.ts'
import { refusalOfDrafter } from '../../../agents/ask-drafter.ts'
import { useLatest } from '../../../hooks/use-latest.ts'
import { isEditable } from '../../../window/commands/focus-facts.ts'
import type { QueueOfRow } from './queue-of-row.ts'

const RESULT_SHOWN_MS = { success: 5000, error: 8000 }

export interface Reply {
  /** It is being written, or has just ended. */
  readonly isShown: boolean
  /** In ms of the clock, while it is being written. */
  readonly startedAt: number | undefined
  /** Shown for a moment. */
  readonly result: { readonly state: 'success' | 'error'; readonly message: string } | null
  readonly write: () => Promise<void>
  readonly dismiss: () => void
}

/** Has a reply to the thread written, and opens it for review. */
export function useReply(item: TriageRow, queue: QueueOfRow): Reply {
  const [startedAt, setStartedAt] = useState<number>()
  const [result, setResult] = useState<Reply['result']>(null)
  const latest = useLatest(item)
  useEffect(() => {
    if (!result) return
    const timer = setTimeout(() => setResult(null), RESULT_SHOWN_MS[result.state])
    return () => clearTimeout(timer)
  }, [result])

  const end = (state: 'success' | 'error', message: string) => {
    setStartedAt(undefined)
    setResult({ state, message })
  }
  const write = async () => {
    const askedAt = focusedRow()
    setStartedAt(Date.now())
    setResult(null)
    const refusal = await refusalOfDrafter(item.threadId)
    if (refusal) return end('error', `Could not prepare the reply: ${refusal}`)
    await queue.changed()
    const drafts = await window.tolvane.threadDrafts(item.threadId).catch(() => []) // the reader says why
    const written = drafts.find(({ kind }) => kind === 'reply')
    if (!latest.current) return // the row has left the queue
    if (isBusyElsewhere(askedAt)) return end('success', 'Draft ready for review. Nothing was sent.')
    end('success', 'Draft ready — opening it for review. Nothing was sent.')
    queue.openReader(latest.current, written?.id)
  }
  return {
    isShown: startedAt !== undefined || result !== null,
    startedAt,
    result,
    write,
    dismiss: () => setResult(null),
  }
}

/** A minute may have passed. What the user is writing, choosing or working off by now goes on, and gets their keys. */
function isBusyElsewhere(askedAt: Element | null): boolean {
  const layer = document.querySelector('[aria-modal="true"], [role="dialog"], [role="menu"]')
  const row = focusedRow()
  return layer !== null || isEditable(document.activeElement) || (row !== null && row !== askedAt)
}

function focusedRow(): Element | null {
  return document.activeElement?.closest('.triage-row') ?? null
}
