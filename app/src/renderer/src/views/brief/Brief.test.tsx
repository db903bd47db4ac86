/*
 * Renders the daily brief against a fake bridge and checks what stays on screen when builds and
 * reads fail, overlap or come late, and where its buttons lead. The bridge answers reads from one
 * variable, so a test changes the store by assigning to it and then brings about another read, by
 * a new mail count or by the passing of time. Where the order of answers matters, calls are held
 * and answered by hand.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import { FakeBridge } from '@tolvane/testkit/page/fake-bridge.ts'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { DailyBrief } from '#shared/views/brief.ts'
import { quietSystem } from '../../testing/quiet-system.ts'
import { Brief, type BriefProps } from './Brief.tsx'

/**
 * The three tiles differ in where they lead: one names a queue, one names a view as well, and one
 * names neither.
 */
const BRIEF: DailyBrief = {
  forDate: '2026-03-02',
  narrative: 'Two rates go up.',
  tiles: [
    { label: 'Needs reply', value: 1, note: 'all arrived today', queue: 'needs_reply' },
    { label: 'Drafts ready', value: 0, note: 'nothing drafted', queue: 'all', view: 'drafts' },
    { label: 'Held', value: 3, note: 'from an older version' },
  ],
  cards: [
    {
      threadId: 't1',
      subject: 'Rates',
      from: 'Ana',
      urgencyScore: 90,
      reasoning: 'They rise.',
      lastMessageAt: '2026-03-02T05:00:00.000Z',
    },
  ],
  messagesRead: 1,
  generatedAt: '2026-03-02T06:15:00.000Z',
  costCents: null,
}

let bridge: FakeBridge
let stored: DailyBrief | null
const onNavigate = vi.fn()

beforeEach(() => {
  // The bridge reads this variable at each call, so a later assignment counts from the next read
  // on. It is set back here, and the bridge is made anew, so that no answers or recorded calls
  // pass from one test to the next.
  stored = BRIEF
  onNavigate.mockClear()
  bridge = new FakeBridge({ ...quietSystem(), brief: () => stored })
  vi.stubGlobal('tolvane', bridge.tolvane)
})

/**
 * Holds just the fields that these tests need, hence the cast. Rendering again with another count
 * makes the component read the brief again.
 */
const status = (all: number) =>
  ({ actionsToday: { total: 0, reversed: 0 }, mailCounts: { all } }) as BriefProps['status']
const view = (mails: number) => (
  <Brief status={status(mails)} agents={[]} onRefresh={() => {}} onNavigate={onNavigate} />
)
/**
 * Waits for the button and takes the first, since more than one may bear the same name.
 */
const press = async (name: string) => fireEvent.click((await screen.findAllByRole('button', { name }))[0])
/**
 * Takes only the first child of the alert, which leaves out the text of a button beside the
 * sentence. Without an alert it gives undefined.
 */
const alert = () => screen.queryByRole('alert')?.firstChild?.textContent

test('a failed build is told beside the last brief, until there is a newer one', async () => {
  const { rerender } = render(view(1))
  bridge.answers.generateBrief = () => ({ error: 'The Codex sign-in has expired.' })
  bridge.answers.checkAiProvider = () => ({ ok: false, message: 'It is unavailable.' })
  await press('Rebuild')
  await press('Check brief provider')
  await screen.findByText('It is unavailable. Open Connections to review the route.')
  // This read has the same generatedAt as before. It brings a count of newer messages but no newer
  // brief, so the failure has to stay.
  stored = { ...BRIEF, newerMessages: 1 }
  rerender(view(2))
  await screen.findByText('1 new message since this summary.')
  expect([alert(), screen.getByText(BRIEF.narrative).tagName]).toEqual(['The Codex sign-in has expired.', 'P'])

  // Five minutes later than the first brief, which makes it newer and takes away both the build
  // failure and the provider's message.
  stored = { ...BRIEF, narrative: 'Three rates go up.', generatedAt: '2026-03-02T06:20:00.000Z' }
  rerender(view(3))
  await screen.findByText('Three rates go up.')
  expect([alert(), screen.queryByText(/It is unavailable/)]).toEqual([undefined, null])
})

