import { useEffect, useEffectEvent } from 'react'
import type { ComposeDraftView } from '#shared/views/compose.ts'
import { useLoaded } from '../hooks/use-loaded.ts'
import { usePolling } from '../hooks/use-polling.ts'

const LOOK_EVERY_MS = 15_000

/**
 * What has overtaken the draft since an agent wrote it, as the user reads it, or '': somebody has written, the user has answered
 * elsewhere, or the agent has written another. Once the user has changed it, the words are theirs. `onOvertaken` hears of it once.
 */
export function useOvertaken(draft: ComposeDraftView, onOvertaken?: () => void): string {
  const { id, threadId, mode } = draft
  const isAgents = isAsWritten(draft)
  const waiting = useLoaded(isAgents ? threadId : null, () => window.tolvane.threadDrafts(threadId ?? ''))
  usePolling(isAgents ? LOOK_EVERY_MS : null, waiting.reload)
  const listed = waiting.value?.find((other) => other.id === id)
  const isOvertaken = isAgents && waiting.value !== undefined && (listed?.stale ?? true) // one that was withdrawn is gone
  const tell = useEffectEvent(() => onOvertaken?.())
  useEffect(() => {
    if (isOvertaken) tell()
  }, [isOvertaken])
  if (!isOvertaken) return ''
  const isReplaced = !listed && waiting.value?.some(({ kind }) => (kind === 'nudge') === (mode === 'nudge'))
  return isReplaced ? 'There is a newer draft than this one.' : 'There is a newer message than this draft.'
}

/** An agent wrote it, and the user has neither changed nor sent it. When the thread goes on, such a draft is withdrawn. */
export function isAsWritten({ origin, revised, state }: ComposeDraftView): boolean {
  return (origin === 'drafter' || origin === 'chaser') && !revised && state === 'editing'
}
