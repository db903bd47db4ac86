/*
 * Asks the main process for everything the window shows of the system and gathers the answers in
 * one partial Known. Each entry of READS pairs a question with a function that turns its answer
 * into the fields it fills. A question that fails becomes a line of text instead of an exception,
 * so the caller gets both what was learned and what was not. The caller lays the result over what
 * it knew before, and fields that are absent keep their last value.
 */
import type { AgentFailureIncidentView } from '#shared/views/agent-runs.ts'
import type { AgentConfig } from '#shared/views/agents.ts'
import type { ConnectionStatus } from '#shared/views/connection.ts'
import type { DraftCountsView } from '#shared/views/drafts.ts'
import type { AppInfo, StoreStatus } from '#shared/views/status.ts'
import type { TaskCountsView } from '#shared/views/tasks.ts'
import type { RouteCountsView, TriageCounts } from '#shared/views/triage.ts'
import type { UpdateState } from '#shared/views/updates.ts'
import { ipcErrorMessage } from '../../ipc-error-message.ts'

/** What a window has read of the system. A value stays until it has been read again. */
export interface Known {
  readonly status?: StoreStatus
  readonly connection?: ConnectionStatus
  readonly counts?: TriageCounts
  readonly hasBriefToday: boolean
  readonly taskCounts?: TaskCountsView
  readonly draftCounts?: DraftCountsView
  readonly routes?: RouteCountsView
  readonly update?: UpdateState
  readonly agentConfigs?: readonly AgentConfig[]
  /** Failures of agents that nobody has seen to. */
  readonly agentFailureCount: number
  /**
   * Not among READS, so a refresh never fills it; useSystemStatus asks for it in its retry.
   */
  readonly info?: AppInfo
}

/** Each with the name under which the user hears that it failed. */
const READS = [
  read(
    'mail status',
    () => window.tolvane.storeStatus(),
    (status) => ({ status }),
  ),
  read(
    'mailbox connection',
    () => window.tolvane.connectionStatus(),
    (connection) => ({ connection }),
  ),
  read(
    'triage counts',
    () => window.tolvane.triageCounts(),
    (counts) => ({ counts }),
  ),
  read(
    'daily brief',
    () => window.tolvane.brief(),
    (brief) => ({ hasBriefToday: brief !== null }),
  ),
  read(
    'task counts',
    () => window.tolvane.taskCounts(),
    (taskCounts) => ({ taskCounts }),
  ),
  read(
    'draft counts',
    () => window.tolvane.draftCounts(),
    (draftCounts) => ({ draftCounts }),
  ),
  read(
    'sorter labels',
    () => window.tolvane.routeCounts(),
    (routes) => ({ routes }),
  ),
  read(
    'update status',
    () => window.tolvane.updateStatus(),
    (update) => ({ update }),
  ),
  read(
    'agent settings',
    () => window.tolvane.agents(),
    ({ agents }) => ({ agentConfigs: agents }),
  ),
  read('agent failures', () => window.tolvane.agentFailureHistory(), countOpenFailures),
]

/** Reads everything at once. What fails holds up nothing else, and gives its reason. */
export async function readSystem(): Promise<{ known: Partial<Known>; failures: string[] }> {
  // The started reads catch their own errors, so one failure can't reject the whole. The result
  // does wait for the slowest: a read that never settles keeps this call open.
  const results = await Promise.all(READS.map((start) => start()))
  return {
    known: Object.assign({}, ...results.map(({ known }) => known)),
    failures: results.flatMap(({ failure }) => failure ?? []),
  }
}

/**
 * Also used by useSystemStatus to renew the count between refreshes. An empty history gives 0,
 * which replaces an earlier count.
 */
export function countOpenFailures(incidents: readonly AgentFailureIncidentView[]): Partial<Known> {
  return { agentFailureCount: incidents.filter(({ resolvedAt }) => resolvedAt === null).length }
}

/**
 * Holds one of the two. When merging, Object.assign skips an undefined known, and flatMap drops a
 * missing failure.
 */
interface Result {
  readonly known?: Partial<Known>
  readonly failure?: string
}

/**
 * Returns a function and asks nothing yet, so building READS at load starts no request. Both ask
 * and learn run inside the try: an answer that learn can't take apart is reported under the label
 * too.
 */
function read<Value>(label: string, ask: () => Promise<Value>, learn: (value: Value) => Partial<Known>) {
  return async (): Promise<Result> => {
    try {
      return { known: learn(await ask()) }
    } catch (error) {
      return { failure: `${label}: ${ipcErrorMessage(error)}` }
    }
  }
}
