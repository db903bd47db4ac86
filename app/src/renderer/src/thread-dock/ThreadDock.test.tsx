/*
 * Renders the dock against a fake bridge whose compose answers read and write one list in memory,
 * `stored`. A test fills that list with `begin`, mounts the dock with `show`, then presses buttons
 * or changes the list directly, as another window would. Time is fake and moves only through
 * `pass`, so a test decides when saves and repeated reads happen. Where the order of answers
 * matters, `bridge.hold` keeps a call open until the test answers it or lets it fail.
 */
import { act, fireEvent, render, screen, within } from '@testing-library/react'
import { FakeBridge } from '@tolvane/testkit/page/fake-bridge.ts'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { DrafterOutcome } from '#shared/views/agent-runs.ts'
import type { ComposeDraftView } from '#shared/views/compose.ts'
import type { DraftView } from '#shared/views/drafts.ts'
import { StoredDraft } from '../compose/testing/stored-draft.ts'
import { CONNECTED } from '../testing/quiet-system.ts'
import { activeThread } from '../window/commands/active-thread.ts'
import { ThreadDock, type ThreadDockProps } from './ThreadDock.tsx'

let stored: StoredDraft[]
let bridge: FakeBridge
const onChanged = vi.fn()
const home = { current: null }

beforeEach(() => {
  // Has to come before the dock is rendered, or timers that it starts would run on real time and
  // `pass` could not move them.
  vi.useFakeTimers()
  stored = []
  onChanged.mockClear()
  // Looks in `stored` at the time of the call, so drafts begun later are found too. An unknown id
  // throws, which the dock sees as a failed call.
  const find = (id: string) => {
    const found = stored.find(({ draft }) => draft.id === id)
    if (!found) throw new Error('That draft no longer exists.')
    return found
  }
  bridge = new FakeBridge({
    // Drafts that were sent or discarded drop out of this answer but stay in `stored`, so
    // `composeDraft` can still tell what became of them. The thread isn't looked at: drafts of all
    // threads are answered.
    composeDrafts: () =>
      stored.map(({ draft }) => draft).filter(({ state }) => state !== 'sent' && state !== 'discarded'),
    composeDraft: (id) => find(id).draft,
    createComposeDraft: ({ mode, threadId }) => begin({ id: `${mode} to ${threadId}`, threadId, mode }),
    saveComposeDraft: (request) => find(request.id).save(request),
    // Sending stops at `queued` here. A test that wants the draft sent writes that state itself.
    queueComposeSend: (id) => find(id).write({ state: 'queued', sendNotBefore: new Date().toISOString() }),
    discardComposeDraft: (id) => find(id).write({ state: 'discarded' }),
    // No draft has a window of its own unless a test replaces this answer.
    focusComposeWindow: () => false,
    composePreview: () => ({ signature: '', quoteHeader: null, quoteExcerpt: null, providerQuotes: false }),
    mailboxCapabilities: () => CONNECTED.capabilities,
    agentActivity: () => [],
  })
  vi.stubGlobal('tolvane', bridge.tolvane)
})
afterEach(() => vi.useRealTimers())

/** On thread t1, unless something else is given. */
function begin(more: Partial<ComposeDraftView>): ComposeDraftView {
  const draft = new StoredDraft(more)
  // The newest goes first: after a, b and c the list is c, b, a. Tests rely on this when they use
  // `stored[0]` or `stored[1]`.
  stored.unshift(draft)
  return draft.draft
}

/**
 * Even with 0 ms this lets settled promises and timers that are due run, and `act` has React draw
 * the result before the next check.
 */
const pass = (ms = 0) => act(() => vi.advanceTimersByTimeAsync(ms))

async function show(props: Partial<ThreadDockProps> = {}) {
  const whole = { threadId: 't1', home, onChanged, onUnseen() {}, ...props }
  const { rerender } = render(<ThreadDock {...whole} />)
  await pass()
  // Changes are laid over the props of the first `show`, not over those of the last change.
  // Whoever moved to t2 must name it again, or the dock goes back to t1.
  return async (changed: Partial<ThreadDockProps>) => {
    rerender(<ThreadDock {...whole} {...changed} />)
    await pass()
  }
}

const dock = () => screen.getByRole('region', { name: 'Drafts and reply' })
const isOpen = () => dock().dataset.dockOpen === 'true'
const composers = () => screen.queryAllByRole('region', { name: 'Email composer' })
const bodies = () => screen.getAllByRole<HTMLTextAreaElement>('textbox', { name: 'Message body' })
/**
 * Only folded drafts have this attribute. Label and subject are joined without a space, hence
 * texts such as `OpenFwd: Racks`.
 */
