import { providerLabel } from '#shared/text/mailbox-labels.ts'
import { elapsedLabel, type SyncHealth } from '#shared/text/sync-health.ts'
import type { ConnectionStatus } from '#shared/views/connection.ts'

/** How the mail sync is doing, in a few words. */
export function syncLabel(health: SyncHealth, { account, provider, sync }: ConnectionStatus): string {
  switch (health.state) {
    case 'running':
      return sync.progress ? `syncing · ${sync.progress.upserted} in ${sync.progress.folder}` : 'syncing'
    case 'failed':
      return `sync failed · ${health.message}`
    case 'reconnect':
      return `${providerLabel(provider)} reconnect required · click to fix`
    case 'never':
      return account ? 'no sync yet' : 'no mailbox connected'
    case 'fresh':
      return `synced ${elapsedLabel(health.sinceMs)}`
    case 'late':
      return `no sync for ${elapsedLabel(health.sinceMs).replace(' ago', '')}` // how long none came, not when the last one did
  }
}
