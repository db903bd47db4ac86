import type { AgentConfig } from '#shared/views/agents.ts'

/**
 * All that the user looked at when they confirmed the limits. A change made anywhere gives another text, and the limits
 * have to be confirmed again.
 */
export function autonomyFingerprint(agents: readonly AgentConfig[]): string {
  return agents
    .map(({ id, autonomy, confidenceFloor, runsAutomatically }) =>
      [id, autonomy, confidenceFloor, runsAutomatically ? '1' : '0'].join(':'),
    )
    .sort()
    .join('|')
}
