import { randomUUID } from 'node:crypto'
import type { Db } from '@tolvane/core/db/store.ts'
import { mayDeliver } from '@tolvane/core/repos/settings/notification-settings.ts'
import type { OutboxItem, RemoteNotificationOutboxRepo } from '@tolvane/core/repos/settings/remote-notifications.ts'
import type { SettingsRepo } from '@tolvane/core/repos/settings/settings.ts'
import type { SecretStore } from '@tolvane/core/secret-store.ts'
import { testAlert } from './alert-texts.ts'
import { commonObstacle, deliveryFailure, type Network, sendPayload } from './chat-services.ts'
import { type RemoteCredential, readCredential } from './credential.ts'

export interface OutboxDeliveryOptions {
  readonly db: Db
  readonly settings: SettingsRepo
  readonly outbox: RemoteNotificationOutboxRepo
  readonly credentials: SecretStore
  readonly network: Network
  readonly isOnline: () => boolean
}

const MINUTE_MS = 60_000
const SOONEST_MS = 50
const LATEST_MS = 30 * MINUTE_MS

/**
 * Brings the alerts of the outbox to the connected channel, one after the other. While a request is out, anything may
 * change: the channel, the settings, or the application quits. So all of that is asked anew for each alert.
 */
export class OutboxDelivery {
  readonly #options: OutboxDeliveryOptions
  #isRunning = false
  /** There may be more to do than it saw when it began. */
  #isKickedAgain = false
  #cancelTimer = () => {}
  /** What kept one alert from that channel would keep all others too. */
  #rest = { channelId: '', untilMs: 0 }

  constructor(options: OutboxDeliveryOptions) {
    this.#options = options
  }

  /** Delivers all that is due, and from then on by itself what falls due later. It never fails, and nobody waits for it. */
  async kick(): Promise<void> {
    if (this.#isRunning) {
      this.#isKickedAgain = true
      return
    }
    this.#isRunning = true
    this.#isKickedAgain = false
    this.#cancelTimer()
    const waitMs = await this.#deliverDue().catch(() => MINUTE_MS) // the store failed, as on a full disk
    this.#isRunning = false
    if (this.#isKickedAgain) this.#startAfter(0)
    else if (waitMs !== null) this.#startAfter(waitMs)
  }

  /** Sends it at once, paused or not, and never again by itself. It fails with a sentence for the user. */
  async sendTest(channel: RemoteCredential): Promise<void> {
    const { db, outbox, network } = this.#options
    const now = network.clock.now()
    const alert = testAlert(channel, randomUUID())
    outbox.queue(alert, now)
    const queued = outbox.due(now, Number.MAX_SAFE_INTEGER).find(({ eventKey }) => eventKey === alert.eventKey)
    const begun = queued && outbox.claim(queued.id, now)
    if (!begun) throw new Error('The test alert could not be queued.')
    const failure = await sendPayload(network, channel, begun).then(() => null, deliveryFailure)
    const endedAt = network.clock.now()
    if (db.open && !failure) outbox.delivered(begun.id, endedAt)
    if (db.open && failure) outbox.failed(begun.id, failure.message, { permanent: true }, endedAt)
    if (failure) throw failure
  }

  /** Gives the time until there may be more to do, or null when a kick will come with it. */
  async #deliverDue(): Promise<number | null> {
    const { db, settings, outbox, credentials, network, isOnline } = this.#options
    const { clock } = network
    const channel = await readCredential(credentials)
    const isOpen = () => db.open && settings.notifications().remoteAlerts
    if (!channel || !isOpen()) return null
    if (!isOnline()) return MINUTE_MS
    const restsUntilMs = () => (this.#rest.channelId === channel.channelId ? this.#rest.untilMs : 0)
    for (const alert of outbox.due(clock.now())) {
      if (alert.channelId !== channel.channelId) outbox.cancelChannel(alert.channelId, clock.now())
      else if (restsUntilMs() <= clock.now().getTime()) await this.#deliver(alert, channel)
      if (!isOpen()) return null
    }
    const next = outbox.nextDueAt(channel.channelId)
    return next === null ? null : Math.max(new Date(next).getTime(), restsUntilMs()) - clock.now().getTime()
  }

  async #deliver(alert: OutboxItem, channel: RemoteCredential): Promise<void> {
    const { settings, outbox, network } = this.#options
    const now = network.clock.now()
    if (!mayDeliver(settings.notifications(), outbox.isAboutSafety(alert), now)) {
      outbox.postpone(alert.id, nextFullHour(now), now) // it was held up until quiet hours had begun
      return
    }
    const begun = outbox.claim(alert.id, now) // none when it was called off meanwhile
    if (begun) await this.#send(begun, channel)
  }

  async #send(alert: OutboxItem, channel: RemoteCredential): Promise<void> {
    const { db, outbox, network } = this.#options
    const failure = await sendPayload(network, channel, alert).then(() => null, deliveryFailure)
    const obstacle = failure && (await commonObstacle(network, channel, failure))
    if (!db.open) return // the application has quit; the next start sends the alert again
    const now = network.clock.now()
    if (!failure) return outbox.delivered(alert.id, now)

    const ownWaitMs = obstacle || alert.attempts === 1 ? MINUTE_MS : 5 * MINUTE_MS
    const retryAt = new Date(now.getTime() + (failure.retryAfterMs || ownWaitMs)) // no wait at all would never end
    if (obstacle) {
      this.#rest = { channelId: channel.channelId, untilMs: retryAt.getTime() }
      outbox.heldUp(alert.id, obstacle, retryAt, now)
    } else {
      outbox.failed(alert.id, failure.message, { permanent: failure.permanent, retryAt }, now)
    }
  }

  #startAfter(waitMs: number): void {
    const boundedMs = Math.min(Math.max(waitMs, SOONEST_MS), LATEST_MS)
    this.#cancelTimer = this.#options.network.clock.after(boundedMs, () => void this.kick())
  }
}

/** Quiet hours end on the hour, and which they are can change. */
function nextFullHour(now: Date): Date {
  const next = new Date(now)
  next.setHours(now.getHours() + 1, 0, 0, 0)
  return next
}
