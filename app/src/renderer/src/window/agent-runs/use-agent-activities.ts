import { useEffect, useState } from 'react'
import type { AgentActivity } from '#shared/views/agents.ts'
import { followAgentRuns } from './follow-agent-runs.ts'

const SLOW_MS = 5000
const FAST_MS = 1000

/** What the agents are doing, the latest change first. One component of a window follows it for all. */
export function useAgentActivities(): readonly AgentActivity[] {
  const [activities, setActivities] = useState<readonly AgentActivity[]>([])
  useEffect(
    () =>
      followAgentRuns((runs) => {
        if (runs) setActivities((last) => (last.length + runs.length === 0 ? last : runs)) // idle, nothing is drawn
        return runs?.length ? FAST_MS : SLOW_MS
      }),
    [],
  )
  return activities
}
