import type { Clock } from '@tolvane/core/clock.ts'
import type { Db } from '@tolvane/core/db/store.ts'
import {
  inQuietHours,
  mayDeliver,
  type NotificationSettings,
} from '@tolvane/core/repos/settings/notification-settings.ts'
import type { OutboxInput, RemoteNotificationOutboxRepo } from '@tolvane/core/repos/settings/remote-notifications.ts'
import type { SettingsRepo } from '@tolvane/core/repos/settings/settings.ts'
import type { SecretStore } from '@tolvane/core/secret-store.ts'
import type { DayCounts } from '../day-counts.ts'
import { type AlertedThread, eveningAlert, morningAlert, summaryAlert, threadAlert, triggerFor } from './alert-texts.ts'
import { type RemoteCredential, readCredential } from './credential.ts'

export interface RemoteAlertsOptions {
  readonly db: Db
  readonly settings: SettingsRepo
  readonly outbox: RemoteNotificationOutboxRepo
  readonly credentials: SecretStore
  readonly clock: Pick<Clock, 'now'>
  /** There is something to deliver. */
  readonly onQueued: () => void
}

const MAX_INDIVIDUAL = 3

/** Decides what reaches the user away from this machine. What quiet hours hold back is not told later. */
export class RemoteAlerts {
  readonly #options: RemoteAlertsOptions
  /** The first review after a start, or for a new channel, may be of a whole night's mail. */
  #reviewedFor: string | null = null

  constructor(options: RemoteAlertsOptions) {
    this.#options = options
  }

  /** Takes all threads of one review, or of a drain. */
  async queueReviewed(threads: readonly AlertedThread[]): Promise<void> {
    if (threads.length === 0) return
    const open = await this.#openChannel()
    if (!open) return
    const { channel, settings } = open
    const { outbox, clock, onQueued } = this.#options
    const now = clock.now()
    const isFirst = this.#reviewedFor !== channel.channelId
    this.#reviewedFor = channel.channelId

    const alerts = threads.flatMap((thread) => {
      const trigger = triggerFor(thread, settings.urgentScore)
      if (!trigger || !mayDeliver(settings, thread.safety, now)) return []
      return [{ thread, alert: threadAlert(channel, thread, trigger, settings.remotePrivacy) }]
    })
    if (alerts.length === 0) return
    if (isFirst || alerts.length > MAX_INDIVIDUAL) this.#queueSummary(alerts, open, now)
    else for (const { alert } of alerts) outbox.queue(alert, now)
    onQueued()
  }

  /** `forDate`: the day whose digest it is. */
  queueMorningDigest(brief: { readonly forDate: string; readonly narrative: string }): Promise<void> {
    return this.#queueDigest(({ channel, settings }) => morningAlert(channel, brief, settings.remotePrivacy))
  }

  async queueEveningDigest({ forDate, ...counts }: DayCounts & { readonly forDate: string }): Promise<void> {
    const { needsDecision, needsReply, held, reviewedToday } = counts
    if (needsDecision + needsReply + held + reviewedToday === 0) return
    await this.#queueDigest(({ channel }) => eveningAlert(channel, forDate, counts))
  }

  async #queueDigest(digest: (open: OpenChannel) => OutboxInput): Promise<void> {
    const { outbox, clock, onQueued } = this.#options
    const open = await this.#openChannel()
    if (!open?.settings.remoteDigest || inQuietHours(open.settings, clock.now())) return
    outbox.queue(digest(open), clock.now())
    onQueued()
  }

  /** The threads' own alerts are reserved: none of them alerts by itself before its conversation goes on. */
  #queueSummary(
    alerts: readonly { readonly thread: AlertedThread; readonly alert: OutboxInput }[],
    { channel, settings }: OpenChannel,
    now: Date,
  ): void {
    const { db, outbox } = this.#options
    db.transaction(() => {
      const fresh = alerts.filter(({ alert }) => outbox.reserve(alert, now)).map(({ thread }) => thread)
      if (fresh.length > 0) outbox.queue(summaryAlert(channel, fresh, settings.remotePrivacy), now)
    })()
  }

  /** Null when there is none, when the user has paused it, or when the application has quit meanwhile. */
  async #openChannel(): Promise<OpenChannel | null> {
    const { db, credentials, settings } = this.#options
    const channel = await readCredential(credentials)
    if (!channel || !db.open) return null
    const current = settings.notifications()
    return current.remoteAlerts ? { channel, settings: current } : null
  }
}

interface OpenChannel {
  readonly channel: RemoteCredential
  readonly settings: NotificationSettings
}
