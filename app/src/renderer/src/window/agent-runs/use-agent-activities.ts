import { useEffect, useState } from 'react'
import type { AgentActivity } from '#shared/views/agents.ts'
import { sendWindowEvent } from '../window-events.ts'
import { followAgentRuns } from './follow-agent-runs.ts'

const SLOW_MS = 5000
const FAST_MS = 1000

/**
 * What the agents are doing, the latest change first. One component of a window follows it for all, and when a run has
 * ended, all read what came of it.
 */
export function useAgentActivities(): readonly AgentActivity[] {
  const [activities, setActivities] = useState<readonly AgentActivity[]>([])
  useEffect(() => {
    let last: readonly AgentActivity[] = []
    return followAgentRuns((runs) => {
      if (runs && last.length + runs.length > 0) {
        const hasEnded = last.some((run) => !runs.some((other) => isSameRun(run, other)))
        last = runs
        setActivities(runs)
        if (hasEnded) sendWindowEvent('tolvane:refresh')
      }
      return runs?.length ? FAST_MS : SLOW_MS
    })
  }, [])
  return activities
}

function isSameRun(one: AgentActivity, other: AgentActivity): boolean {
  return one.agent === other.agent && one.startedAt === other.startedAt
}
