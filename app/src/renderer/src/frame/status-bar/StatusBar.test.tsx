/*
 * Draws the strip under a clock frozen at NOW and reads it back as a user would meet it: the text
 * of its buttons, the text of its live regions, the tooltips and the view each press opens. Every
 * test goes through the draw helper, which fills in undefined for facts a test doesn't give. Since
 * the elapsed times come from the faked clock, labels such as "synced 4m ago" can be compared word
 * for word.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AgentActivity, AgentConfig } from '#shared/views/agents.ts'
import type { ConnectionStatus, SyncState } from '#shared/views/connection.ts'
import { CONNECTED } from '../../testing/quiet-system.ts'
import { StatusBar, type StatusBarProps } from './StatusBar.tsx'

const NOW = Date.parse('2026-03-29T10:00:00.000Z')
/**
 * Counts back from NOW, so ago(4) is 09:56 and ago(0.5) is half a minute earlier. A negative
 * number lies ahead: ago(-9) is 10:09, which stands for a sync time later than the clock.
 */
const ago = (minutes: number) => new Date(NOW - minutes * 60_000).toISOString()

beforeEach(() => void vi.useFakeTimers({ now: NOW }))
afterEach(() => void vi.useRealTimers())

const drafter: AgentActivity = {
  agent: 'drafter',
  trigger: 'you',
  phase: 'thinking',
  done: 4,
  total: 25,
  subject: 'Secret offer',
  startedAt: ago(0.5),
  changedAt: ago(0),
}

/**
 * The given props come after the unknown ones and so replace them, while the mock comes last, so
 * the returned function is the one the strip really calls.
 */
function draw(props: Partial<StatusBarProps> = {}) {
  const onNavigate = vi.fn()
  const unknown = {
    queueDepth: undefined,
    update: undefined,
    version: undefined,
    agents: undefined,
    working: undefined,
  }
  render(<StatusBar connection={undefined} {...unknown} {...props} onNavigate={onNavigate} />)
  return onNavigate
}

const items = () => screen.queryAllByRole('button').map(({ textContent }) => textContent)
const announced = () => screen.queryAllByRole('status').map(({ textContent }) => textContent)

/**
 * The sync is merged one level deeper than the rest: a case names only the sync fields it cares
 * about and keeps the others of CONNECTED.
 */
function connectionWith(sync: Partial<SyncState>, more: Partial<ConnectionStatus> = {}): ConnectionStatus {
  return { ...CONNECTED, ...more, sync: { ...CONNECTED.sync, ...sync } }
}

const EVERY_TWO_MINUTES = 'Sync runs every two minutes.'

// The columns are label, connection, announcement and tooltip. An announcement left out or
// undefined falls back to the label, so the failed case can skip it and still give its tooltip.
// Only the fresh and late cases need words of their own, because their labels contain a time.
test.each<[string, ConnectionStatus, string?, string?]>([
  ['syncing', connectionWith({ running: true, lastError: 'Old' })],
  ['syncing · 1200 in Inbox', connectionWith({ running: true, progress: { upserted: 1200, folder: 'Inbox' } })],
  ['synced 4m ago', connectionWith({ lastSyncAt: ago(4) }), 'mail sync complete'],
  ['synced just now', connectionWith({ lastSyncAt: ago(-9) }), 'mail sync complete'],
  ['no sync for 7m', connectionWith({ lastSyncAt: ago(7) }), 'mail sync delayed'],
  ['sync failed · Offline.', connectionWith({ lastError: 'Offline.' }), undefined, 'Offline.'],
  [
    'Gmail reconnect required · click to fix',
    connectionWith({ requiresReconnect: true, lastError: 'Access has ended.' }, { provider: 'google' }),
    undefined,
    'Access has ended.',
  ],
  ['no sync yet', connectionWith({})],
  ['no mailbox connected', connectionWith({}, { account: undefined })],
])('the sync reads "%s"', (label, connection, announcement = label, tooltip = EVERY_TWO_MINUTES) => {
  draw({ connection })
  expect(items()).toEqual([label])
  // The regions come in the order sync, agent, update. The last two are drawn even when they have
  // nothing to say.
  expect(announced()).toEqual([announcement, '', ''])
  expect(screen.getByRole('button').title).toBe(tooltip)
})

test('every item leads to where it can be dealt with', () => {
  const agent = { enabled: true, runsAutomatically: true } as AgentConfig // all that is read
  const onNavigate = draw({
    connection: connectionWith({ lastSyncAt: ago(1) }),
    working: drafter,
    failureCount: 1,
    queueDepth: 2,
    agents: [agent, { ...agent, enabled: false }, { ...agent, runsAutomatically: false }],
    version: '0.2.9',
    update: { phase: 'ready', version: '0.3.0' },
  })
  // The 30s come from startedAt, half a minute before NOW. Of the three agents one is disabled and
  // one doesn't run by itself, which leaves 1/3.
  expect(items()).toEqual([
    'synced 1m ago',
    'Drafter · 4 of 25 · 30s',
    '1 agent failure',
    '2 waiting on you',
    '1/3 agents automatic',
    'v0.2.9',
  ])
  for (const button of screen.getAllByRole('button')) fireEvent.click(button)
  expect(onNavigate.mock.calls.flat()).toEqual(['settings', 'agents', 'agents', 'triage', 'agents', 'settings'])
  // The agent's region has the progress without the 30s of the button.
  expect(announced()).toEqual(['mail sync complete', 'Drafter · 4 of 25', 'Update ready to install · 0.3.0'])
  expect(document.body.innerHTML).not.toContain('Secret')
})

// The first draw renders nothing, so the second can share its document without adding to what the
// queries find.
test('before anything is known there is only what belongs to the application', () => {
  draw()
  expect(document.querySelector('.status-bar')).toBeNull()
  draw({ rightAction: <button type="button">Ask Vesk</button> })
  expect(items()).toEqual(['Ask Vesk'])
  expect(announced()).toEqual(['', '', ''])
})
