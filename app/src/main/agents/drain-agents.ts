import { setImmediate } from 'node:timers/promises'
import type { Db } from '@tolvane/core/db/store.ts'
import { loggableError } from '@tolvane/core/failure-text.ts'
import { AgentRepo } from '@tolvane/core/repos/agents/agents.ts'
import type { AlertServices } from '../alerts/alert-services.ts'
import type { AgentRunner } from './agent-runner.ts'
import { type DrainResult, drainQueue } from './drain-queue.ts'
import { pendingAgentIds } from './failure-history.ts'
import type { Trigger } from './live-runs.ts'
import { AGENT_NAMES, type AgentName, type OutcomeOf, QUEUE_AGENTS } from './queue-agents.ts'

/** What a drain needs of the application's services. */
export interface DrainServices {
  readonly db: Db
  readonly runner: AgentRunner
  readonly notifyReviewed: AlertServices['notifyReviewed']
}

type Unattended = Exclude<Trigger, 'you'>

/**
 * Lets all agents work through their queues, one after the other. A queue that is empty costs nothing. Two drains can run
 * beside each other: the later one leaves out whoever is busy.
 */
export async function drainAgents(services: DrainServices, trigger: Unattended): Promise<void> {
  for (const name of AGENT_NAMES) {
    // The user hears of what can't wait before the other agents have gone through it.
    if (name === 'reviewer') services.notifyReviewed(await drain(services, name, trigger))
    else await drain(services, name, trigger)
  }
}

/** Gives all that the agent got through. */
async function drain<Name extends AgentName>(
  { db, runner }: DrainServices,
  name: Name,
  trigger: Unattended,
): Promise<readonly OutcomeOf<Name>[]> {
  await setImmediate() // a long queue takes a while to read, and windows are answered before the next one
  if (!db.open) return [] // the application has quit
  if (new AgentRepo(db).get(name)?.runsAutomatically === 0) return []
  const { passSize, drained } = QUEUE_AGENTS[name]
  const result = await drainQueue({
    next: () => (db.open ? pendingAgentIds(db, name, passSize) : []),
    pass: (ids) => runner.run(name, ids, { trigger }),
    maxPasses: drained ? undefined : 1,
  })
  if (db.open && result.passes > 0) console.debug(`[${name}] (${trigger}) ${report(name, result)}`)
  return result.threads
}

/**
 * For new mail, and for what nobody has looked at before a start or before there was a model. No one waits for it: the next
 * drain takes up what remains.
 */
export async function drainInBackground(services: DrainServices, trigger: 'sync' | 'startup'): Promise<void> {
  const { db } = services
  try {
    // Without new mail there is no reason to ask once more about what was declined.
    const isNeeded = db.open && (trigger === 'sync' || QUEUE_AGENTS.reviewer.queueSize(db) > 0)
    if (isNeeded) await drainAgents(services, trigger)
  } catch (error) {
    const which = trigger === 'sync' ? 'background' : trigger
    console.error(`[agents] ${which} pass failed:`, loggableError(error))
  }
}

function report(name: AgentName, { passes, reviewed, made, held, failed, stop, error }: DrainResult<unknown>): string {
  const { drained, passed } = QUEUE_AGENTS[name]
  const counts = { read: reviewed, made, held }
  const reason = error ? ` — ${error}` : ''
  if (!drained) return passed(counts) + reason
  return `drained in ${passes} pass${passes === 1 ? '' : 'es'}: ${drained(counts)}, ${failed} failed · ${stop}${reason}`
}
