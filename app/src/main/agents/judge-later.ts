import type { ReviewedThread } from '@tolvane/agents/reviewer/reviewer.ts'
import type { Clock } from '@tolvane/core/clock.ts'
import { AgentRepo } from '@tolvane/core/repos/agents/agents.ts'
import { type DrainServices, drainWaitingMail, waitingWork } from './drain-agents.ts'
import { pendingAgentIds } from './failure-history.ts'

interface JudgingServices extends DrainServices {
  readonly desktop: { isOnline(): boolean }
}

const MINUTE_MS = 60_000
const LOOK_EVERY_MS = 5 * MINUTE_MS
const LONGEST_WAIT_MS = 60 * MINUTE_MS

/** What the last try has left, and how long that may wait for the next. */
interface LastTry {
  readonly left: number
  readonly at: number
  readonly waitMs: number
}

/**
 * Mail that could not be judged, since a call failed or the usage was spent, would else wait for other mail to come, perhaps for
 * a whole night. The waits grow as long as nothing comes of it: no mail that fails for good may cost a call every few minutes.
 */
export function judgeLater(services: JudgingServices, clock: Clock, last?: LastTry): void {
  const { db, runner, desktop, session } = services
  clock.after(LOOK_EVERY_MS, async () => {
    if (!db.open) return
    const waiting = waitingWork(db)
    const at = clock.now().getTime()
    const canJudge = desktop.isOnline() && !runner.isRunning('reviewer')
    if (waiting === 0 || !canJudge) return judgeLater(services, clock)
    const isTooEarly = last && waiting <= last.left && at - last.at < last.waitMs
    if (isTooEarly || !session.isWhole) return judgeLater(services, clock, last)
    await drainWaitingMail(services, 'sync')
    if (db.open && (await judgeEachAlone(services)) > 0) await drainWaitingMail(services, 'sync')
    if (!db.open) return
    const left = waitingWork(db)
    const waitMs = left < waiting || !last ? LOOK_EVERY_MS : Math.min(2 * last.waitMs, LONGEST_WAIT_MS)
    judgeLater(services, clock, { left, at, waitMs })
  })
}

/**
 * A model can refuse one mail for good, and with it each call that also asks about others. Two refusals in a row are the
 * route's. Returns how many were judged.
 */
async function judgeEachAlone({ db, runner, notifyReviewed, session }: DrainServices): Promise<number> {
  const judged: ReviewedThread[] = []
  const waiting = pendingAgentIds(db, 'reviewer', 25)
  const mayGoOn = () => db.open && session.isWhole && new AgentRepo(db).get('reviewer')?.runsAutomatically !== 0
  for (let at = 0, refused = 0; waiting.length > 1 && at < waiting.length && refused < 2 && mayGoOn(); at++) {
    const { threads } = await runner.run('reviewer', [waiting[at]], { trigger: 'sync' })
    judged.push(...threads)
    refused = threads.length > 0 ? 0 : refused + 1
  }
  if (judged.length > 0) notifyReviewed(judged)
  return judged.length
}
