import { setImmediate } from 'node:timers/promises'
import { threadMessageRevision } from '@tolvane/agents/thread/thread-revision.ts'
import type { Db } from '@tolvane/core/db/store.ts'
import { loggableError } from '@tolvane/core/failure-text.ts'
import { AgentRepo } from '@tolvane/core/repos/agents/agents.ts'
import type { AlertServices } from '../alerts/alert-services.ts'
import type { AgentRunner } from './agent-runner.ts'
import { type DrainResult, drainQueue } from './drain-queue.ts'
import type { Trigger } from './live-runs.ts'
import type { PassOutcome } from './pass-result.ts'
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
    if (name === 'reviewer') await review(services, trigger)
    else await drain(services, name, trigger)
  }
}

/** The user hears of what can't wait before the other agents have gone through it. */
async function review(services: DrainServices, trigger: Unattended): Promise<void> {
  const { runner, notifyReviewed } = services
  // Who reviews now may have read its mail before the newest came.
  if (runner.isRunning('reviewer')) runner.onceFree('reviewer', () => drainWaitingMail(services, 'sync'))
  const reviewed = await drain(services, 'reviewer', trigger, (judged) => {
    if (judged.some(({ safety }) => safety)) notifyReviewed(judged, true)
  })
  if (!runner.isRunning('reviewer')) notifyReviewed(reviewed) // else whoever reviews tells of all, once
}

/** Gives all that the agent got through. */
async function drain<Name extends AgentName>(
  services: DrainServices,
  name: Name,
  trigger: Unattended,
  /** Gets what the last pass got through when there is another. */
  onNextPass: (outcomes: readonly OutcomeOf<Name>[]) => void = () => {},
): Promise<readonly OutcomeOf<Name>[]> {
  const { db, runner } = services
  await setImmediate() // a long queue takes a while to read, and windows are answered before the next one
  const { passSize, drained } = QUEUE_AGENTS[name]
  let last: readonly OutcomeOf<Name>[] = []
  const noteLeft = leftTwice(services, name)
  const result = await drainQueue({
    next: () => waitingFor(services, name, passSize),
    async pass(ids) {
      onNextPass(last)
      const passed = await runner.run(name, ids, { trigger })
      last = passed.threads
      await noteLeft(passed.outcome)
      return passed
    },
    maxPasses: drained ? undefined : 1,
  })
  if (db.open && result.passes > 0) console.debug(`[${name}] (${trigger}) ${report(name, result)}`)
  return result.threads
}

/**
 * Has those threads rest that two passes of a drain have asked about alone, in vain, while the model answers. Else each new mail
 * would cost calls for them.
 */
function leftTwice({ db, runner }: DrainServices, name: AgentName) {
  /** What an earlier pass has left: the thread's id, and its revision by then. */
  const leftBefore = new Map<string, string>()
  return async ({ error, limitReached, failures = [] }: PassOutcome): Promise<void> => {
    if (error || limitReached || !db.open) return // it isn't the mail's fault
    const left = failures
      .filter(({ category, targetIds }) => category === 'incomplete_response' || targetIds.length === 1)
      .flatMap(({ targetIds }) => targetIds)
    const leftAgain = [...leftBefore].filter(([id]) => left.includes(id))
    for (const id of left) leftBefore.set(id, threadMessageRevision(db, id))
    if (leftAgain.length === 0 || !(await runner.answers(name))) return
    for (const [id, revision] of leftAgain) runner.refused.add(id, revision)
  }
}

/** The head of what an agent may take up unasked. The user may switch it to manual at any time. */
export function waitingFor({ db, runner }: DrainServices, name: AgentName, limit: number): string[] {
  const { queue, unaskedQueue = queue } = QUEUE_AGENTS[name]
  if (!db.open || new AgentRepo(db).get(name)?.runsAutomatically === 0) return []
  return runner.refused.othersIn((most) => unaskedQueue(db, most), limit)
}

/** The agents whose work comes with mail. The Chaser's comes with the day. */
export const MAIL_AGENTS = AGENT_NAMES.filter((name) => QUEUE_AGENTS[name].drained)

/** How much there is in the queues that are worth a drain. */
export function waitingWork(services: DrainServices): number {
  const urgent = MAIL_AGENTS.filter((name) => isWorthDrain(services, name))
  return urgent.reduce((total, name) => total + QUEUE_AGENTS[name].queueSize(services.db), 0)
}

function isWorthDrain(services: DrainServices, name: AgentName): boolean {
  const { passSize, canWait = () => false } = QUEUE_AGENTS[name]
  return waitingFor(services, name, passSize).some((id) => !canWait(services.db, id))
}

/**
 * For mail that no agent has read: before a start, before there was a model, or while the Reviewer was busy. Without any there
 * is no reason to ask once more about what was declined.
 */
export async function drainWaitingMail(services: DrainServices, trigger: 'sync' | 'startup'): Promise<void> {
  const isWaiting = MAIL_AGENTS.some((name) => isWorthDrain(services, name))
  if (isWaiting) await drainInBackground(services, trigger)
  else services.notifyReviewed([]) // the last process may have judged all and told of nothing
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
