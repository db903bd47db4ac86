import type { Briefer } from '@tolvane/agents/briefer/briefer.ts'
import type { Clock } from '@tolvane/core/clock.ts'
import { localDay } from '@tolvane/core/days.ts'
import type { Db } from '@tolvane/core/db/store.ts'
import { loggableError } from '@tolvane/core/failure-text.ts'
import type { ProviderAdapter } from '@tolvane/providers/provider.ts'
import { BRIEF_TIME } from '#shared/daily-times.ts'
import type { AlertServices } from '../alerts/alert-services.ts'
import type { MailboxSession } from '../session/mailbox-session.ts'
import type { AgentRunner } from './agent-runner.ts'
import { DailyJob, LOOK_EVERY_MS } from './daily-job.ts'
import { drainAgents } from './drain-agents.ts'

export interface MorningBriefOptions {
  readonly db: Db
  readonly runner: AgentRunner
  readonly briefer: Briefer
  /** Of the brief. */
  readonly provider: ProviderAdapter
  readonly clock: Clock
  readonly isOnline: () => boolean
  readonly session: Pick<MailboxSession, 'syncState'>
  readonly alerts: AlertServices
}

/** One bad moment of the model's must not cost the user the day's brief. */
const MOST_TRIES = 4
const RETRY_MS = 15 * 60_000

/** Each morning the agents first catch up, so that the brief tells of all the mail of the night. */
export function morningBrief(options: MorningBriefOptions): DailyJob {
  const { db, runner, briefer, provider, clock, alerts } = options
  /** Gives why there is none, or nothing. */
  const write = async (dueAt: Date): Promise<string | undefined> => {
    const { available, reason = 'its route is unavailable' } = await provider.available()
    if (!db.open) return
    if (!available) return reason
    const brief = await briefer.generate()
    if (!brief) return void console.debug('[brief] nothing classified yet, skipped')
    // One that comes a day late must not take the place of the next.
    await alerts.remoteAlerts.queueMorningDigest({ forDate: localDay(dueAt), narrative: brief.narrative })
    console.debug(`[brief] built for ${brief.forDate} from ${brief.messagesRead} messages`)
  }
  return new DailyJob({
    ...BRIEF_TIME,
    clock,
    isReady: nightMailWait(options),
    async run(dueAt) {
      for (let triesLeft = MOST_TRIES; db.open && triesLeft > 0; triesLeft--) {
        await drainAgents({ ...alerts, db, runner }, 'brief')
        const failure = await write(dueAt).catch(loggableError)
        if (!failure) return
        console.warn(`[brief] not written: ${failure}`)
        if (triesLeft > 1) await new Promise<void>((resume) => clock.after(RETRY_MS, resume))
      }
    },
    onError(error) {
      if (db.open) console.error('[brief] failed:', loggableError(error))
    },
  })
}

/** A sync that fails, or a review without end, must not cost the user the brief. */
const LONGEST_WAIT_MS = 15 * 60_000
/** After a long absence one may read for longer than that. */
const LONGEST_SYNC_MS = 60 * 60_000

/**
 * Says at each look whether the mail of the night is in and judged. On a machine that slept it is yet to come: the network
 * takes a while, then the sync, then the Reviewer.
 */
function nightMailWait({ clock, isOnline, session, runner }: MorningBriefOptions): (dueAt: Date) => boolean {
  let onlineSince: number | null = null
  let lastLook = 0
  return (dueAt) => {
    const now = clock.now().getTime()
    const hasSlept = now - lastLook > 2 * LOOK_EVERY_MS
    lastLook = now
    if (!isOnline()) onlineSince = null
    else if (onlineSince === null || hasSlept) onlineSince = now
    if (onlineSince === null) return false
    const { running, requiresReconnect, intervalMs, lastSyncAt } = session.syncState
    const bringsMail = intervalMs > 0 && !requiresReconnect
    const isIn = !bringsMail || Date.parse(lastSyncAt ?? '') >= dueAt.getTime()
    if (isIn && !running && !runner.isRunning('reviewer')) return true
    return now - onlineSince >= (running ? LONGEST_SYNC_MS : LONGEST_WAIT_MS)
  }
}
