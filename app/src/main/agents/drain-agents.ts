import { setImmediate } from 'node:timers/promises'
import type { Db } from '@tolvane/core/db/store.ts'
import { loggableError } from '@tolvane/core/failure-text.ts'
import { AgentRepo } from '@tolvane/core/repos/agents/agents.ts'
import type { AlertServices } from '../alerts/alert-services.ts'
import type { MailboxSession } from '../session/mailbox-session.ts'
import type { AgentRunner } from './agent-runner.ts'
import { type DrainResult, drainQueue } from './drain-queue.ts'
import type { Trigger } from './live-runs.ts'
import { AGENT_NAMES, type AgentName, type OutcomeOf, QUEUE_AGENTS } from './queue-agents.ts'

/** What a drain needs of the application's services. */
export interface DrainServices {
  readonly db: Db
  readonly runner: AgentRunner
  readonly notifyReviewed: AlertServices['notifyReviewed']
  readonly session: Pick<MailboxSession, 'isWhole' | 'callAgents'>
}

type Unattended = Exclude<Trigger, 'you'>

/**
 * Lets all agents work through their queues, one after the other. A queue that is empty costs nothing. Two drains can run
 * beside each other: the later one leaves out whoever is busy.
 */
export async function drainAgents(services: DrainServices, trigger: Unattended): Promise<void> {
  for (const name of AGENT_NAMES) {
    if (name === 'reviewer') await review(services, trigger)
    else await drain(services, name, trigger)
  }
}

/** The user hears of what can't wait before the other agents have gone through it. */
async function review(services: DrainServices, trigger: Unattended): Promise<void> {
  const { runner, notifyReviewed } = services
  // Who reviews now may have read its mail before the newest came.
  if (runner.isRunning('reviewer')) runner.onceFree('reviewer', () => drainWaitingMail(services, 'sync'))
  const reviewed = await drain(services, 'reviewer', trigger)
  if (!runner.isRunning('reviewer')) notifyReviewed(reviewed) // else whoever reviews tells of all, once
}

/** Gives all that the agent got through. */
async function drain<Name extends AgentName>(
  { db, runner, session }: DrainServices,
  name: Name,
  trigger: Unattended,
): Promise<readonly OutcomeOf<Name>[]> {
  await setImmediate() // a long queue takes a while to read, and windows are answered before the next one
  const isManual = () => new AgentRepo(db).get(name)?.runsAutomatically === 0 // the user may switch it at any time
  const { passSize, drained, queue, unaskedQueue = queue } = QUEUE_AGENTS[name]
  const result = await drainQueue({
    next() {
      const waiting = !db.open || isManual() ? [] : unaskedQueue(db, passSize)
      if (waiting.length === 0 || session.isWhole) return waiting.map(({ id }) => id)
      session.callAgents() // a long drain can meet a sync that has a whole weekend to read
      return []
    },
    pass: (ids) => runner.run(name, ids, { trigger }),
    maxPasses: drained ? undefined : 1,
  })
  if (db.open && result.passes > 0) console.debug(`[${name}] (${trigger}) ${report(name, result)}`)
  return result.threads
}

/**
 * For mail that nobody has judged: before a start, before there was a model, or while the Reviewer was busy. Without any
 * there is no reason to ask once more about what was declined. While a sync reads, it waits for the end of that.
 */
export async function drainWaitingMail(services: DrainServices, trigger: 'sync' | 'startup'): Promise<void> {
  const { db, notifyReviewed, session } = services
  const isWaiting = db.open && waitingWork(db) > 0
  if (isWaiting && session.isWhole) await drainInBackground(services, trigger)
  else if (isWaiting) session.callAgents()
  else notifyReviewed([]) // the last process may have judged all and told of nothing
}

/** What waits for the agents that run by themselves. The Chaser's work comes with the day, and not with mail. */
export function waitingWork(db: Db): number {
  const agents = new AgentRepo(db)
  const automatic = AGENT_NAMES.filter(
    (name) => QUEUE_AGENTS[name].drained && agents.get(name)?.runsAutomatically !== 0,
  )
  return automatic.reduce((total, name) => total + QUEUE_AGENTS[name].queueSize(db), 0)
}

/** No one waits for it: the next drain takes up what remains. */
export async function drainInBackground(services: DrainServices, trigger: 'sync' | 'startup'): Promise<void> {
  try {
    if (services.db.open) await drainAgents(services, trigger)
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
