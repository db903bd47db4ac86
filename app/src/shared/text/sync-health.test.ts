import { expect, test } from 'vitest'
import { elapsedLabel, syncHealth } from './sync-health.ts'

const MINUTE = 60_000
const now = Date.parse('2026-03-01T12:00:00Z')
const idle = { running: false, requiresReconnect: false, intervalMs: 2 * MINUTE }
const synced = (minutesAgo: number) => ({ ...idle, lastSyncAt: new Date(now - minutesAgo * MINUTE).toISOString() })

test.each([
  [{ ...synced(7), running: true, lastError: 'Offline.' }, { state: 'running' }],
  [
    { ...idle, requiresReconnect: true, lastError: 'Signed out.' },
    { state: 'reconnect', message: 'Signed out.' },
  ],
  [
    { ...idle, requiresReconnect: true },
    { state: 'reconnect', message: 'Mailbox authorization needs to be renewed.' },
  ],
  [
    { ...synced(1), lastError: 'Offline.' },
    { state: 'failed', message: 'Offline.' },
  ],
  [idle, { state: 'never' }],
  [synced(4), { state: 'fresh', sinceMs: 4 * MINUTE }],
  [synced(6), { state: 'late', sinceMs: 6 * MINUTE }],
  [synced(-5), { state: 'fresh', sinceMs: -5 * MINUTE }],
])('%j is %j', (sync, health) => {
  expect(syncHealth(sync, now)).toEqual(health)
})

test.each([
  [-90_000, 'just now'],
  [59_999, 'just now'],
  [119_000, '1m ago'],
  [60 * MINUTE, '1h ago'],
  [24 * 60 * MINUTE - 1, '23h ago'],
  [50 * 60 * MINUTE, '2d ago'],
])('%d ms is %s', (elapsedMs, label) => {
  expect(elapsedLabel(elapsedMs)).toBe(label)
})
