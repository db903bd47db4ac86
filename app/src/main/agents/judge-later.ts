import type { ReviewedThread } from '@tolvane/agents/reviewer/reviewer.ts'
import { threadMessageRevision } from '@tolvane/agents/thread/thread-revision.ts'
import type { Clock } from '@tolvane/core/clock.ts'
import type { Db } from '@tolvane/core/db/store.ts'
import { loggableError } from '@tolvane/core/failure-text.ts'
import { AgentFailureRepo } from '@tolvane/core/repos/agents/agent-failures.ts'
import type { MailboxSession } from '../session/mailbox-session.ts'
import { type DrainServices, drainWaitingMail, MAIL_AGENTS, waitingFor, waitingWork } from './drain-agents.ts'
import { refusal } from './pass-result.ts'

interface JudgingServices extends DrainServices {
  readonly desktop: { isOnline(): boolean }
  readonly session: Pick<MailboxSession, 'isWhole' | 'callAgents'>
}

const LOOK_EVERY_MS = 5 * 60_000
/** An hour. */
const MOST_LOOKS_BETWEEN = 11
/** A quarter of an hour, for calls that cost nothing, since the model turns all of them away. */
const MOST_LOOKS_IF_FREE = 2
/** As many as the Reviewer puts into one call. */
const FEW = 5

/** What the last try has left, and how many looks go by before the next. */
interface LastTry {
  readonly left: number
  readonly looksBetween: number
  readonly looksToGo: number
}

/**
 * Work that could not be done, since a call failed or the usage was spent, would else wait for other mail to come, perhaps for a
 * whole night. The waits grow as long as nothing comes of it: no mail that fails for good may cost a call every few minutes.
 */
export function judgeLater(services: JudgingServices, clock: Clock, last: LastTry | null = null): void {
  clock.after(LOOK_EVERY_MS, async () => {
    const next = await look(services, last).catch((error) => {
      console.error('[agents] could not look for work:', loggableError(error))
      return last
    })
    if (services.db.open) judgeLater(services, clock, next)
  })
}

/** Gives the try that the next look has to know of, if any. */
async function look(services: JudgingServices, last: LastTry | null): Promise<LastTry | null> {
  const { db, runner, desktop, session } = services
  const waiting = waitingWork(services)
  if (waiting === 0 || !desktop.isOnline() || runner.isRunning('reviewer')) return null
  if (last && waiting <= last.left && last.looksToGo > 0) return { ...last, looksToGo: last.looksToGo - 1 }
  if (!session.isWhole) {
    session.callAgents()
    return last
  }
  const startedAt = new Date().toISOString()
  await drainWaitingMail(services, 'sync')
  while (await getsPastRefusals(services)) await drainWaitingMail(services, 'sync')
  if (!db.open) return null
  const left = waitingWork(services)
  const most = isTurnedAway(db, startedAt) ? MOST_LOOKS_IF_FREE : MOST_LOOKS_BETWEEN
  const looksBetween = left < waiting || !last ? 0 : Math.min(2 * last.looksBetween + 1, most)
  return { left, looksBetween, looksToGo: looksBetween }
}

/** Since then an agent has found its usage spent, or nobody signed in. */
function isTurnedAway(db: Db, since: string): boolean {
  const failures = new AgentFailureRepo(db).recent()
  return failures.some(
    ({ category, lastAt }) => lastAt >= since && ['quota', 'provider_unavailable'].includes(category),
  )
}

/**
 * After a drain that got stuck: asks about each of the next threads alone, and has those rest that the model refuses. Gives
 * whether the others can go on.
 */
async function getsPastRefusals(services: DrainServices): Promise<boolean> {
  const { db, runner, notifyReviewed } = services
  const stuck = MAIL_AGENTS.find((name) => waitingFor(services, name, 2).length > 1) // one alone keeps no other waiting
  if (!stuck) return false
  const reviewed: ReviewedThread[] = []
  let goesOn = false
  for (const id of waitingFor(services, stuck, FEW)) {
    if (!db.open) return false // the application has quit meanwhile
    const revision = threadMessageRevision(db, id)
    const pass = runner.run(stuck, [id], { trigger: 'sync' })
    const { threads, outcome } = await pass.catch((error) => refusal(loggableError(error)))
    if (stuck === 'reviewer') reviewed.push(...(threads as readonly ReviewedThread[]))
    if (threads.length === 0) {
      if (outcome.failed === 0 || !(await runner.answers(stuck))) break // it isn't the mail's fault
      runner.refused.add(id, revision)
    }
    goesOn = true
  }
  if (reviewed.length > 0) notifyReviewed(reviewed)
  return goesOn
}