test('a brief that was written stays, whatever was asked for before', async () => {
  const { rerender } = render(view(1))
  // Held calls stay open until the test answers them, so the button keeps saying “Writing…” and
  // can be pressed again. That second press must not start another build, as the count at the end
  // shows.
  const builds = bridge.hold('generateBrief')
  await press('Rebuild')
  await press('Writing…')
  const reads = bridge.hold('brief')
  // Starts a read while the build is still running. The build is answered first, and then the read
  // with the old brief, which must not replace the new one.
  rerender(view(2))
  await act(async () => builds[0].answer({ brief: { ...BRIEF, narrative: 'Three rates go up.' } }))
  await act(async () => reads[0].answer(BRIEF))
  expect(screen.getByText('Three rates go up.')).toBeTruthy()
  expect(builds).toHaveLength(1)
})

test('without anything to tell, the way leads to Triage', async () => {
  stored = null
  // An answer with neither a brief nor an error still has to be told as a build that gave nothing.
  bridge.answers.generateBrief = () => ({})
  render(view(1))
  await screen.findByText('No brief yet')
  await press('Build now')
  await screen.findByText("Brief wasn't built")
  await press('Open Triage')
  expect(onNavigate.mock.calls).toEqual([['triage']])
})

test('a brief that can not be read shows nothing in its place, and is read again', async () => {
  const reads = bridge.hold('brief')
  render(view(1))
  // The screen shows a sentence of its own instead of the error's. It must not say “No brief yet”
  // either, since a failed read does not tell whether there is one.
  await act(async () => reads[0].fail('The local store is not open.'))
  expect(alert()).toBe('Could not load the daily brief. Try loading it again.')
  expect(screen.queryByText('No brief yet')).toBeNull()
  await press('Retry loading brief')
  await act(async () => reads[1].answer(BRIEF))
  expect([alert(), screen.queryByText(BRIEF.narrative) === null]).toEqual([undefined, false])
})

test('a window that stays open shows the next morning by itself', async () => {
  // Months count from 0, so this is 2 March 2026, a Monday, at half a minute to midnight local
  // time. Sixty seconds later it is Tuesday, 00:00:30.
  vi.useFakeTimers({ now: new Date(2026, 2, 2, 23, 59, 30) })
  // Runs when the test fails, too, so the fake clock does not reach the next test.
  onTestFinished(() => void vi.useRealTimers())
  render(view(1))
  // Advancing by 0 lets the pending promises of the first read settle without moving the clock.
  await act(() => vi.advanceTimersByTimeAsync(0))
  expect(screen.getByRole('heading', { name: 'Monday brief' })).toBeTruthy()
  stored = null
  await act(() => vi.advanceTimersByTimeAsync(60_000))
  expect([screen.getByRole('heading', { name: 'Tuesday brief' }), screen.getByText('No brief yet')]).toHaveLength(2)
  // Nothing is rendered again from outside: the brief has to be found by the component's own timer
  // within the next minute.
  stored = { ...BRIEF, narrative: 'Three rates go up.' }
  await act(() => vi.advanceTimersByTimeAsync(60_000))
  expect(screen.getByText('Three rates go up.')).toBeTruthy()
})

test('each number leads to what it counts', async () => {
  render(view(1))
  // A button's name is the text of its value, label and note run together. The view wins over the
  // queue for the drafts, and the tile without either leads to all of Triage.
  for (const name of ['1Needs replyall arrived today', '0Drafts readynothing drafted', '3Heldfrom an older version']) {
    await press(name)
  }
  expect(onNavigate.mock.calls).toEqual([['triage', 'needs_reply'], ['drafts'], ['triage', 'all']])
})

test('nobody closes mail that the card did not show', async () => {
  bridge.answers.completeThread = () => 'a1'
  render(view(1))
  fireEvent.contextMenu(await screen.findByRole('button', { name: /Rates/ }))
  fireEvent.click(screen.getByRole('menuitem', { name: /^Mark done/ }))
  // The time of the last message goes along with the thread, so the store can tell whether newer
  // mail has come in than the card showed.
  await expect.poll(() => bridge.calls('completeThread')).toEqual([['t1', '2026-03-02T05:00:00.000Z']])
})
