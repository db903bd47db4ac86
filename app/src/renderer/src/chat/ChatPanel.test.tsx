/*
 * Drives the chat panel as a user would and reads what it draws, from the text of an answer to the
 * queue, closing, and the offers that an answer makes. `turns` stands for the stored conversation
 * and is read anew at each `chatHistory` call. Tests change it before they answer a held call, so
 * that the panel’s next read finds the new state. Real timers are used, and `pass` has to follow
 * whatever starts a call.
 */
import { act, cleanup, fireEvent, render, screen, within } from '@testing-library/react'
import { FakeBridge } from '@tolvane/testkit/page/fake-bridge.ts'
import { beforeEach, expect, test, vi } from 'vitest'
import type { ChatProposalView, ChatTurnView } from '#shared/views/chat.ts'
import { ChatPanel, type ChatPanelProps } from './ChatPanel.tsx'

/**
 * The list begins at 3 to show that its numbers are kept, and the address is long enough to be
 * cut. The markup stands once bare and once in a code block, and both must stay text.
 */
const ANSWER = `**Next steps:**

3. Review
4. Approve at https://kestrel.example/offers/2026-0311/racks-hall-2/approve

<img src=x onerror=alert(1)>

\`\`\`html
<script>alert(2)</script>
\`\`\``

let bridge: FakeBridge
let turns: readonly ChatTurnView[]
/** Each test has a conversation of its own, since the window remembers them. */
let threadId: string

beforeEach(() => {
  localStorage.clear()
  threadId = crypto.randomUUID()
  turns = []
  bridge = new FakeBridge({
    chatHistory: () => turns,
    triageQueue: () => [],
    searchMail: () => [],
  })
  vi.stubGlobal('tolvane', bridge.tolvane)
})

/**
 * `more` is spread last, so a test can replace any default, even the id.
 */
function turn(role: ChatTurnView['role'], body: string, more: Partial<ChatTurnView> = {}): ChatTurnView {
  const createdAt = '2026-03-02T08:00:00.000Z'
  return { id: crypto.randomUUID(), role, body, refs: [], referenceThreads: [], createdAt, proposals: [], ...more }
}

/**
 * The timeout fires after the promises that are already settled have run their callbacks, so an
 * answered call and the redraw after it are done when this returns.
 */
const pass = () => act(() => new Promise<void>((resolve) => setTimeout(resolve)))

/**
 * Gives the `onClose` mock, for tests that follow the closing. The props given here come last and
 * win over the defaults.
 */
async function open(props: Partial<ChatPanelProps> = {}) {
  const onClose = vi.fn()
  render(<ChatPanel threadId={threadId} subject="Racks" placement="docked" onClose={onClose} {...props} />)
  await pass()
  return onClose
}

/**
 * These look the element up again at each use, as a redraw or a second panel may have replaced it.
 * `getByRole` fails on two matches, so a test with two panels open can’t use them.
 */
const panel = () => screen.getByRole('dialog')
const box = () => screen.getByRole<HTMLTextAreaElement>('combobox', { name: 'Message Vesk' })
const log = () => screen.getByRole('log', { name: 'Conversation with Vesk' })
const press = async (name: string | RegExp) => {
  fireEvent.click(within(panel()).getByRole('button', { name }))
  await pass()
}
const type = (body: string) => fireEvent.change(box(), { target: { value: body } })
const ask = async (body: string) => {
  type(body)
  fireEvent.keyDown(box(), { key: 'Enter' })
  await pass()
}

test('an answer is drawn in its parts, and nothing in it becomes an element', async () => {
  // The same asterisks in both roles: what the user typed stays as it is, and only the agent’s
  // become bold.
  turns = [turn('user', '**So**?'), turn('agent', ANSWER)]
  await open()
  expect(log().textContent).toContain('You**So**?VVeskAI responseNext steps:')
  expect(within(log()).getByText('Next steps:').tagName).toBe('STRONG')
  expect(within(log()).getByRole<HTMLOListElement>('list').start).toBe(3)
  expect(within(log()).getByRole('link').textContent).toMatch(/^kestrel\.example.*…$/)
  expect(log().querySelector('img, script')).toBeNull()
  expect(log().textContent).toContain('<img src=x onerror=alert(1)>')
  expect(log().querySelector('pre')?.textContent).toBe('<script>alert(2)</script>')
})

