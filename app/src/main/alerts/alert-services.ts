import type { ReviewedThread } from '@tolvane/agents/reviewer/reviewer.ts'
import type { Db } from '@tolvane/core/db/store.ts'
import { loggableError } from '@tolvane/core/failure-text.ts'
import { TriageRepo } from '@tolvane/core/repos/agents/triage.ts'
import { RemoteNotificationOutboxRepo } from '@tolvane/core/repos/settings/remote-notifications.ts'
import { SettingsRepo } from '@tolvane/core/repos/settings/settings.ts'
import type { SecretStore } from '@tolvane/core/secret-store.ts'
import { counted } from '@tolvane/core/text/counted.ts'
import type { DailyJob } from '../agents/daily-job.ts'
import type { Outside } from '../outside.ts'
import { openView } from '../windows/main-window.ts'
import { eveningDigest } from './evening-digest.ts'
import { Notifier } from './notifier.ts'
import { OutboxDelivery } from './remote/outbox-delivery.ts'
import { RemoteAlerts } from './remote/remote-alerts.ts'
import { RemoteChannel } from './remote/remote-channel.ts'
import { ToldReviews } from './told-reviews.ts'

export interface AlertServices {
  readonly digestJob: DailyJob
  readonly outboxDelivery: OutboxDelivery
  readonly remoteAlerts: RemoteAlerts
  readonly remoteChannel: RemoteChannel
  /**
   * Tells the user of what the Reviewer has judged, and of what an earlier process judged and never told. Call it once for a
   * whole drain, since many threads make one summary. A drain can take an hour, so while it `goesOn`, call it for safety mail
   * alone. Whatever goes wrong in it is logged, and ends no drain.
   */
  readonly notifyReviewed: (threads: readonly ReviewedThread[], goesOn?: boolean) => void
}

/** How the user hears of what can't wait: on this desktop, and on one channel away from it. */
export function alertServices(db: Db, outside: Outside, credentials: SecretStore): AlertServices {
  const { desktop, clock } = outside
  const settings = new SettingsRepo(db)
  const outbox = new RemoteNotificationOutboxRepo(db, clock.now())
  const notifier = new Notifier({
    settings,
    notifications: desktop.notifications,
    clock,
    // The tab that is open may not have its mail.
    onActivate: (threadId) => void openView(desktop, 'triage', 'all', threadId),
  })
  const shared = { db, settings, outbox, credentials }
  const isOnline = () => desktop.isOnline()
  const outboxDelivery = new OutboxDelivery({ ...shared, network: outside, isOnline })
  const remoteAlerts = new RemoteAlerts({ ...shared, clock, onQueued: () => void outboxDelivery.kick() })
  const openLink = (url: string) => desktop.openLink(url)
  const told = new ToldReviews(db)
  return {
    digestJob: eveningDigest({ db, notifier, remoteAlerts, clock }),
    outboxDelivery,
    remoteAlerts,
    remoteChannel: new RemoteChannel({ ...shared, network: outside, delivery: outboxDelivery, openLink }),
    notifyReviewed(reviewed, goesOn = false) {
      if (!db.open) return
      try {
        const until = told.latest()
        const untold = stillInFront(told.withUntold(reviewed), new TriageRepo(db))
        const threads = untold.filter(({ safety }) => safety || !goesOn)
        const conclude = () => db.open && !goesOn && told.toldUntil(until) // else the next process tells of it
        if (threads.length === 0) return void conclude()
        remoteAlerts
          .queueReviewed(threads)
          .catch((error) => console.error('[remote-notify] could not queue reviewed mail:', loggableError(error)))
          .then(conclude)
        reportToasts(notifier.afterReview(threads))
      } catch (error) {
        console.error('[notify] failed:', loggableError(error))
      }
    },
  }
}

/** A long drain can take an hour, in which mail comes in and the user works. Of several judgements the last counts. */
function stillInFront(reviewed: readonly ReviewedThread[], triage: TriageRepo): ReviewedThread[] {
  const latest = new Map(reviewed.map((thread) => [thread.threadId, thread]))
  return [...latest.values()].filter(({ threadId }) => triage.isInFront(threadId))
}

function reportToasts({ toasted, suppressed, summary }: ReturnType<Notifier['afterReview']>): void {
  const toasts = `${counted(toasted, 'toast')}${summary ? ' (summarised)' : ''}`
  if (toasted + suppressed > 0) console.debug(`[notify] ${toasts}, ${suppressed} suppressed`)
}
