import type { AgentPhase } from '#shared/views/agents.ts'

/** An agent that the user can set to work on one thread. */
export type MailAgent = 'drafter' | 'tasker'

/** How it ended: with a draft or with tasks, with nothing to write, or by a failure. */
export type DraftingOutcome = 'success' | 'neutral' | 'error'

/** Before its run is known, and when nothing runs, there is no phase. */
export function workingMessage(agent: MailAgent, phase: AgentPhase | undefined): string {
  return WORKING[agent][phase ?? 'starting']
}

export function defaultMessage(outcome: DraftingOutcome, agent: MailAgent): string {
  return ENDED[agent][outcome]
}

const WORKING: Readonly<Record<MailAgent, Readonly<Record<AgentPhase | 'starting', string>>>> = {
  drafter: {
    starting: 'Starting the Drafter',
    reading: 'Drafter is reading the thread',
    thinking: 'Drafter is composing the reply',
    saving: 'Saving the draft',
    finished: 'Saving the draft',
  },
  tasker: {
    starting: 'Starting the Tasker',
    reading: 'Tasker is reading the thread',
    thinking: 'Tasker is finding commitments',
    saving: 'Adding commitments to Tasks',
    finished: 'Adding commitments to Tasks',
  },
}

const ENDED: Readonly<Record<MailAgent, Readonly<Record<DraftingOutcome, string>>>> = {
  drafter: {
    success: 'Draft ready for review. Nothing was sent.',
    neutral: 'The Drafter read the thread and did not write a reply.',
    error: 'The Drafter could not prepare this reply.',
  },
  tasker: {
    success: 'Commitments were added to Tasks.',
    neutral: 'The Tasker found no commitments in this thread.',
    error: 'The Tasker could not read this thread for commitments.',
  },
}
