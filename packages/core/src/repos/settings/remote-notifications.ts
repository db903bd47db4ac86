import { randomUUID } from 'node:crypto'
import type { Db } from '../../db/store.ts'

export type RemoteNotificationKind = 'telegram' | 'discord' | 'slack'

/** Why an alert is sent. */
export type RemoteNotificationTrigger =
  'urgent' | 'held' | 'safety' | 'rule' | 'summary' | 'morning_digest' | 'evening_digest' | 'test'

/** The last three are for good. */
export type OutboxStatus = 'queued' | 'sending' | 'sent' | 'failed' | 'cancelled'

export interface OutboxInput {
  /** Names the event. There is never a second alert for it. */
  readonly eventKey: string
  readonly channelId: string
  readonly provider: RemoteNotificationKind
  readonly trigger: RemoteNotificationTrigger
  readonly threadId?: string
  readonly messageRevision?: string
  readonly title: string
  readonly body: string
}

export interface OutboxItem {
  readonly id: string
  readonly eventKey: string
  readonly channelId: string
  readonly provider: RemoteNotificationKind
  readonly trigger: RemoteNotificationTrigger
  readonly threadId: string | null
  readonly messageRevision: string | null
  readonly title: string
  readonly body: string
  readonly status: OutboxStatus
  /** The one under way included. */
  readonly attempts: number
  readonly nextAttemptAt: string
  readonly errorSummary: string | null
  readonly createdAt: string
  readonly updatedAt: string
  readonly deliveredAt: string | null
}

export interface FailedAttempt {
  /** Trying again can't help. */
  readonly permanent: boolean
  readonly retryAt?: Date
}

const MAX_ATTEMPTS = 3
/** An alert that fails by itself has been given up by then. */
const LONG_WAIT_MS = 10 * 60_000
const MAX_ERROR_CHARS = 240

const ITEM = `
  id, event_key AS eventKey, channel_id AS channelId, provider, trigger_kind AS trigger, thread_id AS threadId,
  message_revision AS messageRevision, title, body, status, attempts, next_attempt_at AS nextAttemptAt,
  error_summary AS errorSummary, created_at AS createdAt, updated_at AS updatedAt, delivered_at AS deliveredAt`

/**
 * The alerts on their way to the user's phone or chat. A row stays for good, since its key is what keeps an event from
 * alerting twice.
 *
 * Make one for the whole process: a new one takes every alert that is being sent for left over from an earlier run, and
 * queues it again. Only a test is called off, since nobody waits for it any more.
 */
export class RemoteNotificationOutboxRepo {
  readonly #db: Db

  constructor(db: Db, now = new Date()) {
    this.#db = db
    const requeue = db.prepare(`
      UPDATE remote_notification_outbox
         SET status = iif(trigger_kind = 'test', 'cancelled', 'queued'), next_attempt_at = @now, updated_at = @now
       WHERE status = 'sending'
    `)
    requeue.run({ now: now.toISOString() })
  }

  /** Returns whether the event was new. */
  queue(alert: OutboxInput, now = new Date()): boolean {
    return this.#insert(alert, { status: 'queued', attempts: 0, now })
  }

  /** Keeps the event from alerting by itself, because another alert tells of it. Returns whether it was new. */
  reserve(alert: OutboxInput, now = new Date()): boolean {
    return this.#insert(alert, { status: 'cancelled', attempts: 0, now })
  }

  /** For what was sent before there was a row. Returns whether the event was new. */
  recordDelivered(alert: OutboxInput, now = new Date()): boolean {
    return this.#insert(alert, { status: 'sent', attempts: 1, now })
  }

