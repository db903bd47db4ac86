import { act, fireEvent, render, screen, within } from '@testing-library/react'
import { dueDay, localDay } from '@tolvane/core/days.ts'
import { FakeBridge } from '@tolvane/testkit/page/fake-bridge.ts'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { DEFAULT_VIEW_PREFS } from '#shared/default-view-prefs.ts'
import type { CalendarEntryView, CalendarRangeRequest, CalendarRangeView } from '#shared/views/calendar.ts'
import type { ViewPrefs } from '#shared/views/preferences.ts'
import { quietSystem } from '../../testing/quiet-system.ts'
import { Calendar } from './Calendar.tsx'

let bridge: FakeBridge
let entries: CalendarEntryView[]
let prefs: ViewPrefs

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(2026, 7, 19, 12) }) // a Wednesday
  entries = [
    task('Late', '2026-07-20'),
    task('Call', '2026-08-20'),
    task('Report', '2026-08-20'),
    task('Some day', null),
    thread('Offer', { kind: 'mail_deadline', day: '2026-08-21' }),
    thread('Racks', { kind: 'follow_up' }),
  ]
  prefs = DEFAULT_VIEW_PREFS
  bridge = new FakeBridge({
    ...quietSystem(),
    viewPrefs: () => prefs,
    setViewPrefs(change) {
      prefs = { ...prefs, ...change }
      return prefs
    },
    calendarRange: rangeOf,
    setTaskDue: (id, dueAt = '') => {
      entries = entries.map((entry) => (entry.taskId === id ? { ...entry, dueAt, day: dueDay(dueAt) } : entry))
      return `moved ${id}`
    },
  })
  vi.stubGlobal('tolvane', bridge.tolvane)
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

function task(title: string, dueAt: string | null): CalendarEntryView {
  return { ...ENTRY, id: `task:${title}`, taskId: title, title, dueAt, day: dueAt }
}

function thread(title: string, more: Partial<CalendarEntryView>): CalendarEntryView {
  return { ...ENTRY, id: `classification:${title}`, threadId: title, title, lastMessageAt: NEWEST, ...more }
}

const NEWEST = '2026-08-18T07:00:00.000Z'
const ENTRY = {
  kind: 'task',
  day: null,
  taskId: null,
  threadId: null,
  owner: null,
  dueAt: null,
  status: null,
  completedAt: null,
  meta: 'Ana',
  safety: false,
  actionId: null,
  lastMessageAt: null,
} as const

/** As the store answers. */
function rangeOf({ startDay, endDay }: CalendarRangeRequest): CalendarRangeView {
  const isShown = ({ day }: CalendarEntryView) => day !== null && day >= startDay && day < endDay
  const isOver = ({ day }: CalendarEntryView) => day !== null && day < startDay && day < localDay(new Date())
  const counted = (list: readonly CalendarEntryView[]) => {
    const count = (kind: string) => list.filter((entry) => entry.kind === kind).length
    return { task: count('task'), follow_up: count('follow_up'), mail_deadline: count('mail_deadline'), snooze: 0 }
  }
  const [shown, overdue, unscheduled] = [isShown, isOver, ({ day }: CalendarEntryView) => day === null].map((is) =>
    entries.filter(is),
  )
  return {
    startDay,
    endDay,
    entries: shown,
    entriesTotal: shown.length,
    entriesByKind: counted(shown),
    overdue,
    overdueTotal: overdue.length,
    overdueByKind: counted(overdue),
    unscheduled,
    unscheduledTotal: unscheduled.length,
    unscheduledByKind: counted(unscheduled),
  }
}

