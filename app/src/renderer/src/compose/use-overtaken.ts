import { useEffect, useEffectEvent } from 'react'
import type { ComposeDraftView } from '#shared/views/compose.ts'
import { useLoaded } from '../hooks/use-loaded.ts'
import { usePolling } from '../hooks/use-polling.ts'

const LOOK_EVERY_MS = 15_000

/**
 * Whether the thread has gone on since an agent wrote the draft: somebody has written, or the user has answered elsewhere.
 * Once the user has changed it, the words are theirs. `onOvertaken` hears of it once.
 */
export function useOvertaken(draft: ComposeDraftView, onOvertaken?: () => void): boolean {
  const { id, threadId } = draft
  const isAgents = isAsWritten(draft)
  const waiting = useLoaded(isAgents ? threadId : null, () => window.tolvane.threadDrafts(threadId ?? ''))
  usePolling(isAgents ? LOOK_EVERY_MS : null, waiting.reload)
  const listed = waiting.value?.find((other) => other.id === id)
  const isOvertaken = isAgents && waiting.value !== undefined && (listed?.stale ?? true) // one that was withdrawn is gone
  const tell = useEffectEvent(() => onOvertaken?.())
  useEffect(() => {
    if (isOvertaken) tell()
  }, [isOvertaken])
  return isOvertaken
}

/** An agent wrote it, and the user has neither changed nor sent it. When the thread goes on, such a draft is withdrawn. */
export function isAsWritten({ origin, revised, state }: ComposeDraftView): boolean {
  return (origin === 'drafter' || origin === 'chaser') && !revised && state === 'editing'
}
