import type { SyncState } from '../views/connection.ts'

export type SyncHealth =
  | { readonly state: 'running' }
  /** The user must sign in to the mailbox again. */
  | { readonly state: 'reconnect'; readonly message: string }
  /** The next pass may succeed. */
  | { readonly state: 'failed'; readonly message: string }
  | { readonly state: 'never' }
  | { readonly state: 'fresh' | 'late'; readonly sinceMs: number }

/** One missed pass is no news. After this many intervals the mail shown is old. */
const LATE_AFTER_INTERVALS = 3

export function syncHealth(sync: SyncState, now = Date.now()): SyncHealth {
  if (sync.running) return { state: 'running' }
  if (sync.requiresReconnect) {
    return { state: 'reconnect', message: sync.lastError || 'Mailbox authorization needs to be renewed.' }
  }
  if (sync.lastError) return { state: 'failed', message: sync.lastError }
  if (!sync.lastSyncAt) return { state: 'never' }
  const sinceMs = now - Date.parse(sync.lastSyncAt)
  return { state: sinceMs >= LATE_AFTER_INTERVALS * sync.intervalMs ? 'late' : 'fresh', sinceMs }
}

export function elapsedLabel(elapsedMs: number): string {
  const minutes = Math.floor(Math.max(0, elapsedMs) / 60_000)
  if (minutes < 1) return 'just now'
  if (minutes < 60) return `${minutes}m ago`
  const hours = Math.floor(minutes / 60)
  return hours < 24 ? `${hours}h ago` : `${Math.floor(hours / 24)}d ago`
}
