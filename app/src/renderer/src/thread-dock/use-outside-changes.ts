import type { ComposeDraftView } from '#shared/views/compose.ts'
import { usePolling } from '../hooks/use-polling.ts'
import { useWindowReturn } from '../hooks/use-window-return.ts'

const SENDING_MS = 2000

/** For a list of drafts, which also change without it: as they go out, and in windows of their own. */
export function useOutsideChanges(
  drafts: readonly Pick<ComposeDraftView, 'state'>[] | null | undefined,
  refresh: () => unknown,
): void {
  const isSending = drafts?.some(({ state }) => state === 'queued' || state === 'sending')
  usePolling(isSending ? SENDING_MS : null, refresh)
  useWindowReturn(refresh)
}
