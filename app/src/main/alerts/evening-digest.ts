import type { Clock } from '@tolvane/core/clock.ts'
import { localDay } from '@tolvane/core/days.ts'
import type { Db } from '@tolvane/core/db/store.ts'
import { loggableError } from '@tolvane/core/failure-text.ts'
import { DIGEST_TIME } from '#shared/daily-times.ts'
import { DailyJob } from '../agents/daily-job.ts'
import { dayCounts } from './day-counts.ts'
import type { Notifier } from './notifier.ts'
import type { RemoteAlerts } from './remote/remote-alerts.ts'

export interface EveningDigestOptions {
  readonly db: Db
  readonly notifier: Notifier
  readonly remoteAlerts: RemoteAlerts
  readonly clock: Clock
}

/** At the end of each day the user hears what still waits. Once that day is over, the morning's brief says it. */
export function eveningDigest({ db, notifier, remoteAlerts, clock }: EveningDigestOptions): DailyJob {
  return new DailyJob({
    ...DIGEST_TIME,
    clock,
    async run(dueAt) {
      const today = localDay(clock.now())
      if (localDay(dueAt) !== today) return console.debug('[digest] slept through, skipped')
      const counts = dayCounts(db, today)
      const hasAppeared = notifier.eveningDigest(counts)
      await remoteAlerts.queueEveningDigest({ ...counts, forDate: today })
      console.debug(hasAppeared ? '[digest] sent' : '[digest] nothing to report, skipped')
    },
    onError(error) {
      if (db.open) console.error('[digest] failed:', loggableError(error))
    },
  })
}
