/*
 * Chooses the sentences for the three live regions of the strip. They are built from the same
 * facts as the visible items, but leave out elapsed times, since each new text in a region is read
 * out.
 */
import { syncHealth } from '#shared/text/sync-health.ts'
import type { AgentActivity } from '#shared/views/agents.ts'
import type { ConnectionStatus } from '#shared/views/connection.ts'
import type { UpdateState } from '#shared/views/updates.ts'
import { agentProgress } from '../../window/agent-runs/agent-run-text.ts'
import { syncLabel } from './sync-label.ts'

/** What is read out when it changes; '' says nothing. */
export interface StatusAnnouncements {
  readonly sync: string
  readonly agent: string
  readonly update: string
}

/** No word of it changes only because time passes: a reader would never stop. */
export function statusAnnouncements(
  connection: ConnectionStatus | undefined,
  working: AgentActivity | undefined,
  update: UpdateState | undefined,
): StatusAnnouncements {
  return {
    sync: connection ? syncAnnouncement(connection) : '',
    agent: working ? agentProgress(working) : '',
    update: updateAnnouncement(update),
  }
}

function syncAnnouncement(connection: ConnectionStatus): string {
  const health = syncHealth(connection.sync)
  // The label would go from "synced 4m ago" to "synced 5m ago" and be read again, so fresh and
  // late get fixed words. The other states have no elapsed time in their label and can use it as
  // it is.
  if (health.state === 'fresh') return 'mail sync complete'
  if (health.state === 'late') return 'mail sync delayed'
  return syncLabel(health, connection)
}

/**
 * Other phases stay silent, a download with its moving percentage among them.
 */
function updateAnnouncement(update: UpdateState | undefined): string {
  if (update?.phase === 'ready') return `Update ready to install · ${update.version}`
  if (update?.phase === 'available') return `Update available · ${update.version}`
  return ''
}