const rows = () => [...dock().querySelectorAll('[data-draft-id]')].map((row) => row.textContent)
/**
 * Fails when two buttons in `inside` share the name, so with several Composers open the one that
 * is meant must be passed.
 */
const press = async (name: string, inside = dock()) => {
  fireEvent.click(within(inside).getByRole('button', { name }))
  await pass()
}

test('Reply opens the new draft with the caret in it, and asks for one only', async () => {
  begin({ id: 'old', mode: 'forward', subject: 'Fwd: Racks' })
  await show()
  const created = bridge.hold('createComposeDraft')
  // Clicked without waiting, so the second press comes while the first request is still
  // unanswered.
  fireEvent.click(within(dock()).getByRole('button', { name: 'Reply' }))
  await press('Reply')
  expect(created.map(({ args }) => args)).toEqual([[{ mode: 'reply', threadId: 't1', reuse: true }]])
  // `begin` puts the draft into the list before the answer arrives, so a read that follows the
  // answer finds it.
  created[0]?.answer(begin({ id: 'new' }))
  await pass()
  expect(document.activeElement).toBe(screen.getByRole('textbox', { name: 'Message body' }))
  expect(rows()).toEqual(['Your forward · OpenFwd: Racks'])
  expect(onChanged).toHaveBeenCalledTimes(1)
})

test('a draft in its own window comes forward there, and never opens here', async () => {
  begin({ id: 'a' })
  begin({ id: 'b', mode: 'forward' })
  await show()
  await press('Review drafts')
  await press('Minimize', composers()[0])
  // From here on, any draft says that it has a window, both the folded one pressed next and the
  // reply created at the end.
  bridge.answers.focusComposeWindow = () => true
  fireEvent.click(dock().querySelector('[data-draft-id]') as Element)
  await pass()
  expect(composers()).toHaveLength(1)
  await press('Hide drafts')
  await press('Reply')
  expect(isOpen()).toBe(false)
  expect(onChanged).toHaveBeenCalled()
})

test('drafts in their own windows stay folded when the dock opens', async () => {
  for (const id of ['a', 'b']) begin({ id, subject: id })
  // Read at each call, so taking b out of it later is the same as closing b's window while the
  // dock is shown.
  let popouts = ['a', 'b']
  bridge.answers.focusComposeWindow = (id = '') => popouts.includes(id)
  await show()
  await press('Review drafts')
  expect(isOpen()).toBe(false)
  popouts = ['a']
  await press('Review drafts')
  // Only b has lost its window, so b opens as a Composer and a stays a row.
  expect([composers().length, rows()]).toEqual([1, ['Your reply · Opena']])
})

test('a failed read leaves what is being written, and only an empty answer closes the dock', async () => {
  begin({ id: 'a' })
  await show()
  await press('Review draft')
  fireEvent.change(screen.getByRole('textbox', { name: 'Message body' }), { target: { value: 'Half a sen' } })
  const read = bridge.answers.composeDrafts
  bridge.answers.composeDrafts = () => {
    throw new Error('The store is busy.')
  }
  // Long enough for the list to be read again, this time with the error.
  await pass(1000)
  expect(screen.getByRole('alert').textContent).toBe('Could not load or prepare a reply: The store is busy.')
  expect(screen.getByRole<HTMLTextAreaElement>('textbox', { name: 'Message body' }).value).toBe('Half a sen')

  bridge.answers.composeDrafts = read
  stored[0]?.write({ state: 'discarded' }) // in another window, from which the user comes back
  fireEvent.focus(window)
  await pass()
  expect(isOpen()).toBe(false)
  expect(dock().textContent).toMatch(/^No drafts on this thread/)
})

test('nothing of a thread that the user has left shows under the next', async () => {
  const change = await show()
  const created = bridge.hold('createComposeDraft')
  const drafting = bridge.hold('draftReply')
  await press('Reply')
  await press('Draft reply')
  await change({ threadId: 't2' })
  expect(dock().textContent).toMatch(/^No drafts on this thread/)
  created[0]?.answer(begin({ id: 'late' }))
  drafting[0]?.answer(drafted(1))
  await pass()
  // Once for each late answer: the store did change, even though this dock now shows another
  // thread.
  expect(onChanged).toHaveBeenCalledTimes(2)
  expect(bridge.calls('focusComposeWindow')).toEqual([])
  expect(dock().textContent).toMatch(/^No drafts on this thread/)
  expect(isOpen()).toBe(false)
})