const settle = (ms = 0) => act(() => vi.advanceTimersByTimeAsync(ms))
async function show() {
  const ignore = () => {}
  const events = { onTaskReturned: ignore, onRefresh: ignore, onNavigate: ignore, onAskVesk: ignore }
  render(<Calendar status={undefined} agents={[]} returnToTask={undefined} {...events} />)
  await settle()
}
const press = async (name: string | RegExp) => {
  fireEvent.click(screen.getByRole('button', { name }))
  await settle()
}
const card = (title: string) => screen.getByRole('button', { name: new RegExp(`^${title}`) })
/** The titles of the cards on a day, such as "Aug 24", or in a group of the tray. */
const on = (place: string) => {
  const part = screen.getByRole(place.includes(' ') ? 'group' : 'region', { name: new RegExp(`${place}\\b`) })
  return [...part.querySelectorAll('.calendar-card__title')].map(({ textContent }) => textContent)
}
const plan = async (title: string, date: string) => {
  fireEvent.keyDown(card(title), { key: 'p' })
  await press(`Plan the selected item on ${date}`)
}
const alerts = () => screen.queryAllByRole('alert').map(({ firstChild }) => firstChild?.textContent)
const announcement = () => document.querySelector('[aria-live=polite]')?.textContent

test('a planned task stands on its new day at once, and no older answer brings it back', async () => {
  await show()
  const reads = bridge.hold('calendarRange')
  fireEvent.click(screen.getByRole('checkbox')) // reads again
  await settle()
  const before = rangeOf(reads[0].args[0])
  await plan('Late', 'Aug 24, 2026')
  expect(bridge.calls('setTaskDue')).toEqual([['Late', '2026-08-24']])
  const shown = () => [on('Aug 24'), on('Overdue'), screen.getByText(/visible$/).textContent]
  expect(shown()).toEqual([['Late'], [], 'August 2026 · 4 visible'])
  reads[0].answer(before)
  await settle()
  expect(shown()).toEqual([['Late'], [], 'August 2026 · 4 visible'])
  reads[1].answer(rangeOf(reads[1].args[0]))
  await settle()
  expect(shown()).toEqual([['Late'], [], 'August 2026 · 4 visible'])
  expect(announcement()).toBe('Late moved to Aug 24, 2026.')
})

test('a move that fails leaves what is on screen by then, with the reason', async () => {
  await show()
  const writes = bridge.hold('setTaskDue')
  await plan('Call', 'Aug 24, 2026')
  await plan('Report', 'Aug 25, 2026')
  writes[0].fail('The local store is not open.')
  await settle()
  expect([on('Aug 20'), on('Aug 24'), on('Aug 25')]).toEqual([['Call'], [], ['Report']])
  expect(alerts()).toEqual(['The local store is not open.'])

  await press('Next →')
  expect(alerts()).toEqual([])
  writes[1].answer(null)
  await settle()
  expect(screen.getByText(/visible$/).textContent).toBe('September 2026 · 0 visible')
  expect(alerts()).toEqual(['“Report” is no longer available to reschedule.'])
})

test('planning ends with Escape, and on the day where the task is already', async () => {
  await show()
  fireEvent.keyDown(card('Call'), { key: 'P' })
  fireEvent.keyDown(card('Report'), { key: 'Escape' })
  expect(announcement()).toBe('Calendar planning cancelled.')
  await plan('Call', 'Aug 20, 2026')
  expect(announcement()).toBe('Call is already on 2026-08-20.')
  fireEvent.keyDown(card('Offer'), { key: 'p' }) // the date of a mail stays with it
  expect(screen.getByRole('button', { name: 'Add task on Aug 20, 2026' })).toBeTruthy()
  expect(bridge.calls('setTaskDue')).toEqual([])
})

test('while something is planned, the arrows lead to its day', async () => {
  await show()
  card('Some day').focus()
  const day = (...keys: readonly string[]) => {
    for (const key of keys) fireEvent.keyDown(document.activeElement ?? document.body, { key })
    return document.activeElement?.ariaLabel
  }
  expect(day('ArrowDown')).toBe(null)
  expect(day('p', 'ArrowDown')).toBe('Plan the selected item on Aug 19, 2026')
  expect(day('ArrowDown', 'ArrowRight')).toBe('Plan the selected item on Aug 27, 2026')
  expect(day('ArrowDown', 'ArrowDown')).toBe('Plan the selected item on Sep 3, 2026') // where the days end
  expect(day('ArrowLeft', 'ArrowUp')).toBe('Plan the selected item on Aug 26, 2026')
})

