import { useState } from 'react'
import type { AgentFailureIncidentView } from '#shared/views/agent-runs.ts'
import { useReading } from '../../hooks/use-reading.ts'
import { useWindowEvent } from '../window-events.ts'

export interface AgentFailures {
  /** As they were last read, the latest first. */
  readonly failures: readonly AgentFailureIncidentView[]
  /** The last reading of them. */
  readonly hasFailed: boolean
  readonly refresh: () => Promise<void>
}

/**
 * What has failed of the agents' work. It is read again whenever something in this window may have changed it, and for
 * another value of `again`.
 */
export function useAgentFailures(again?: string): AgentFailures {
  const [failures, setFailures] = useState<AgentFailures['failures']>([])
  const [hasFailed, setHasFailed] = useState(false)
  const { refresh } = useReading({
    subject: 'failures',
    again,
    read: () => window.tolvane.agentFailureHistory(),
    onRead(read) {
      setFailures(read)
      setHasFailed(false)
    },
    onFailure: () => setHasFailed(true),
  })
  useWindowEvent('tolvane:agent-failure-change', refresh)
  return { failures, hasFailed, refresh }
}

/** The latest one that is still to be dealt with and names any of the threads. */
export function openFailureOf(
  failures: AgentFailures['failures'],
  threadIds: readonly string[],
): AgentFailureIncidentView | undefined {
  return failures.find(
    ({ resolvedAt, targetIds }) => resolvedAt === null && threadIds.some((id) => targetIds.includes(id)),
  )
}