test('a draft that changed last doesn’t move while the dock is open, and a new one comes behind', async () => {
  for (const id of ['a', 'b']) begin({ id, bodyText: id })
  await show()
  await press('Review drafts')
  expect(bodies().map(({ value }) => value)).toEqual(['b', 'a'])
  stored.reverse()
  // The store now answers c, a, b. The dock keeps b, a as they stood and puts c last.
  begin({ id: 'c', bodyText: 'c', origin: 'drafter' })
  fireEvent.focus(window)
  await pass()
  expect(bodies().map(({ value }) => value)).toEqual(['b', 'a', 'c'])
})

test('when one draft is sent, the others are rows at once', async () => {
  for (const id of ['a', 'b', 'c']) begin({ id, mode: 'forward', subject: id, bodyText: 'Please see below.' })
  await show()
  await press('Review drafts')
  expect(composers()).toHaveLength(3)
  await press('Send', composers()[1])
  // Plays the part of the sender. `composers()[1]` and `stored[1]` are both b, since the dock
  // opened in the order of the list: c, b, a.
  stored[1]?.write({ state: 'sent', sentAt: new Date().toISOString() })
  await pass(1000)
  expect(rows()).toEqual(['Your forward · Openc', 'Your forward · Opena'])
  expect(within(dock()).getAllByRole('status')[0]?.textContent).toMatch(/^Sent /)
  // The line that begins with “Sent” comes first. Two seconds later no Composer is left, and the
  // summary counts the two drafts that remain.
  await pass(2000)
  expect(composers()).toEqual([])
  expect(dock().textContent).toMatch(/^2 drafts waiting/)
})

test('the draft that the user is writing stays open when another has left', async () => {
  for (const id of ['a', 'b', 'c']) begin({ id, mode: 'forward', subject: id, bodyText: 'Please see below.' })
  await show()
  await press('Review drafts')
  await press('Send', composers()[1])
  // Puts the caret into a, the last of the three. That keeps a open when b is sent, so only c
  // becomes a row.
  bodies()[2]?.focus()
  stored[1]?.write({ state: 'sent', sentAt: new Date().toISOString() })
  await pass(1000)
  expect(rows()).toHaveLength(1)
  expect(document.activeElement).toBe(bodies().at(-1))
  await pass(2000)
  // Still the field of a. It has moved to the front because the Composer above it is gone.
  expect(document.activeElement).toBe(bodies()[0])
})

/**
 * A refusal comes as a normal answer with `error` set and nothing drafted, unlike a failure, where
 * the call itself is rejected.
 */
const drafted = (count: number, error?: string): DrafterOutcome => ({
  scanned: 1,
  drafted: count,
  skipped: 0,
  failed: 0,
  costCents: null,
  durationMs: 900,
  limitReached: false,
  error,
})

// The last column says whether the dock opens, and with it the role of the line: `status` for good
// news, `alert` for the rest.
test.each<[string, () => DrafterOutcome, string, boolean]>([
  ['a draft', () => drafted(1), 'Draft ready — review it against the newest message. Nothing was sent.', true],
  [
    'nothing',
    () => drafted(0),
    'Could not prepare the reply: The Drafter could not produce a usable reply draft. Try again.',
    false,
  ],
  [
    'a refusal',
    () => drafted(0, 'The Drafter is already running. It will pick this up.'),
    'Could not prepare the reply: The Drafter is already running. It will pick this up.',
    false,
  ],
  [
    'a failure',
    () => {
      throw new Error('The store is busy.')
    },
    'Could not prepare the reply: The store is busy.',
    false,
  ],
])('of the Drafter comes %s', async (_, answer, line, opens) => {
  await show()
  const asked = bridge.hold('draftReply')
  await press('Draft reply')
  // While the Drafter writes, “Draft reply” is gone, so the label of “Reply” follows the headline
  // directly.
  expect(dock().textContent).toMatch(/^The Drafter is writing…Reply/)
  expect(screen.getByRole('status').textContent).toBe('Starting the Drafter')
  // The outcome is made here rather than inside the bridge, so the row that throws can be passed
  // on as a rejected call.
  try {
    const outcome = answer()
    // The draft must be stored before the answer goes out, since the dock opens what it then finds
    // in the list.
    if (outcome.drafted) begin({ origin: 'drafter' })
    asked[0]?.answer(outcome)
  } catch {
    asked[0]?.fail('The store is busy.')
  }
  await pass()
  expect(screen.getByRole(opens ? 'status' : 'alert').textContent).toBe(line)
  expect(isOpen()).toBe(opens)
  expect(composers()).toHaveLength(opens ? 1 : 0)
})

