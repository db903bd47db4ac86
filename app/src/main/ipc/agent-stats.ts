import { AgentFigures, type BuiltAgent } from '@tolvane/core/repos/agents/agent-figures.ts'
import type { AgentStats } from '#shared/views/agents.ts'
import { JEV_AND_CODEX } from '../agents/jev-routes.ts'
import { QUEUE_AGENTS } from '../agents/queue-agents.ts'
import type { Services } from '../boot.ts'

/** The actions that count as an agent's output. What it passed over is work too, but no output. */
const OUTPUT: Readonly<Record<BuiltAgent, readonly string[]>> = {
  reviewer: ['classify', 'hold'],
  sorter: ['route.assign'],
  tasker: ['task.create'],
  drafter: ['draft.write'],
  chaser: ['nudge.write'],
  vesk: ['vesk.answer'],
}

export function agentStats({ db, jev, providers, triage }: Services, agent: BuiltAgent): AgentStats {
  const figures = new AgentFigures(db)
  const queue = agent === 'vesk' ? null : QUEUE_AGENTS[agent]
  const stage = queue?.stage ?? 'chat'
  const { rate, judged } = triage.agreement(agent)
  const actions = figures.actionsToday(agent, OUTPUT[agent])
  const examined = figures.examined(agent)
  return {
    agent,
    model: jev.enabled(stage) ? JEV_AND_CODEX : providers.for(stage).model,
    agreementRate: rate,
    judged,
    processedToday: examined.today,
    outputToday: actions.output,
    outstanding: queue?.queueSize(db) ?? 0,
    actionsToday: actions.all,
    lastActiveAt: examined.lastAt ?? undefined,
    heldOpen: agent === 'reviewer' ? triage.counts().held : 0, // as many as Triage shows: the user has dealt with others
    disagreements: figures.disagreements(agent),
  }
}
