import type { AgentConfig } from '#shared/views/agents.ts'

/** Until the agents are known, each counts as on: nothing that the user looks for may come late. */
export function isAgentOn(agents: readonly AgentConfig[] | undefined, agentId: string): boolean {
  return agents?.find(({ id }) => id === agentId)?.enabled !== false
}
