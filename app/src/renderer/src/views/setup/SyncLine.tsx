/*
 * Turns the sync state into one sentence about incoming mail. A failed sync comes first and gives
 * the health message, then a pull in progress, and otherwise the number of messages mirrored so
 * far.
 */
import { syncHealth } from '#shared/text/sync-health.ts'
import type { SyncState } from '#shared/views/connection.ts'
import type { StoreStatus } from '#shared/views/status.ts'

export interface SyncLineProps {
  readonly sync: SyncState
  readonly status: StoreStatus | undefined
}

/** Shows that mail arrives, or why it doesn't. */
export function SyncLine({ sync, status }: SyncLineProps) {
  const health = syncHealth(sync)
  const text =
    health.state === 'failed'
      ? `${health.message} The next try comes within two minutes.`
      : syncText(sync.progress, status?.messageCount ?? 0)
  return <p className="setup__sync">{text}</p>
}

function syncText(progress: SyncState['progress'], messageCount: number): string {
  if (progress) {
    return `Syncing ${progress.folder} — ${progress.upserted.toLocaleString()} messages so far. The first pull of a large mailbox takes a while; it is safe to leave it.`
  }
  // A count of 0 also stands for a status that is still undefined, so both read as a first pull
  // that is running.
  const soFar =
    messageCount > 0
      ? `${messageCount.toLocaleString()} messages mirrored so far — see Mail mirror.`
      : 'The first pull is running; Mail mirror will fill in shortly.'
  return `Mail is syncing every two minutes. ${soFar}`
}