test('a question shows at once, and closing waits for its answer and for the queue', async () => {
  const asked = bridge.hold('askVesk')
  const onClose = await open()
  await ask('  One? ')
  // The box is emptied before any answer comes, and the question stands in the log without the
  // spaces around it.
  expect([box().value, box().placeholder]).toEqual(['', 'Write a follow-up…'])
  expect(log().textContent).toBe('YouOne?Vesk is thinking You can queue a follow-up below.')
  // The first question is still held, so this one waits in the queue and is not sent.
  await ask('Two?')
  expect(log().textContent).toMatch('1 queued')
  await press('Close')
  expect(screen.getByRole('alert').textContent).toBe('Vesk is still working. Let it finish before closing.')

  const error = 'The line went dead.'
  // The failed turn is both in the store and in the answer. The panel shows the error with that
  // turn, so no separate alert may repeat it.
  turns = [turn('user', 'One?'), turn('agent', '', { error })]
  asked[0]?.answer({ turn: turns[1], error, dropped: [], costCents: null, durationMs: 1, limitReached: false })
  await pass()
  expect(screen.queryByRole('alert')).toBeNull() // the turn says it
  expect(screen.getByRole('status').textContent).toBe('Queue paused after a failed request.')
  // Nothing is running any more, but the queue was paused and not emptied. The reason for staying
  // open has changed from the work to the waiting command.
  await press('Close')
  expect(screen.getByRole('alert').textContent).toBe(
    '1 queued command is still waiting. Remove them or let them finish before closing.',
  )
  // Brings back the failed question, while the queued one must still be removed by hand before the
  // panel closes.
  await press('Edit and retry')
  expect(box().value).toBe('One?')
  await press('Remove queued command: Two?')
  await press('Close')
  expect(panel().dataset.closing).toBe('true')
  // The panel is marked as closing first and calls `onClose` only later, so the call is polled
  // for.
  await expect.poll(() => onClose.mock.calls.length).toBe(1)
})

test('a panel that closes writes down no key, also when nothing had the focus before it', async () => {
  await open()
  expect(document.activeElement).toBe(box())
  fireEvent.keyDown(box(), { key: 'Escape' })
  // The focus leaves the box at once, so keys pressed while the panel closes are not written into
  // it.
  expect(document.activeElement).toBe(panel())
  // Takes the first panel away. Otherwise there would be two dialogs, and `panel()` would fail.
  cleanup()

  document.body.innerHTML = '<div hidden><p data-thread-id="t1" tabindex="0"></p></div>' // a list behind its reader
  // Placed at a point this time, with a row in the page that could take the focus but is hidden.
  // The focus must again go to the panel.
  await open({ placement: { x: 0, y: 0 } })
  fireEvent.keyDown(box(), { key: 'Escape' })
  expect(document.activeElement).toBe(panel())
})

test('a refused question comes back, or waits for an empty box', async () => {
  const asked = bridge.hold('askVesk')
  const outcome = { dropped: [], costCents: null, durationMs: 1, limitReached: false }
  await open()
  await ask('One?')
  // Unlike the failed request above, this outcome carries no turn. The question is not part of the
  // conversation, so it goes back into the box, which is empty.
  asked[0]?.answer({ ...outcome, error: 'Vesk is turned off — see Agents.' })
  await pass()
  expect(box().value).toBe('One?')
  expect(screen.getByRole('alert').textContent).toBe(
    'Vesk is turned off — see Agents.Your question is back in the composer. Edit it or send it again.',
  )
  type('Something new')
  // Restoring must not overwrite what was typed since. The question is kept, and the alert says
  // what to do first.
  await press('Restore question')
  expect([box().value, screen.getByRole('alert').textContent]).toEqual([
    'Something new',
    'Send or clear your current message before restoring this question.Restore question',
  ])
  type('')
  // With the box empty the same press succeeds, and the alert goes with it.
  await press('Restore question')
  expect([box().value, screen.queryByRole('alert')]).toEqual(['One?', null])
})

test('a conversation that can’t be read takes no question until it can', async () => {
  const reads = bridge.hold('chatHistory')
  await open()
  // With text in the box, it is the unread conversation that keeps Send disabled, not a missing
  // question.
  type('One?')
  reads[0]?.fail('The store is busy.')
  await pass()
  expect(within(panel()).getByRole<HTMLButtonElement>('button', { name: 'Send' }).disabled).toBe(true)
  await press('Reload conversation')
  // An empty conversation counts as read. The question typed before can now be sent, and the
  // heading for a new conversation shows.
  reads[1]?.answer([])
  await pass()
  expect(screen.queryByRole('alert')).toBeNull()
  expect(within(panel()).getByRole<HTMLButtonElement>('button', { name: 'Send' }).disabled).toBe(false)
  expect(screen.getByRole('heading').textContent).toBe('Let’s work through this email')
})

