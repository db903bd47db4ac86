/*
 * Runs the activity log against a fake bridge whose answers come from one shared journal. Undo and
 * feedback change that journal, so a later load sees what the screen asked for. Each test fills it
 * through show, acts through press and choose, and reads the result from the row texts.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { FakeBridge } from '@tolvane/testkit/page/fake-bridge.ts'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ActivityItem } from '#shared/views/activity.ts'
import { quietSystem } from '../../testing/quiet-system.ts'
import { ActivityLog } from './ActivityLog.tsx'

let bridge: FakeBridge
/** The newest first. */
let journal: ActivityItem[]

/**
 * The id is the summary, so a test can name an entry by the text it sees; summaries must therefore
 * differ within a journal.
 */
const entry = (summary: string, more: Partial<ActivityItem> = {}): ActivityItem => ({
  id: summary,
  agent: 'reviewer',
  type: 'classify',
  summary,
  hasSideEffect: false,
  createdAt: '2026-08-19T10:00:00.000Z',
  reversible: true,
  noteBecomesRule: true,
  payload: {},
  ...more,
})
const change = (id: string, more: Partial<ActivityItem>) => {
  // Builds a new list and a new entry instead of changing the old ones, so what the screen already
  // holds is left as it was.
  journal = journal.map((each) => (each.id === id ? { ...each, ...more } : each))
}

beforeEach(() => {
  bridge = new FakeBridge({
    ...quietSystem(),
    activity: (limit) => journal.slice(0, limit),
    undoAction: (id) => change(id, { undoneAt: '2026-08-19T10:05:00.000Z' }),
    recordFeedback: (id, verdict) => change(id, { verdict }),
  })
  vi.stubGlobal('tolvane', bridge.tolvane)
})
afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
})

/**
 * A timer runs after the promises already resolved, so the bridge's answers and the renders they
 * cause are done before the next line.
 */
const settle = () => act(() => new Promise((resolve) => setTimeout(resolve)))
async function show(...all: ActivityItem[]) {
  journal = all
  render(<ActivityLog status={undefined} onRefresh={() => {}} />)
  await settle()
}
const press = async (name: string) => {
  fireEvent.click(screen.getByRole('button', { name }))
  await settle()
}
const choose = async (summary: string, item: string) => {
  await press(`More actions for ${summary}`)
  // Undo is a plain menu item, while the verdicts are radio items, so the role depends on the
  // item.
  fireEvent.click(
    screen.getByRole(item === 'Undo this' ? 'menuitem' : 'menuitemradio', { name: new RegExp(`^${item}`) }),
  )
  await settle()
}
const rows = () => screen.getAllByRole('listitem').map(({ textContent }) => textContent)

test('what an agent held back can be read, and what can’t be taken back says so', async () => {
  const body = 'Dear Ana,\nit comes on Monday.'
  await show(
    entry('A', { confidence: 0.87, reversible: false, payload: { reason: 'below_floor', body } }),
    entry('B', { reversible: false, payload: { reason: 'declined', body } }),
    entry('C', { reversible: false, payload: { reason: 'below_floor', body: ' ' } }),
    entry('D', { reversible: false, hasSideEffect: true }),
    entry('E'),
    entry('F', { undoneAt: '2026-08-19T10:05:00.000Z' }),
  )
  const said = `what it would have said${body}`
  // Cuts the time and agent from the front and the menu button's dots from the end, leaving what
  // differs between the entries. B was declined for another reason and C has a blank body, so
  // neither shows a draft.
  expect(rows().map((text) => text?.replace(/^.*?reviewer|•••$/g, ''))).toEqual([
    `Aconfidence 0.87${said}—`,
    'B—',
    'C—',
    'Dmailbox—',
    'EUndo',
    expect.stringMatching(/^Freversed \S+/),
  ])
  screen.getByText('6 on screen, 1 of those reversed')
})

test('the menu of an entry judges it and takes it back', async () => {
  await show(entry('A'), entry('B'))
  await choose('A', 'Wrong')
  expect(bridge.calls('recordFeedback')).toEqual([['A', 'wrong']])
  screen.getByText('Marked wrong — the agent learns from this')
  await choose('B', 'Undo this')
  screen.getByText('Reversed: B')
  expect(rows()[1]).toContain('reversed')
})

test('the log reaches back page by page, and newer entries push nothing out of it', async () => {
  const all = Array.from({ length: 1500 }, (_, place) => entry(`Entry ${place}`))
  await show(...all)
  const pages = [rows().length]
  while (screen.queryByRole('button', { name: 'Load older activity' })) {
    await press('Load older activity')
    pages.push(rows().length)
  }
  // There are 1500 entries, but loading stops at 1000 and the button goes away.
  expect(pages).toEqual([200, 400, 800, 1000])
  screen.getByText(/^Showing the newest 1,000 actions/)
  // Entry 999 is the oldest one on screen. After 30 newer entries come in it must still be there:
  // 1030 rows, and no two alike.
  journal = [...Array.from({ length: 30 }, (_, place) => entry(`New ${place}`)), ...journal]
  await choose('Entry 999', 'Good call')
  expect(rows()).toHaveLength(1030)
  expect(new Set(rows()).size).toBe(1030)
})
