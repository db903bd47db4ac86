import { loggableError } from '@tolvane/agents/pass/loggable-error.ts'
import type { Clock } from '@tolvane/core/clock.ts'
import { localDay, startOfDay } from '@tolvane/core/days.ts'
import type { Db } from '@tolvane/core/db/store.ts'
import { TriageRepo } from '@tolvane/core/repos/agents/triage.ts'
import { DailyJob } from '../agents/daily-job.ts'
import type { Notifier } from './notifier.ts'
import type { RemoteAlerts } from './remote/remote-alerts.ts'

/** What waits for the user, and what the Reviewer has got through. */
export interface DayCounts {
  readonly needsDecision: number
  readonly needsReply: number
  readonly held: number
  readonly reviewedToday: number
}

export interface EveningDigestOptions {
  readonly db: Db
  readonly notifier: Notifier
  readonly remoteAlerts: RemoteAlerts
  readonly clock: Clock
}

/** At the end of each working day the user hears what still waits. */
export function eveningDigest({ db, notifier, remoteAlerts, clock }: EveningDigestOptions): DailyJob {
  const triage = new TriageRepo(db)
  return new DailyJob({
    hour: 17,
    minute: 0,
    clock,
    async run(dueAt) {
      const today = localDay(clock.now())
      const { needs_decision: needsDecision, needs_reply: needsReply, held } = triage.counts(today)
      const counts = { needsDecision, needsReply, held, reviewedToday: triage.judgedSince(startOfDay(today)) }
      const hasAppeared = notifier.eveningDigest(counts)
      // One that comes in the morning, because the machine slept, is still the digest of the day before.
      await remoteAlerts.queueEveningDigest({ ...counts, forDate: localDay(dueAt) })
      console.debug(hasAppeared ? '[digest] sent' : '[digest] nothing to report, skipped')
    },
    onError(error) {
      if (db.open) console.error('[digest] failed:', loggableError(error))
    },
  })
}