test('what is left in the box is there again, and what a screen suggests stands behind it', async () => {
  const initialQuestion = 'What next?'
  await open({ initialQuestion })
  // Nothing was typed in this conversation before, so the suggestion fills the box.
  expect(box().value).toBe(initialQuestion)
  type('Half a sen')
  const onClose = vi.fn()
  // A second panel on the same thread, with the first still there. The text that was typed wins
  // over the suggestion, in both.
  render(<ChatPanel threadId={threadId} initialQuestion={initialQuestion} placement="docked" onClose={onClose} />)
  await pass()
  expect(screen.getAllByRole<HTMLTextAreaElement>('combobox').map(({ value }) => value)).toEqual([
    'Half a sen',
    'Half a sen',
  ])
})

test('Enter takes a thread, and sends nothing, while the last one of a longer list was chosen before', async () => {
  const hits = [1, 2, 3].map((place) => ({ threadId: `t${place}`, subject: `Plan ${place}` }))
  // The views hold only the fields this test needs, hence the cast.
  bridge.answers.triageQueue = () => hits as never
  await open()
  // `fireEvent.change` fires no select event as typing in a browser can, so it is sent by hand.
  const mention = () => {
    type('@')
    fireEvent.select(box())
  }
  mention()
  await pass()
  // Up from the first entry goes round to the third, at index 2, and Enter takes it. Two threads
  // are left, at 0 and 1, so a remembered index of 2 would point at nothing and Enter would send
  // the “@”.
  fireEvent.keyDown(box(), { key: 'ArrowUp' })
  fireEvent.keyDown(box(), { key: 'Enter' })
  await pass()
  // The new lookup never answers, so the options below come from what the panel already knows.
  bridge.hold('triageQueue')
  mention()
  expect(screen.getAllByRole('option')).toHaveLength(2)
  fireEvent.keyDown(box(), { key: 'Enter' })
  await pass()
  expect(bridge.calls('askVesk')).toEqual([])
  // Both presses of Enter took a thread.
  expect(screen.getByText('2/5 sources')).toBeTruthy()
})

test('another conversation can be chosen while nothing is under way', async () => {
  const onPick = vi.fn()
  const about = { threadId, subject: 'Racks', turns: 2, lastAt: '2026-03-02T08:00:00.000Z', offered: 2 }
  // Has no `threadId`, which makes it the general conversation: choosing it calls `onPick` with
  // undefined. With 0 offered, its row shows no count.
  const general = { turns: 2, lastAt: '2026-03-02T08:00:00.000Z', offered: 0 }
  // Never answered, so the question asked at the end stays under way and the rows stay disabled.
  bridge.hold('askVesk')
  await open({ conversations: { list: [general, about], onPick } })
  await press('Switch conversation')
  const rows = () => within(screen.getByRole('list', { name: 'Conversations' })).getAllByRole('button')
  expect(rows().map((row) => [row.textContent, row.ariaCurrent])).toEqual([
    ['General conversation', null],
    ['Racks2 waiting on you', 'true'],
  ])
  fireEvent.click(rows()[0] as Element)
  expect(onPick.mock.calls).toEqual([[undefined]])
  await press('Switch conversation')
  await ask('One?')
  expect(rows().map((row) => (row as HTMLButtonElement).disabled)).toEqual([true, true])
})

/**
 * The kind is also the id, so the recorded calls to `applyProposal` can be read as kinds.
 */
const offer = (kind: string, more: Partial<ChatProposalView> = {}): ChatProposalView => {
  return { id: kind, kind, label: `Do ${kind}`, args: {}, state: 'offered', undone: false, ...more }
}
/** The only answer, with these offers. */
const answerWith = (...proposals: readonly ChatProposalView[]) => {
  // The ids of the answer are fixed, so it remains the same turn when a test builds the
  // conversation again with other states.
  turns = [turn('user', 'So?'), turn('agent', 'So.', { id: 'answer', actionId: 'a1', proposals })]
}
const done = { applied: true, summary: 'Done.' }

