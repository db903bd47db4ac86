import { useEffect, useState } from 'react'
import type { AgentActivity } from '#shared/views/agents.ts'
import { followAgentRuns } from './follow-agent-runs.ts'

const EVERY_MS = 1000

/** What one agent is doing, for whoever waits for it. Without an agent nothing is asked. */
export function useAgentActivity(agent: string | undefined): AgentActivity | undefined {
  const [activity, setActivity] = useState<AgentActivity>()
  useEffect(() => {
    if (agent === undefined) return setActivity(undefined) // the next action starts without the phase of this one
    return followAgentRuns((runs) => {
      if (runs) setActivity(runs.find((run) => run.agent === agent))
      return EVERY_MS
    })
  }, [agent])
  return activity
}
