/*
 * Connects, pairs, tests, pauses and disconnects the single channel whose credential the secret
 * store holds. A Telegram chat and a webhook take different ways to a credential, but both end in
 * `#connect`, which greets the new channel before it replaces the old one. Whether alerts go out
 * is a separate flag in the settings, so a paused channel keeps its credential. Each public action
 * ends by reading the status anew from the store, the outbox, the settings and the pairing.
 */
import { randomUUID } from 'node:crypto'
import type { Db } from '@tolvane/core/db/store.ts'
import type { RemoteNotificationOutboxRepo } from '@tolvane/core/repos/settings/remote-notifications.ts'
import type { SettingsRepo } from '@tolvane/core/repos/settings/settings.ts'
import type { SecretStore } from '@tolvane/core/secret-store.ts'
import type { Desktop } from '@tolvane/desktop/desktop.ts'
import type { RemoteNotificationStatus } from '#shared/views/notifications.ts'
import { connectionAlert } from './alert-texts.ts'
import { type Network, sendPayload } from './chat-services.ts'
import {
  cleanLabel,
  type RemoteCredential,
  readCredential,
  SERVICE_NAMES,
  type WebhookCredential,
} from './credential.ts'
import type { OutboxDelivery } from './outbox-delivery.ts'
import { TelegramPairing } from './telegram-pairing.ts'
import { validateWebhookUrl } from './webhook-url.ts'

export interface RemoteChannelOptions {
  readonly db: Db
  readonly settings: SettingsRepo
  readonly outbox: RemoteNotificationOutboxRepo
  readonly credentials: SecretStore
  readonly network: Network
  readonly delivery: OutboxDelivery
  readonly openLink: Desktop['openLink']
}

/**
 * The one place away from this machine where the user's alerts arrive: a private chat with their own Telegram bot, or a
 * channel of Discord or Slack. What fails here fails with a sentence for the user. No token, chat or webhook ever leaves
 * by a status.
 */
export class RemoteChannel {
  readonly #options: RemoteChannelOptions
  /**
   * Held in memory alone: a restart forgets a pairing that has begun, but not a connected channel.
   */
  readonly #pairing: TelegramPairing

  constructor(options: RemoteChannelOptions) {
    this.#options = options
    this.#pairing = new TelegramPairing(options.network, options.openLink)
  }

  async status(): Promise<RemoteNotificationStatus> {
    const { outbox, settings, credentials, network } = this.#options
    const channel = await readCredential(credentials)
    const queuedCount = channel ? outbox.queuedCount(channel.channelId) : 0
    // A pairing hides the connected channel and its errors, though `queuedCount` is still that
    // channel's. The getter drops a pairing that has expired, so the status then returns to the
    // channel by itself.
    const { pending } = this.#pairing
    if (pending) {
      return {
        state: 'pairing',
        kind: 'telegram',
        botUsername: pending.botUsername,
        pairingCode: pending.code,
        pairingExpiresAt: pending.expiresAt.toISOString(),
        queuedCount,
        requiresAction: true,
      }
    }
    if (!channel) return { state: 'disconnected', queuedCount, requiresAction: false }
    const { channelId, kind, destinationLabel } = channel
    const { remoteAlerts } = settings.notifications()
    // Null becomes undefined here because `requiresAction` compares with undefined; a null left in
    // place would ask for action without an error.
    const error = outbox.lastError(channelId, remoteAlerts ? network.clock.now() : null) ?? undefined
    // An error comes before the pause, so a paused channel can still report one.
    return {
      state: error ? 'error' : remoteAlerts ? 'connected' : 'paused',
      kind,
      destinationLabel,
      botUsername: kind === 'telegram' ? channel.botUsername : undefined,
      lastSuccessfulDelivery: outbox.lastDeliveredAt(channelId) ?? undefined,
      queuedCount,
      error,
      requiresAction: error !== undefined,
    }
  }

  /** Opens the chat with the bot. A channel that is connected takes alerts until the user has answered there. */
  async beginTelegramPairing(token: string): Promise<RemoteNotificationStatus> {
    // A token that is refused leaves an earlier pairing open. One that is accepted replaces it,
    // and the earlier letters no longer count.
    await this.#pairing.begin(token)
    return this.status()
  }

  async completeTelegramPairing(): Promise<RemoteNotificationStatus> {
    // When the greeting fails, `end` is not reached. The user can try again with the same letters
    // until they expire.
    await this.#connect(await this.#pairing.pairedChat())
    this.#pairing.end()
    return this.status()
  }

  async connectWebhook(
    kind: WebhookCredential['kind'],
    webhookUrl: string,
    destinationLabel?: string,
  ): Promise<RemoteNotificationStatus> {
    // The address and label are checked while this argument is built, so a bad one throws before
    // any request. The id is new even for a webhook used before: what was queued or reserved under
    // the old id doesn't carry over.
    await this.#connect({
      version: 1,
      channelId: randomUUID(),
      kind,
      webhookUrl: validateWebhookUrl(kind, webhookUrl),
      destinationLabel: cleanLabel(destinationLabel || `${SERVICE_NAMES[kind]} channel`),
      connectedAt: this.#options.network.clock.now().toISOString(),
    })
    return this.status()
  }

  async test(): Promise<RemoteNotificationStatus> {
    const channel = await readCredential(this.#options.credentials)
    if (!channel) throw new Error('Connect Telegram, Discord, or Slack first.')
    // Goes out even while alerts are paused. A failure is thrown on to the caller, who then gets
    // no status.
    await this.#options.delivery.sendTest(channel)
    return this.status()
  }

  /** What waits already stays, and is delivered afterwards. */
  async pause(paused: boolean): Promise<RemoteNotificationStatus> {
    const { settings, credentials, delivery } = this.#options
    if (!paused && !(await readCredential(credentials))) {
      throw new Error('Connect Telegram, Discord, or Slack before enabling remote alerts.')
    }
    settings.setNotifications({ remoteAlerts: !paused })
    // While paused, the delivery sets no timer for what waits, so it has to be woken here, after
    // the setting is written. It isn't awaited, since it may take many requests and handles its
    // own failures.
    if (!paused) void delivery.kick()
    return this.status()
  }

  async disconnect(): Promise<RemoteNotificationStatus> {
    const { settings, credentials, outbox, network } = this.#options
    this.#pairing.end()
    // Read before `clear`, because the id under which alerts wait is known only from the
    // credential.
    const channel = await readCredential(credentials)
    if (channel) outbox.cancelChannel(channel.channelId, network.clock.now())
    await credentials.clear()
    settings.setNotifications({ remoteAlerts: false })
    return this.status()
  }

  /** The new channel has to be reached first. Until then the old one stays as it is. */
  async #connect(next: RemoteCredential): Promise<void> {
    const { db, settings, credentials, outbox, network } = this.#options
    const greeting = connectionAlert(next)
    // A rejection here leaves the credential, the outbox and the settings untouched.
    await sendPayload(network, next, greeting)
    if (!db.open) throw new Error('The local store is not open.') // the application has quit meanwhile
    // Read only after the request, during which the channel may have changed, and before the
    // write, which overwrites the old id. Without that id the alerts queued for the old channel
    // could not be called off.
    const replaced = await readCredential(credentials)
    await credentials.write(JSON.stringify(next))
    const now = network.clock.now()
    if (replaced) outbox.cancelChannel(replaced.channelId, now)
    outbox.recordDelivered(greeting, now)
    // Connecting also ends a pause that was set for the channel before.
    settings.setNotifications({ remoteAlerts: true })
  }
}
