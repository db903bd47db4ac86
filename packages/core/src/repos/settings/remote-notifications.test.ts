/*
 * Runs the outbox against a fresh in-memory database for each test and follows alerts from
 * queueing through claiming to their end. Times are passed in as minutes from a fixed start, so
 * retries and restarts need no waiting; where a call leaves the time out, the real clock counts.
 */
import { beforeEach, expect, test } from 'vitest'
import { type Db, openStore } from '../../db/store.ts'
import { type OutboxInput, RemoteNotificationOutboxRepo } from './remote-notifications.ts'

let db: Db
let outbox: RemoteNotificationOutboxRepo

const start = Date.UTC(2026, 2, 2, 8)
const minute = (minutes: number) => new Date(start + minutes * 60_000)

beforeEach(() => {
  db = openStore({ file: ':memory:' })
  outbox = new RemoteNotificationOutboxRepo(db, minute(0))
})

const alert = (eventKey: string, channelId = 'c'): OutboxInput => ({
  eventKey,
  channelId,
  provider: 'telegram',
  trigger: 'urgent',
  title: 'Offer',
  body: 'Scored 95.',
})

/** Queues an alert and begins to send it. */
function sending(eventKey: string, at = minute(0), channelId = 'c'): string {
  // An alert is due from the moment it is queued, so the same time serves for all three calls. If
  // it were not found, the empty id would claim nothing and the expectation would fail.
  outbox.queue(alert(eventKey, channelId), at)
  const id = outbox.due(at).find((item) => item.eventKey === eventKey)?.id ?? ''
  expect(outbox.claim(id, at)).toMatchObject({ id, status: 'sending', attempts: 1 })
  return id
}

test('an event alerts once, however often it is queued', () => {
  expect(outbox.queue(alert('e'))).toBe(true)
  expect(outbox.queue(alert('e'))).toBe(false)
  expect(outbox.reserve(alert('told elsewhere'))).toBe(true)
  expect(outbox.queue(alert('told elsewhere'))).toBe(false)
  expect(outbox.recordDelivered(alert('sent before'), minute(3))).toBe(true)
  expect(outbox.queue(alert('sent before'))).toBe(false)

  expect(outbox.due()).toMatchObject([{ eventKey: 'e', threadId: null, messageRevision: null, deliveredAt: null }])
  expect(outbox.lastDeliveredAt('c')).toBe(minute(3).toISOString())
  // The cast gets past the type, so the table's own constraint has to refuse the row. ON CONFLICT
  // (event_key) passes over repeated keys only and doesn't swallow this error.
  expect(() => outbox.queue({ ...alert('x'), provider: 'pager' as 'slack' })).toThrow('CHECK')
})

test('a restart in the middle of a try queues the alert again and counts the try', () => {
  const interrupted = sending('e')
  const arrived = sending('f')
  outbox.delivered(arrived, minute(0))

  // A second repo on the same database plays the restart. Its constructor makes the interrupted
  // alert due at minute 5, hence nothing at minute 4, and leaves its attempts at 1, so the next
  // claim makes 2.
  outbox = new RemoteNotificationOutboxRepo(db, minute(5))
  expect(outbox.due(minute(4))).toEqual([])
  expect(outbox.due(minute(5))).toMatchObject([{ id: interrupted, attempts: 1 }])
  expect(outbox.claim(interrupted, minute(5))).toMatchObject({ attempts: 2 })
  expect(outbox.byId(arrived)?.status).toBe('sent')
})

test('an alert is given up after its third try', () => {
  const id = sending('e')
  outbox.failed(id, 'No answer', { permanent: false, retryAt: minute(2) }, minute(1))
  expect(outbox.byId(id)).toMatchObject({ status: 'queued', nextAttemptAt: minute(2).toISOString() })
  expect(outbox.nextDueAt('c')).toBe(minute(2).toISOString())
  expect(outbox.due(minute(1))).toEqual([])
  // claim checks the due time itself, so an id kept from an earlier look can't start a try too
  // soon.
  expect(outbox.claim(id, minute(1))).toBeNull()

  expect(outbox.claim(id, minute(2))).toMatchObject({ attempts: 2 })
  // The claim just before set the status to sending, so the same alert can't be taken twice.
  expect(outbox.claim(id, minute(2))).toBeNull()
  // With no retryAt the alert is due again at the time of the failure, so it can be claimed at
  // minute 3.
  outbox.failed(id, 'No answer', { permanent: false }, minute(3))
  outbox.claim(id, minute(3))
  outbox.failed(id, 'x'.repeat(300), { permanent: false }, minute(4))
  expect(outbox.byId(id)).toMatchObject({ status: 'failed', attempts: 3, errorSummary: 'x'.repeat(240) })
  expect(outbox.nextDueAt('c')).toBeNull()
})

test('a later delivery makes up for an alert that was given up', () => {
  expect(outbox.lastError('c')).toBeNull()
  const id = sending('e')
  outbox.failed(id, 'The chat is gone', { permanent: true }, minute(1))
  expect(outbox.byId(id)).toMatchObject({ status: 'failed', attempts: 1 })
  expect(outbox.lastError('c')).toBe('The chat is gone')
  expect(outbox.lastError('other')).toBeNull()

  // Delivered at minute 2, after the failure at minute 1. lastError only looks at errors newer
  // than the last delivery, so the one at minute 3 shows again.
  outbox.delivered(sending('f', minute(2)), minute(2))
  expect(outbox.lastError('c')).toBeNull()
  outbox.failed(sending('g', minute(3)), 'Gone again', { permanent: true }, minute(3))
  expect(outbox.lastError('c')).toBe('Gone again')
  expect(outbox.lastDeliveredAt('c')).toBe(minute(2).toISOString())
})

test('giving up a channel calls off its alerts, even one under way', () => {
  const underWay = sending('e')
  outbox.delivered(sending('f'), minute(0))
  outbox.queue(alert('g'))
  outbox.queue(alert('h', 'other'))
  // The one under way and g count; f has been sent, and h belongs to another channel.
  expect(outbox.queuedCount('c')).toBe(2)

  expect(outbox.cancelChannel('c')).toBe(2)
  // Both calls touch only rows that are still being sent, so a result that comes in late can't
  // bring a cancelled alert back.
  outbox.delivered(underWay)
  outbox.failed(underWay, 'No answer', { permanent: false })
  expect(outbox.byId(underWay)).toMatchObject({ status: 'cancelled', deliveredAt: null, errorSummary: null })
  expect(outbox.queuedCount('c')).toBe(0)
  expect(outbox.lastDeliveredAt('c')).toBe(minute(0).toISOString())
  expect(outbox.queuedCount('other')).toBe(1)
})

test('the oldest alerts are due first, a few at a time', () => {
  const keys = Array.from({ length: 25 }, (_, index) => `e${index}`)
  // Each key is queued a minute earlier than the one before, so e24 is the oldest. The default
  // limit of 20 then gives e24 down to e5.
  for (const [index, key] of keys.entries()) outbox.queue(alert(key), minute(-index))
  const due = (limit?: number) => outbox.due(minute(0), limit).map(({ eventKey }) => eventKey)
  expect(due()).toEqual(keys.toReversed().slice(0, 20))
  // A limit below 1 is raised to 1.
  expect(due(0)).toEqual(['e24'])
})
