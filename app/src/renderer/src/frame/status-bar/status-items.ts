import { color } from '@tolvane/ui/color.ts'
import { type SyncHealth, syncHealth } from '#shared/text/sync-health.ts'
import type { AgentActivity, AgentConfig } from '#shared/views/agents.ts'
import type { ConnectionStatus } from '#shared/views/connection.ts'
import { agentBarLabel } from '../../window/agent-runs/agent-run-text.ts'
import type { ViewId } from '../../window/view-ids.ts'
import { syncLabel } from './sync-label.ts'

/** What is undefined isn't known yet, and isn't shown. */
export interface StatusFacts {
  readonly connection: ConnectionStatus | undefined
  /** The conversations that wait for the user. */
  readonly queueDepth: number | undefined
  readonly agents: readonly AgentConfig[] | undefined
  /** The one run to show. */
  readonly working: AgentActivity | undefined
  readonly failureCount?: number
}

/** A press on it opens the view where the user can deal with it. */
export interface StatusItem {
  readonly id: string
  readonly view: ViewId
  readonly label: string
  readonly tooltip: string
  readonly dot?: string
}

/** A sync that runs needs nothing from the user, so it has no colour of its own. */
const DOT: Readonly<Record<SyncHealth['state'], string>> = {
  running: color.textMuted,
  fresh: color.ok,
  late: color.waiting,
  reconnect: color.decision,
  failed: color.decision,
  never: color.textFaint,
}

/** The items of the strip, from left to right, at this moment. */
export function statusItems(
  { connection, working, failureCount = 0, queueDepth = 0, agents }: StatusFacts,
  now: number,
): StatusItem[] {
  const items: (StatusItem | false | undefined)[] = [
    connection && syncItem(connection),
    working && workingItem(working, now),
    failureCount > 0 && {
      id: 'failures',
      view: 'agents',
      label: `${failureCount} agent ${failureCount === 1 ? 'failure' : 'failures'}`,
      tooltip: 'Open Agents for failure details and recovery.',
      dot: color.decision,
    },
    queueDepth > 0 && {
      id: 'queue',
      view: 'triage',
      label: `${queueDepth} waiting on you`,
      tooltip: 'Decisions, replies and held threads in the triage queue.',
    },
    agents && {
      id: 'agents',
      view: 'agents',
      label: `${agents.filter((agent) => agent.enabled && agent.runsAutomatically).length}/${agents.length} agents automatic`,
      tooltip: 'Agents that run on new mail without being asked.',
    },
  ]
  return items.filter((item) => typeof item === 'object')
}

export function versionItem(version: string): StatusItem {
  return {
    id: 'version',
    view: 'settings',
    label: `v${version}`,
    tooltip: `TolvaneMail ${version} is installed. Open Connections to check for updates.`,
  }
}

function syncItem(connection: ConnectionStatus): StatusItem {
  const health = syncHealth(connection.sync)
  return {
    id: 'sync',
    view: 'settings',
    label: syncLabel(health, connection),
    tooltip: 'message' in health ? health.message : 'Sync runs every two minutes.',
    dot: DOT[health.state],
  }
}

function workingItem(run: AgentActivity, now: number): StatusItem {
  return {
    id: 'working',
    view: 'agents',
    label: agentBarLabel(run, now),
    tooltip: 'An agent is working. Nothing is sent or moved without your approval.',
    dot: color.textMuted,
  }
}