test('a plan is carried out in order, and stops at what is refused', async () => {
  answerWith(offer('refile'), offer('snooze'), offer('mark_unread'))
  // Each call waits for the test, so the plan can be watched between two steps.
  const applied = bridge.hold('applyProposal')
  await open()
  await press('Apply 3 actions')
  expect(within(log()).getByRole('status').textContent).toBe('Applying 1 of 3…')
  // While the first step runs, neither the plan nor a single offer may start again. The list of
  // calls further down proves it, with one entry per step.
  await press('Apply 3 actions')
  await press('Snooze thread: Do snooze')
  await press('Close')
  expect(screen.getByRole('alert').textContent).toBe('Vesk is still working. Let it finish before closing.')
  // What the store holds once the first step is done. It is set before the answer, so that a later
  // read finds it.
  answerWith(
    offer('refile', { state: 'applied', actionId: 'a2', result: 'Filed.' }),
    offer('snooze'),
    offer('mark_unread'),
  )
  applied[0]?.answer(done)
  await pass()
  // The refusal ends the plan: `mark_unread` is never sent, and the count stays at 1 of 3.
  applied[1]?.answer({ applied: false, summary: 'Gone.', error: 'Gone.' })
  await pass()
  expect(bridge.calls('applyProposal')).toEqual([['refile'], ['snooze']])
  expect(screen.getByRole('alert').textContent).toBe('Applied 1 of 3. Stopped: Gone.')
  expect(within(log()).queryByRole('status')).toBeNull()
  expect(log().textContent).toContain('✓Do refileundoFiled.')
  // The refused offer and the one never tried are both still open.
  expect(log().textContent).toContain('2 reviewable actions · runs in order')
})

test('what an accepted offer has done is no longer told once it is undone', async () => {
  const taken = { state: 'applied', actionId: 'a2', result: 'Every agent reads it.' } as const
  answerWith(offer('remember_rule', taken))
  // Undoing changes the stored conversation itself, so the panel has to read it again to show the
  // offer as undone.
  bridge.answers.undoAction = () => answerWith(offer('remember_rule', { ...taken, undone: true }))
  await open()
  expect(log().textContent).toContain('✓Do remember_ruleundoEvery agent reads it.')
  await press('Undo: Do remember_rule')
  expect(log().textContent).toContain('↩Do remember_rule — undone')
  expect(log().textContent).not.toContain('Every agent reads it.')
})

test('after a lost call the answer shows what was done before it', async () => {
  answerWith(offer('refile'), offer('snooze'))
  const applied = bridge.hold('applyProposal')
  await open()
  await press('Apply 2 actions')
  // The first step has reached the store by the time the second call is lost.
  answerWith(offer('refile', { state: 'applied', actionId: 'a2' }), offer('snooze'))
  applied[0]?.answer(done)
  await pass()
  // The call itself fails here, where a refusal would be an outcome with `applied: false`. The
  // first step must still show as done, with its undo.
  applied[1]?.fail('The window lost its process.')
  await pass()
  expect(screen.getByRole('alert').textContent).toBe('The window lost its process.')
  expect(within(log()).getByRole('button', { name: 'Undo: Do refile' })).toBeTruthy()
})

test('a draft that fails says so under its own offer, also in the next panel', async () => {
  answerWith(offer('draft_reply'))
  const applied = bridge.hold('applyProposal')
  // No run is reported, so the progress line keeps to its words for the start.
  bridge.answers.agentActivity = () => []
  await open()
  await press('Run Drafter: Do draft_reply')
  expect(log().textContent).toContain('Starting the Drafter')
  // The panel goes while the call is open, and the failure arrives with nobody to show it. The
  // next panel on this thread must still tell it under the offer.
  cleanup()
  applied[0]?.answer({ applied: false, summary: 'Nobody is signed in.', error: 'Nobody is signed in.' })
  await pass()
  await open()
  expect(screen.getByRole('alert').textContent).toBe('Could not prepare the reply: Nobody is signed in.')
  await press('Retry Drafter: Try drafting again')
  // The retry makes a second call. It does not reuse the failed one.
  expect(applied).toHaveLength(2)
})

test('an answer is judged, and the user may think better of it', async () => {
  answerWith()
  // Writes the verdict into the stored turn, where the panel’s next read finds it.
  bridge.answers.recordFeedback = (_, verdict) => {
    turns = turns.map((each) => (each.id === 'answer' ? { ...each, verdict } : each))
  }
  await open()
  // Three presses but two calls: repeating the verdict already given sends nothing, while another
  // one replaces it.
  for (const name of ['Good call', 'Good call', 'Wrong']) await press(name)
  expect(bridge.calls('recordFeedback')).toEqual([
    ['a1', 'good'],
    ['a1', 'wrong'],
  ])
  // Fails if both buttons are pressed, so the first verdict must have been let go.
  expect(within(log()).getByRole('button', { pressed: true }).title).toBe('Wrong')
})