test('a draft that was asked for elsewhere opens, and opens again', async () => {
  begin({ id: 'a', bodyText: 'Hello' })
  const change = await show({ openDraftId: 'a', openDraftKey: 1 })
  const body = () => screen.getByRole('textbox', { name: 'Message body' })
  expect(document.activeElement).toBe(body())
  await press('Hide drafts')
  // The id is the same as before; only the new key makes this a second request.
  await change({ openDraftId: 'a', openDraftKey: 2 })
  expect(document.activeElement).toBe(body())
})

test('what is being typed is stored before another answer is begun', async () => {
  begin({ id: 'a' })
  await show({ commandTarget: true, openDraftId: 'a' })
  fireEvent.change(screen.getByRole('textbox', { name: 'Message body' }), { target: { value: 'Half a sen' } })
  // Held open, so the text checked below was stored without waiting for the new draft to arrive.
  // No time passes either, so no delayed save can account for it.
  const created = bridge.hold('createComposeDraft')
  activeThread()?.reply('reply') // the menu's key leaves the caret where it is
  await pass()
  expect(created).toHaveLength(1)
  expect(stored[0]?.draft.bodyText).toBe('Half a sen')
})

test('the menu answers the thread that shows, in the order in which windows came', async () => {
  const change = await show({ commandTarget: true })
  const first = activeThread()
  await change({ commandTarget: true, threadId: 't2' })
  // The entry for the menu stays the same object when the thread changes, yet its `reply` goes to
  // t2. A handle taken earlier therefore doesn't answer the old thread.
  expect(activeThread()).toBe(first)
  activeThread()?.reply('reply_all')
  await pass()
  expect(bridge.calls('createComposeDraft')).toEqual([[{ mode: 'reply_all', threadId: 't2', reuse: true }]])
  await change({ commandTarget: false, threadId: 't2' })
  expect(activeThread()).toBeUndefined()
})

test('an answer to mail that isn’t on screen yet has the thread read again, once', async () => {
  // Takes the place of the message list on screen, in which only m1 is shown.
  const messages = document.createElement('div')
  messages.innerHTML = '<li data-message-id="m1"></li>'
  const onUnseen = vi.fn()
  const update = await show({ home: { current: messages }, onUnseen })
  // Of the two drafts only the one to m2 answers a message that the list lacks, so it alone is a
  // reason to read the thread again. Drawing once more and waiting must not add a second call.
  bridge.answers.draftReply = () => {
    begin({ id: 'to the mail shown', threadId: 't1', sourceMessageId: 'm1' })
    begin({ id: 'to newer mail', threadId: 't1', sourceMessageId: 'm2' })
    return { drafted: 1, skipped: 0, scanned: 1, failed: 0, attempted: 1, untouched: 0, failures: [] } as never
  }
  await press('Draft reply')
  await update({})
  await pass(15_000)
  expect(onUnseen).toHaveBeenCalledTimes(1)
})

test('the thread shows why an agent’s draft is out of date: the user has answered elsewhere', async () => {
  begin({ id: 'a', origin: 'drafter' })
  // Lists the draft only while it is being edited. Once it is discarded the thread has no waiting
  // draft, which is how the dock can learn that it is out of date.
  const waiting = () => (stored[0]?.draft.state === 'editing' ? [{ id: 'a', stale: false }] : [])
  bridge.answers.threadDrafts = () => waiting() as DraftView[]
  const onUnseen = vi.fn()
  await show({ onUnseen })
  await press('Review draft')
  stored[0]?.write({ state: 'discarded' })
  await pass(15_000)
  expect(onUnseen).toHaveBeenCalledTimes(1)
  expect(isOpen()).toBe(true) // whoever is about to write in it can go on

  // Folding and pressing the row has the draft looked at anew. Now that nobody is writing in it,
  // it leaves the dock, and the thread is told a second time.
  await press('Minimize')
  fireEvent.click(dock().querySelector('[data-draft-id]') as Element)
  await pass()
  expect(onUnseen).toHaveBeenCalledTimes(2)
  expect(dock().textContent).toMatch(/^No drafts on this thread/)
})
