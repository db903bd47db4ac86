import type { AgentRunner } from './agent-runner.ts'
import type { PassResult } from './pass-result.ts'
import type { OutcomeOf } from './queue-agents.ts'

// Passes over the one thread that the user names.

const NO_DRAFT = 'The Drafter could not produce a usable reply draft. Try again.'

/** The Drafter writes also where it sees no need for a reply. That it wrote none is an error here. */
export async function draftReply(
  runner: AgentRunner,
  threadId: string,
  instructions?: string,
): Promise<PassResult<OutcomeOf<'drafter'>>> {
  const request = { trigger: 'you', mode: 'explicit', forceDraft: true, instructions } as const
  const result = await runner.run('drafter', [threadId], request)
  const { outcome, made } = result
  if (made > 0) return result
  const error = outcome.error ?? outcome.failures?.[0]?.message ?? NO_DRAFT // a spent quota alone is no error of a pass
  return { ...result, outcome: { ...outcome, error } }
}

export function extractTasks(runner: AgentRunner, threadId: string): Promise<PassResult<OutcomeOf<'tasker'>>> {
  return runner.run('tasker', [threadId], { trigger: 'you', mode: 'explicit' })
}
