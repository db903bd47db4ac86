import type { AgentActivity, AgentPhase } from '#shared/views/agents.ts'

const AGENT_TITLES = new Map([
  ['reviewer', 'Reviewer'],
  ['sorter', 'Sorter'],
  ['tasker', 'Tasker'],
  ['drafter', 'Drafter'],
  ['chaser', 'Chaser'],
  ['vesk', 'Vesk'],
])

export const PHASE_WORDS: Readonly<Record<AgentPhase, string>> = {
  reading: 'reading the thread',
  thinking: 'thinking',
  saving: 'saving',
  finished: 'finishing',
}

export function agentTitle(agent: string): string {
  return AGENT_TITLES.get(agent) ?? agent.charAt(0).toUpperCase() + agent.slice(1)
}

/** "14s", or "2m 12s". */
export function elapsed(ms: number): string {
  const seconds = Math.max(0, Math.round(ms / 1000))
  return seconds < 60 ? `${seconds}s` : `${Math.floor(seconds / 60)}m ${seconds % 60}s`
}

/** The run that the user waits for: their own, or the one that moved last. */
export function pickAgentActivity(runs: readonly AgentActivity[]): AgentActivity | undefined {
  return runs.find(({ trigger }) => trigger === 'you') ?? runs[0]
}

/** How far a run is, without its time: "Drafter · 4 of 25", or "Drafter · thinking" where a fraction says nothing. */
export function agentProgress({ agent, phase, done, total }: AgentActivity): string {
  return `${agentTitle(agent)} · ${total > 1 ? `${done} of ${total}` : PHASE_WORDS[phase]}`
}

export function agentBarLabel(run: AgentActivity, now: number): string {
  return `${agentProgress(run)} · ${elapsed(now - Date.parse(run.startedAt))}`
}

/** What follows the sentence about an action in progress. Before its run is known, the time alone. */
export function liveSuffix(run: AgentActivity | undefined, elapsedMs: number): string {
  const phase = run && run.phase !== 'finished' ? ` · ${PHASE_WORDS[run.phase]}` : ''
  return `${phase} · ${elapsed(elapsedMs)}`
}
