import type { ActivityItem } from '#shared/views/activity.ts'
import type { AgentConfig, AgentStats } from '#shared/views/agents.ts'
import type { RuleItem } from '#shared/views/memory.ts'
import { useAction } from '../../hooks/use-action.ts'
import { useLatest } from '../../hooks/use-latest.ts'
import { useLoaded } from '../../hooks/use-loaded.ts'
import { useChangesElsewhere } from '../../window/changes-elsewhere.ts'
import { AGENT_IDS } from './agent-presentation.ts'

/** What the agents have done and learned: all of it comes from one read. */
export interface AgentDetails {
  readonly figures: ReadonlyMap<string, AgentStats>
  /** The latest of each agent. */
  readonly actions: readonly ActivityItem[]
  /** What every agent follows. */
  readonly rules: readonly RuleItem[]
}

export interface AgentRunners {
  /** The key of what is being changed. One change runs at a time. */
  readonly busy: string | null
  /** Answers whether the change was made. `outcome` is shown at once, before all is read again. */
  readonly act: (
    key: string,
    request: () => Promise<void>,
    outcome?: (details: AgentDetails) => AgentDetails,
  ) => Promise<boolean>
  /** For a change of settings, which answers with all of them. */
  readonly updateConfig: (key: string, request: () => Promise<readonly AgentConfig[]>) => Promise<void>
}

export interface AgentAccess extends AgentRunners {
  readonly details: AgentDetails | undefined
  readonly settings: readonly AgentConfig[] | undefined
  /** Why the last thing that was asked for did not happen, or ''. */
  readonly failure: string
  readonly reload: () => void
  /** Also the settings. */
  readonly retry: () => void
}

/** All that the screen shows of the agents, and the one way to change it. Another `again` reads what they did once more. */
export function useAgentDetails(again: number | undefined, onRefresh: () => void): AgentAccess {
  const settings = useLoaded('settings', async () => (await window.tolvane.agents()).agents)
  const details = useLoaded('details', readDetails, `${again} ${useChangesElsewhere().count}`)
  const latest = useLatest(details)
  const { running, failure, dropFailure, run } = useAction<string>()
  return {
    details: details.value,
    settings: settings.value,
    failure: failure || settings.message || details.message,
    reload: details.reload,
    retry() {
      dropFailure()
      settings.reload()
      details.reload()
    },
    busy: running,
    async act(key, request, outcome) {
      let isDone = false
      await run(key, async () => {
        await request()
        isDone = true
      })
      const { value, take } = latest.current ?? {}
      if (isDone && outcome && value) take?.(outcome(value))
      details.reload() // after a refusal too: a verdict may be kept although its rule was not
      onRefresh()
      return isDone
    },
    async updateConfig(key, request) {
      await run(key, async () => {
        settings.take(await request())
        onRefresh()
      })
    },
  }
}

/** Nothing is shown in part: when one read fails, all that was known stays. */
async function readDetails(): Promise<AgentDetails> {
  const { agentStats, activity, rules } = window.tolvane
  const [figures, actions, ruleItems] = await Promise.all([
    Promise.all(AGENT_IDS.map((id) => agentStats(id))),
    Promise.all(AGENT_IDS.map((id) => activity(12, id))),
    rules(),
  ])
  return { figures: new Map(figures.map((each) => [each.agent, each])), actions: actions.flat(), rules: ruleItems }
}
