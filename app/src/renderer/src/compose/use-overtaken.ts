import type { ComposeDraftView } from '#shared/views/compose.ts'
import { useLoaded } from '../hooks/use-loaded.ts'
import { usePolling } from '../hooks/use-polling.ts'

const LOOK_EVERY_MS = 15_000

/** Whether somebody has written since an agent wrote the draft. Once the user has changed it, the words are theirs. */
export function useOvertaken({ id, threadId, origin, revised, state }: ComposeDraftView): boolean {
  const isAsWritten = (origin === 'drafter' || origin === 'chaser') && !revised && state === 'editing'
  const waiting = useLoaded(isAsWritten ? threadId : null, () => window.tolvane.threadDrafts(threadId ?? ''))
  usePolling(isAsWritten ? LOOK_EVERY_MS : null, waiting.reload)
  if (!isAsWritten || !waiting.value) return false
  const draft = waiting.value.find((other) => other.id === id)
  return draft?.stale ?? true // mail has withdrawn it
}