test('what waits for others gets its day as a new task, and the form stays until that is written', async () => {
  await show()
  bridge.answers.createTask = () => null
  await plan('Racks', 'Aug 26, 2026')
  await press('Add task')
  const form = within(screen.getByRole('dialog'))
  expect(form.getByRole('alert').textContent).toContain('was not added')
  bridge.answers.createTask = () => 'a1'
  fireEvent.change(form.getByLabelText('Due'), { target: { value: '2026-08-27' } })
  await press('Add task')
  expect(bridge.calls('createTask').at(-1)).toEqual([{ title: 'Racks', threadId: 'Racks', dueAt: '2026-08-27' }])
  expect(screen.queryByRole('dialog')).toBeNull()
  expect(announcement()).toBe('Racks added to Aug 27, 2026.')

  bridge.answers.undoAction = () => {
    throw new Error('No such action: a1')
  }
  await press('Undo')
  expect(alerts()).toEqual(['No such action: a1'])
  bridge.answers.undoAction = () => undefined
  await press('Undo')
  expect(alerts()).toEqual([])
  expect(screen.queryByText('Added “Racks”.')).toBeNull()
})

test('a mail is not closed with what came after it was shown, and what was done last is said on top', async () => {
  bridge.answers.completeThread = () => 'a1'
  bridge.answers.completeTask = () => 'a2'
  await show()
  const finish = async (title: string) => {
    fireEvent.contextMenu(card(title))
    fireEvent.click(screen.getByRole('menuitem', { name: /^Mark done/ }))
    await settle()
    return [...document.querySelectorAll('.bulk-bar [role=status]')].at(-1)?.textContent
  }
  expect(await finish('Offer')).toBe('Marked 1 thread done')
  expect(await finish('Call')).toBe('Marked 1 task done')
  expect(await finish('Racks')).toBe('Marked 1 thread done')
  expect(bridge.calls('completeThread')).toEqual([
    ['Offer', NEWEST],
    ['Racks', NEWEST],
  ])
})

test('at midnight the new day is today, and what was due is overdue', async () => {
  vi.setSystemTime(new Date(2026, 7, 22, 23, 59, 30)) // a Saturday
  entries = [task('Call', '2026-08-22')]
  await show()
  await press('Week')
  expect(on('Aug 22')).toEqual(['Call'])
  await settle(60_000)
  expect(screen.getByText(/visible$/).textContent).toBe('Aug 23 – Aug 29, 2026 · 0 visible')
  expect(screen.getByRole('group', { name: /Aug 23/ }).dataset.today).toBe('true')
  expect(on('Overdue')).toEqual(['Call'])
})

test('a day of a month shows three entries, one of a week all', async () => {
  entries = ['a', 'b', 'c', 'd', 'e'].map((title) => task(title, '2026-08-20'))
  await show()
  expect(on('Aug 20')).toEqual(['a', 'b', 'c'])
  await press('+2 more')
  expect(on('Aug 20')).toHaveLength(5)
  await press('Show less')
  await press('Week')
  expect(on('Aug 20')).toHaveLength(5)
})

test('kinds are stored in their own order, whatever order they are switched on in', async () => {
  await show()
  for (const name of ['My tasks', 'Follow-ups', 'Mail dates', 'Snoozed']) await press(name)
  expect(prefs.calendarKinds).toEqual([])
  expect(screen.getByText('Nothing matches these filters')).toBeTruthy()
  expect(on('Unscheduled')).toEqual([])
  for (const name of ['Mail dates', 'My tasks']) await press(name)
  expect(prefs.calendarKinds).toEqual(['task', 'mail_deadline'])
})
