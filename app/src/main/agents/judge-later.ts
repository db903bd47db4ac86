import type { Clock } from '@tolvane/core/clock.ts'
import { AgentRepo } from '@tolvane/core/repos/agents/agents.ts'
import { type DrainServices, drainWaitingMail } from './drain-agents.ts'
import { QUEUE_AGENTS } from './queue-agents.ts'

interface JudgingServices extends DrainServices {
  readonly desktop: { isOnline(): boolean }
}

const MINUTE_MS = 60_000
const FIRST_WAIT_MS = 5 * MINUTE_MS
const LONGEST_WAIT_MS = 60 * MINUTE_MS

/**
 * Mail that could not be judged, since a call failed or the usage was spent, would else wait for other mail to come, perhaps for
 * a whole night. The waits grow as long as nothing comes of it: no mail that fails for good may cost a call every few minutes.
 */
export function judgeLater(services: JudgingServices, clock: Clock, waitMs = FIRST_WAIT_MS): void {
  const { db, runner, desktop } = services
  clock.after(waitMs, async () => {
    if (!db.open) return
    const waiting = QUEUE_AGENTS.reviewer.queueSize(db)
    const isManual = new AgentRepo(db).get('reviewer')?.runsAutomatically === 0
    const canJudge = desktop.isOnline() && !isManual && !runner.isRunning('reviewer')
    if (waiting === 0 || !canJudge) return judgeLater(services, clock)
    await drainWaitingMail(services, 'sync')
    if (!db.open) return
    const isMoving = QUEUE_AGENTS.reviewer.queueSize(db) < waiting
    judgeLater(services, clock, isMoving ? FIRST_WAIT_MS : Math.min(2 * waitMs, LONGEST_WAIT_MS))
  })
}
