import type { AgentActivity } from '#shared/views/agents.ts'

/**
 * Asks for the runs of all agents, at once and then again and again. `take` gets each answer, or null for a failed
 * request, and gives the wait until the next one. Returns what ends it.
 */
export function followAgentRuns(take: (runs: readonly AgentActivity[] | null) => number): () => void {
  let isOver = false
  let timer: ReturnType<typeof setTimeout> | undefined
  const ask = async () => {
    const runs = await window.tolvane.agentActivity().catch(() => null)
    if (!isOver) timer = setTimeout(ask, take(runs))
  }
  ask()
  return () => {
    isOver = true
    clearTimeout(timer)
  }
}
