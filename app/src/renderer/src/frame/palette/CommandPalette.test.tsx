/*
 * Uses the command palette by keys and mouse within a small frame, over a fake bridge and fake
 * timers. The callbacks write to one list of events, so a test sees what ran, in which order and
 * with which words. Opening and closing take time, and it passes only where a test lets it: after
 * 200 ms a closing palette is gone. Bridge calls that a test holds stay pending until it answers
 * them.
 */
import { act, cleanup, fireEvent, render, renderHook, screen } from '@testing-library/react'
import { FakeBridge } from '@tolvane/testkit/page/fake-bridge.ts'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ActivityItem } from '#shared/views/activity.ts'
import { quietSystem } from '../../testing/quiet-system.ts'
import { useChangesElsewhere } from '../../window/changes-elsewhere.ts'
import { usePalette } from '../use-palette.ts'
import { CommandPalette } from './CommandPalette.tsx'

let fake: FakeBridge
const events: string[] = []
/**
 * Joins the name and the arguments with spaces: note('search') called with "fuel" and "Open"
 * records "search fuel Open".
 */
const note =
  (name: string) =>
  (...args: unknown[]) =>
    void events.push([name, ...args].join(' '))

beforeEach(() => {
  vi.useFakeTimers()
  // Emptied in place, because the callbacks write to this one array throughout the module.
  events.length = 0
  fake = new FakeBridge({ ...quietSystem(), activity: () => [] })
  vi.stubGlobal('tolvane', fake.tolvane)
})
afterEach(() => {
  cleanup()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

function Frame() {
  const palette = usePalette()
  return (
    <>
      <button type="button" onClick={palette.open}>
        Open
      </button>
      <CommandPalette
        open={palette.isOpen}
        onClose={palette.close}
        hasBriefToday={false}
        veskEnabled
        onNavigate={note('go')}
        onRefresh={note('refresh')}
        onAskVesk={note('vesk')}
        onSearchMail={(words) => note('search')(words, document.activeElement?.textContent)}
        onNewMessage={note('message')}
      />
    </>
  )
}

/**
 * Even with 0 ms it lets pending promises settle and React draw what follows from them, so the
 * checks after it see the result.
 */
const pass = (ms = 0) => act(() => vi.advanceTimersByTimeAsync(ms))
const field = () => screen.getByRole('combobox')
const press = async (key: string, more = {}) => {
  fireEvent.keyDown(field(), { key, ...more })
  await pass()
}
const type = (text: string) => fireEvent.change(field(), { target: { value: text } })

async function openPalette() {
  render(<Frame />)
  const opener = screen.getByText('Open')
  // A fired click event moves no focus, unlike a real click. Without this line there would be no
  // focus to give back to the button.
  opener.focus()
  fireEvent.click(opener)
  await pass()
}

test('free text is searched for once the palette has gone and the focus is back', async () => {
  await openPalette()
  expect(document.activeElement).toBe(field())
  type(' fuel surcharge ')
  await press('Enter')
  // Enter only starts the closing here. The search waits for its end, so that its handler finds
  // the focus back in the window.
  expect(events).toEqual([])
  await pass(200)
  expect(screen.queryByRole('dialog')).toBeNull()
  // The last word is the text of the element that had the focus when the search ran: the button,
  // not the field. The spaces around the typed words are gone.
  expect(events).toEqual(['search fuel surcharge Open'])
})

test('who can’t see the headings hears them', async () => {
  await openPalette()
  for (const name of ['Suggested', 'Jump to']) screen.getByRole('group', { name })
  type('fuel')
  screen.getByRole('group', { name: 'Search mail' })
})

test('the window behind is inert from the next frame on, and what it has taken until then comes back', async () => {
  await openPalette()
  const opener = screen.getByText('Open')
  opener.focus()
  await pass(50)
  expect(document.activeElement).toBe(field())
  expect(opener.closest('[inert]')).not.toBeNull()
  await press('Escape')
  await pass(200)
  expect(opener.closest('[inert]')).toBeNull()
  expect(document.activeElement).toBe(opener)
})

test('a press on what lies around the field leaves the caret in it', async () => {
  await openPalette()
  // Returns false if a handler has prevented the default, which for a press of the mouse is what
  // would move the focus.
  const takesFocus = (element: Element) => fireEvent.mouseDown(element)
  expect(['Suggested', 'Daily brief', 'esc'].map((text) => takesFocus(screen.getByText(text)))).toEqual([
    false,
    false,
    false,
  ])
  expect(takesFocus(field())).toBe(true)
})

test('a failure stays to be read, and the Enter that answers it runs nothing', async () => {
  await openPalette()
  const syncs = fake.hold('syncNow')
  type('sync')
  await press('Enter')
  // Comes while the first sync is still pending, and must not start a second.
  await press('Enter')
  expect(screen.getByText('Syncing…')).toBeTruthy()
  expect(syncs).toHaveLength(1)
  // The answer null is no error of the bridge, yet the palette shows it as a failure and stays
  // open.
  syncs[0].answer(null)
  await pass()
  expect(screen.getByRole('alert').textContent).toContain('A sync is running already.')
  await press('Enter')
  await pass(200)
  expect(syncs).toHaveLength(1)
  expect(screen.queryByRole('dialog')).toBeNull()
})

test('an action is taken back, and the view behind reads again', async () => {
  const elsewhere = renderHook(useChangesElsewhere).result
  // Compared with its value before the action, so the test needs no fixed start.
  const before = elsewhere.current.count
  const action = { summary: 'Closed "Fuel"', reversible: true } as ActivityItem
  // Goes down the list: "final" can't be taken back and "undone" already was, so "latest" is the
  // first that qualifies. "older" would qualify too, and shows that only one is taken.
  fake.answers.activity = () => [
    { ...action, id: 'final', reversible: false },
    { ...action, id: 'undone', undoneAt: '2026-03-02T09:00:00Z' },
    { ...action, id: 'latest' },
    { ...action, id: 'older' },
  ]
  fake.answers.undoAction = () => {}
  await openPalette()
  type('undo')
  await press('Enter')
  await pass(200)
  expect(screen.queryByRole('dialog')).toBeNull()
  expect(fake.calls('undoAction')).toEqual([['latest']])
  expect(events).toEqual(['refresh'])
  expect(elsewhere.current).toMatchObject({ count: before + 1, undoneActionId: 'latest' })
})

test('what ends after the palette was closed refreshes, and pulls nobody away', async () => {
  await openPalette()
  const checks = fake.hold('generateBrief')
  type("build today's brief")
  await press('Enter')
  // A repeated key press comes from keys held down and must not close the palette. The press
  // without repeat further down does.
  await press('k', { ctrlKey: true, repeat: true })
  await pass(200)
  expect(screen.queryByRole('dialog')).not.toBeNull() // the keys that opened it are still held
  await press('k', { ctrlKey: true })
  await pass(200)
  expect(screen.queryByRole('dialog')).toBeNull()
  checks[0].answer({})
  await pass()
  // There is no "go" among the events: the brief was ready too late to lead the user to it.
  expect(events).toEqual(['refresh'])
})

test('the keys that open it do nothing while it closes, wherever the focus is, and then open it anew', async () => {
  await openPalette()
  // Sent to the body and not to the field, as the focus may be anywhere by then.
  const pressShortcut = () => fireEvent.keyDown(document.body, { key: 'k', ctrlKey: true })
  fireEvent.mouseDown(document.querySelector('.command-palette-backdrop') as Element)
  await pass(100)
  // Halfway through the closing. If this press counted, the dialog would still be there 100 ms
  // later.
  pressShortcut()
  await pass(100)
  expect(screen.queryByRole('dialog')).toBeNull()
  expect(document.querySelector('[inert]')).toBeNull()
  pressShortcut()
  await pass()
  expect(document.activeElement).toBe(field())
})
