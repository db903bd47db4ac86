import type { AgentRunCalls } from '#shared/bridge.ts'
import type { ChaserOutcome, DrafterOutcome, SorterOutcome, TaskerOutcome } from '#shared/views/agent-runs.ts'
import { incidentIdFrom } from '../agents/incident-retries.ts'
import { draftReply, extractTasks } from '../agents/named-threads.ts'
import type { PassResult } from '../agents/pass-result.ts'
import { type AgentName, QUEUE_AGENTS } from '../agents/queue-agents.ts'
import type { Services } from '../boot.ts'
import { asId } from './arguments.ts'
import { clampLimit } from './bounds.ts'
import type { Handlers } from './handlers.ts'

/** Each request is one pass at most. What keeps it from running is no failure of the call: the outcome says it. */
export function agentRunHandlers({
  agentFailures,
  notifyReviewed,
  retries,
  runner,
}: Services): Handlers<AgentRunCalls> {
  const runQueue = <Name extends AgentName>(name: Name, limit: unknown) =>
    runner.run(name, clampLimit(limit, QUEUE_AGENTS[name].passSize), { trigger: 'you' })
  return {
    runReviewer: async (limit) => {
      const { outcome, threads } = await runQueue('reviewer', limit)
      notifyReviewed(threads)
      return outcome
    },
    runSorter: async (limit) => toSorterOutcome(await runQueue('sorter', limit)),
    runTasker: async (limit) => toTaskerOutcome(await runQueue('tasker', limit)),
    runDrafter: async (limit) => toDrafterOutcome(await runQueue('drafter', limit)),
    runChaser: async (limit) => toChaserOutcome(await runQueue('chaser', limit)),

    extractTasks: async (threadId) => {
      const result = await extractTasks(runner, asId(threadId))
      return { ...toTaskerOutcome(result), standing: result.threads.flatMap(({ standing }) => standing) }
    },
    draftReply: async (threadId) => toDrafterOutcome(await draftReply(runner, asId(threadId))),

    agentActivity: () => runner.activity(),
    agentFailureHistory: () => agentFailures.recent(),
    retryFailedItems: async (incidentId) => retries.retry(incidentIdFrom(incidentId)),
    dismissAgentFailure: async (incidentId) => agentFailures.resolveIncident(incidentIdFrom(incidentId)),
  }
}

type Ended = PassResult<unknown>

// Each agent's screens have words of their own for what was read, what came of it, and what didn't.

function toSorterOutcome({ outcome: { reviewed, held, ...rest }, made }: Ended): SorterOutcome {
  return { ...rest, scanned: reviewed, routed: made, unlabelled: held }
}

function toTaskerOutcome({ outcome: { reviewed, held, ...rest }, made }: Ended): TaskerOutcome {
  return { ...rest, scanned: reviewed, created: made, declined: held }
}

function toDrafterOutcome({ outcome: { reviewed, held, ...rest }, made }: Ended): DrafterOutcome {
  return { ...rest, scanned: reviewed, drafted: made, skipped: held }
}

function toChaserOutcome({ outcome: { reviewed, held, ...rest }, made }: Ended): ChaserOutcome {
  return { ...rest, scanned: reviewed, nudged: made, skipped: held }
}