  /** The oldest first. */
  due(now = new Date(), limit = 20): OutboxItem[] {
    const due = this.#db.prepare<[string, number], OutboxItem>(`
      SELECT ${ITEM} FROM remote_notification_outbox
       WHERE status = 'queued' AND next_attempt_at <= ?
       ORDER BY created_at, id
       LIMIT ?
    `)
    return due.all(now.toISOString(), Math.max(1, Math.trunc(limit)))
  }

  /** Begins an attempt. Null when the alert is not due, or no longer to be sent. */
  claim(id: string, now = new Date()): OutboxItem | null {
    const claim = this.#db.prepare<unknown[], OutboxItem>(`
      UPDATE remote_notification_outbox SET status = 'sending', attempts = attempts + 1, updated_at = @now
       WHERE id = @id AND status = 'queued' AND next_attempt_at <= @now
      RETURNING ${ITEM}
    `)
    return claim.get({ id, now: now.toISOString() }) ?? null
  }

  /** Changes nothing when the channel was given up during the attempt. */
  delivered(id: string, now = new Date()): void {
    const settle = this.#db.prepare(`
      UPDATE remote_notification_outbox
         SET status = 'sent', error_summary = NULL, delivered_at = @now, updated_at = @now
       WHERE id = @id AND status = 'sending'
    `)
    settle.run({ id, now: now.toISOString() })
  }

  /** Queues the alert again, unless that was its last attempt. Changes nothing when the channel was given up meanwhile. */
  failed(id: string, errorSummary: string, { permanent, retryAt }: FailedAttempt, now = new Date()): void {
    const settle = this.#db.prepare(`
      UPDATE remote_notification_outbox
         SET status = CASE WHEN @permanent OR attempts >= ${MAX_ATTEMPTS} THEN 'failed' ELSE 'queued' END,
             next_attempt_at = @retryAt, error_summary = @error, updated_at = @now
       WHERE id = @id AND status = 'sending'
    `)
    settle.run({
      id,
      permanent: permanent ? 1 : 0,
      retryAt: (retryAt ?? now).toISOString(),
      error: errorSummary.slice(0, MAX_ERROR_CHARS),
      now: now.toISOString(),
    })
  }

  /** Queues the alert again, because nothing got through to the service. That was no attempt. */
  heldUp(id: string, errorSummary: string, retryAt: Date, now = new Date()): void {
    const requeue = this.#db.prepare(`
      UPDATE remote_notification_outbox
         SET status = 'queued', attempts = attempts - 1, next_attempt_at = @retryAt, error_summary = @error,
             updated_at = @now
       WHERE id = @id AND status = 'sending'
    `)
    const error = errorSummary.slice(0, MAX_ERROR_CHARS)
    requeue.run({ id, error, retryAt: retryAt.toISOString(), now: now.toISOString() })
  }

  /** Leaves a waiting alert for later, whatever kept it so far. That is no attempt. */
  postpone(id: string, until: Date, now = new Date()): void {
    const postpone = this.#db.prepare(`
      UPDATE remote_notification_outbox SET next_attempt_at = ?, error_summary = NULL, updated_at = ?
       WHERE id = ? AND status = 'queued'
    `)
    postpone.run(until.toISOString(), now.toISOString(), id)
  }

  /** Whether the alert tells of safety mail, perhaps among others: a summary's threads were reserved together with it. */
  isAboutSafety({ trigger, channelId, createdAt }: OutboxItem): boolean {
    if (trigger !== 'summary') return trigger === 'safety'
    const reserved = this.#db.prepare<[string, string], number>(`
      SELECT 1 FROM remote_notification_outbox
       WHERE channel_id = ? AND status = 'cancelled' AND created_at = ? AND trigger_kind = 'safety'
    `)
    return reserved.get(channelId, createdAt) !== undefined
  }

  /** Returns how many alerts will not be sent. */
  cancelChannel(channelId: string, now = new Date()): number {
    const cancel = this.#db.prepare(`
      UPDATE remote_notification_outbox SET status = 'cancelled', updated_at = ?
       WHERE channel_id = ? AND status IN ('queued', 'sending')
    `)
    return cancel.run(now.toISOString(), channelId).changes
  }

  /** How many alerts wait or are being sent. */
  queuedCount(channelId: string): number {
    const count = this.#db.prepare<[string], number>(`
      SELECT count(*) FROM remote_notification_outbox WHERE channel_id = ? AND status IN ('queued', 'sending')
    `)
    return count.pluck().get(channelId) ?? 0
  }

  lastDeliveredAt(channelId: string): string | null {
    const last = this.#db.prepare<[string], string | null>(`
      SELECT max(delivered_at) FROM remote_notification_outbox WHERE channel_id = ? AND status = 'sent'
    `)
    return last.pluck().get(channelId) ?? null
  }

  /**
   * Why the latest alert was given up, or waits for so long. A later one that arrived makes up for it. While alerts are
   * paused `now` is null: what waits then waits for the user.
   */
  lastError(channelId: string, now: Date | null = new Date()): string | null {
    const last = this.#db.prepare<unknown[], string>(`
      SELECT error_summary FROM remote_notification_outbox
       WHERE channel_id = @channelId AND error_summary IS NOT NULL AND updated_at > @deliveredAt
         AND (status = 'failed' OR (status = 'queued' AND created_at <= @longAgo))
       ORDER BY updated_at DESC, rowid DESC
       LIMIT 1
    `)
    const longAgo = now && new Date(now.getTime() - LONG_WAIT_MS).toISOString()
    const deliveredAt = this.lastDeliveredAt(channelId) ?? ''
    return last.pluck().get({ channelId, longAgo, deliveredAt }) ?? null
  }

  nextDueAt(channelId: string): string | null {
    const next = this.#db.prepare<[string], string | null>(`
      SELECT min(next_attempt_at) FROM remote_notification_outbox WHERE channel_id = ? AND status = 'queued'
    `)
    return next.pluck().get(channelId) ?? null
  }

  byId(id: string): OutboxItem | null {
    const byId = this.#db.prepare<[string], OutboxItem>(`SELECT ${ITEM} FROM remote_notification_outbox WHERE id = ?`)
    return byId.get(id) ?? null
  }

  #insert(alert: OutboxInput, row: { status: OutboxStatus; attempts: number; now: Date }): boolean {
    const insert = this.#db.prepare(`
      INSERT INTO remote_notification_outbox (id, event_key, channel_id, provider, trigger_kind, thread_id,
                                              message_revision, title, body, status, attempts, next_attempt_at,
                                              created_at, updated_at, delivered_at)
      VALUES (@id, @eventKey, @channelId, @provider, @trigger, @threadId, @messageRevision, @title, @body, @status,
              @attempts, @now, @now, @now, iif(@status = 'sent', @now, NULL))
      ON CONFLICT (event_key) DO NOTHING
    `)
    const inserted = insert.run({
      ...alert,
      id: randomUUID(),
      threadId: alert.threadId ?? null,
      messageRevision: alert.messageRevision ?? null,
      status: row.status,
      attempts: row.attempts,
      now: row.now.toISOString(),
    })
    return inserted.changes === 1
  }
}
