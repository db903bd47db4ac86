/*
 * Runs the composer hook against a stored draft in memory and checks what ends up on screen and
 * what ends up stored. Time is faked, so pauses in typing and the polling after a Send take place
 * only when a test lets time pass. A bridge call can be held, which leaves its write under way
 * while the test types, closes, sends or opens a second composer. Most cases turn on the revision:
 * a fresh draft has 1, and a save that names an outdated one is refused.
 */
import { act, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ComposeDraftView } from '#shared/views/compose.ts'
import { saveOpenDrafts, setPreparingUpdate } from '../../window/updates/update-restart.ts'
import { StoredDraft } from '../testing/stored-draft.ts'
import type { ComposeCallbacks } from './open-draft.ts'
import { useComposeDraft } from './use-compose-draft.ts'

beforeEach(() => void vi.useFakeTimers())
// The flag for an update outlives a test, and while it is set `change` ignores typing and `send`
// answers "busy".
afterEach(() => {
  setPreparingUpdate(false)
  vi.useRealTimers()
})

/**
 * With 0 it lets pending promises and timers that are due run, without moving the clock on. `act`
 * has React apply the updates before the next expectation.
 */
const pass = (ms = 0) => act(() => vi.advanceTimersByTimeAsync(ms))

/** A composer that has loaded its draft. */
async function open(stored = new StoredDraft(), callbacks: ComposeCallbacks = {}) {
  // Opening again with the same `stored` stands for a second composer over one database. The open
  // draft is looked up by id, so both can share it.
  vi.stubGlobal('tolvane', stored.bridge.tolvane)
  const { result, unmount } = renderHook(() => useComposeDraft(stored.draft.id, callbacks))
  await pass()
  // Replaces the whole body, so each call passes the full text and counts as one edit.
  const type = (bodyText: string) => act(() => result.current.change('bodyText', bodyText))
  return { stored, composer: () => result.current, type, close: unmount }
}

const OTHER_WINDOW = 'This draft changed in another window and was reloaded.'

test('each pause in typing saves, and what is typed during a save goes with the next', async () => {
  const onChanged = vi.fn()
  const { stored, composer, type } = await open(undefined, { onChanged })
  const saves = stored.bridge.hold('saveComposeDraft')
  type('Yes')
  await pass(499)
  type('Yes, ')
  await pass(499)
  expect(saves).toHaveLength(0)
  // 999 ms after the first edit but only 500 after the second: each edit starts the pause again.
  await pass(1)
  type('Yes, gladly')
  await pass(2000)
  // The pause after the third edit is long over, but its save waits in the chain until the first
  // is answered. Sent earlier, it would name revision 1 again and be refused.
  expect(saves).toHaveLength(1)
  saves[0].answer(stored.save(saves[0].args[0]))
  await pass()
  // The first save settles two edits of three, so the draft stays dirty and the newer text is not
  // overwritten by the answer.
  expect(composer()).toMatchObject({ dirty: true, editor: { bodyText: 'Yes, gladly' } })
  saves[1].answer(stored.save(saves[1].args[0]))
  await pass()
  expect(stored.draft).toMatchObject({ bodyText: 'Yes, gladly', revision: 3 })
  expect(composer()).toMatchObject({ dirty: false, error: '' })
  expect(onChanged).toHaveBeenCalledTimes(2)
})

test('who types without a pause loses five seconds at most', async () => {
  const { stored, type } = await open()
  for (let typed = 1; typed <= 30; typed++) {
    type('.'.repeat(typed))
    await pass(200)
  }
  // Edits come at 0, 200, 400 ms and so on. The long timer starts with the first and fires at
  // 5000, just before the 26th edit, so 25 characters are stored. The short timer never gets its
  // 500 ms within the loop.
  expect(stored.draft.bodyText).toHaveLength(25)
})

test('recipients stay as they are typed, half an address too', async () => {
  const { stored, composer } = await open()
  act(() => composer().change('to', 'ana@kestrel.example ;  ben@'))
  await act(composer().flush)
  expect(stored.draft.to).toEqual([{ address: 'ana@kestrel.example' }, { address: 'ben@' }])
  // A save updates the draft but not the editor. Formatting the parsed list back into the field
  // would change the text under the cursor.
  expect(composer().editor.to).toBe('ana@kestrel.example ;  ben@')
})

test.each([0, 1, 2])(
  'a window that closes during a change which raises the revision by %i keeps the last word',
  async (raised) => {
    const { stored, composer, type } = await open()
    const fetch = Promise.withResolvers<ComposeDraftView>()
    // A change of files that doesn't end keeps the chain busy, which makes the closing page try
    // three revisions instead of one.
    composer().mutate(() => fetch.promise)
    await pass()
    type('Half a sent')
    await pass(600) // the save waits for its turn
    for (let step = 0; step < raised; step++) stored.write({})
    window.dispatchEvent(new Event('beforeunload'))
    // Nothing is awaited after the event, so the save has to be asked for inside its handler. With
    // `raised` 2 the stored revision is 3: of the tries with 1, 2 and 3 the last fits, and makes
    // it 4.
    expect(stored.draft).toMatchObject({ bodyText: 'Half a sent', revision: 2 + raised })
    fetch.resolve(stored.draft) // the draft of a test that is over would keep an update waiting
    await pass()
  },
)

test('another window’s text takes the place of what was typed, and is never sent by a Send that was pressed before', async () => {
  const { stored, composer, type } = await open()
  // Raises the stored revision to 2 while the composer still holds 1, so its next save is out of
  // date.
  stored.write({ bodyText: 'Theirs', cc: [{ address: 'ben@kestrel.example' }] })
  const saves = stored.bridge.hold('saveComposeDraft')
  type('Mine')
  await pass(500)
  const sent = composer().send()
  saves[0].fail('This draft changed in another window. Reload it before editing.')
  await pass()
  // After the reload nothing is dirty and the draft could be queued. The count of reloads,
  // compared before and after, is what stops Send from sending a text the user hasn't seen.
  expect(await sent).toBe('unsaved')
  expect(stored.draft).toMatchObject({ bodyText: 'Theirs', state: 'editing' })
  expect(composer()).toMatchObject({
    editor: { bodyText: 'Theirs', cc: 'ben@kestrel.example' },
    copiesOpen: true,
    dirty: false,
    sending: false,
    error: `Not saved — ${OTHER_WINDOW}`,
  })
})

test('a composer that opens while the last one still writes has what was typed there, and can go on', async () => {
  const first = await open()
  const saves = first.stored.bridge.hold('saveComposeDraft')
  first.type('Yes')
  first.close()
  // The held save keeps the first composer's draft registered after it closed, so the second gets
  // the same object, with its text and its chain.
  const second = await open(first.stored)
  expect(second.composer().editor.bodyText).toBe('Yes')
  second.type('Yes, gladly')
  await pass(500)
  for (const turn of [0, 1]) {
    saves[turn].answer(first.stored.save(saves[turn].args[0]))
    await pass()
  }
  expect(first.stored.draft.bodyText).toBe('Yes, gladly')
  expect(second.composer()).toMatchObject({ dirty: false, error: '' })
})

test('what could not be saved on the way out is there again, and is saved then', async () => {
  const stored = new StoredDraft()
  const { type, close } = await open(stored)
  const { saveComposeDraft } = stored.bridge.answers
  stored.bridge.answers.saveComposeDraft = () => {
    throw new Error('The disk is full.')
  }
  type('Yes, gladly')
  close()
  await pass(5000)
  // Unsaved text keeps the draft registered, and its guard with it, though no composer shows it.
  expect(await act(saveOpenDrafts)).toBe(false) // an update is installed from another view
  stored.bridge.answers.saveComposeDraft = saveComposeDraft
  const { composer } = await open(stored)
  // Opening it again reads the stored draft and then flushes, so the text is saved without another
  // edit.
  expect(composer()).toMatchObject({ editor: { bodyText: 'Yes, gladly' }, dirty: false, error: '' })
  expect(stored.draft.bodyText).toBe('Yes, gladly')
})

test('a failed save keeps the text, and leaving says why until something is typed', async () => {
  const { stored, composer, type } = await open()
  stored.bridge.answers.saveComposeDraft = () => {
    throw new Error('The disk is full.')
  }
  type('Yes')
  await pass(500)
  expect(composer()).toMatchObject({ error: 'The disk is full.', dirty: true, editor: { bodyText: 'Yes' } })
  // A failed save alone is no refusal. Only an attempt to leave or send sets that.
  expect(composer().refusedToLeave()).toBe(false)
  expect(await act(composer().saveBeforeLeaving)).toBeNull()
  expect(composer().error).toBe('Not saved — The disk is full.')
  // This fails once more and shows the plain reason again, yet the refusal stands: only an edit, a
  // successful save or a reload ends it.
  await act(composer().flush)
  expect(composer().refusedToLeave()).toBe(true)
  type('Yes,')
  expect(composer().refusedToLeave()).toBe(false)
  expect(composer().error).toBe('')
  act(composer().abandonEdits)
  const tries = stored.bridge.calls('saveComposeDraft').length
  // Long enough for both timers of the last edit. They still fire, but the flush finds nothing
  // dirty.
  await pass(5000)
  expect(stored.bridge.calls('saveComposeDraft')).toHaveLength(tries)
})

test('files join the chain with the revision of their turn, and one that fails on the way stops Send', async () => {
  const { stored, composer, type } = await open()
  const apply = vi.fn(async () => stored.write({}))
  type('See attached')
  await act(() => composer().mutate(apply))
  // `mutate` flushes first, so the text is saved as revision 2 before the files get their turn.
  expect(apply).toHaveBeenCalledWith(expect.objectContaining({ bodyText: 'See attached', revision: 2 }))

  const file = Promise.withResolvers<ComposeDraftView>()
  composer().mutate(() => file.promise)
  const sent = composer().send()
  await pass()
  expect(composer().sending).toBe(true)
  stored.write({}) // the failed change moves the revision on all the same
  file.reject(new Error('Attachments may total at most 20 MiB per draft.'))
  await pass()
  // Send compares the count of failed file changes with the one at its start. The text itself was
  // stored, so without that count the message would go out lacking its file.
  expect(await sent).toBe('unsaved')
  expect(composer().error).toBe('Not saved — Attachments may total at most 20 MiB per draft.')
  expect(stored.draft.state).toBe('editing')
  type('See attached.')
  await pass(500)
  // The save fits because the draft was read again after the failure, which brought in the raised
  // revision.
  expect(composer()).toMatchObject({ dirty: false, error: '' })
  expect(await act(composer().send)).toBe('queued')
})

test('a file dropped after Send was pressed goes along, and doesn’t make the composer refuse itself', async () => {
  const { stored, composer, type } = await open()
  const saves = stored.bridge.hold('saveComposeDraft')
  type('See attached')
  const sent = composer().send()
  await pass()
  const file = Promise.withResolvers<ComposeDraftView>()
  composer().mutate(() => file.promise)
  saves[0].answer(stored.save(saves[0].args[0]))
  await pass()
  // Send takes its turn behind the file, and reads the draft only then. Queueing with the revision
  // from before the file would be refused.
  expect(stored.draft.state).toBe('editing')
  file.resolve(stored.write({}))
  await pass()
  expect(await sent).toBe('queued')
  expect(composer()).toMatchObject({ isFollowed: true, error: '' })
})

test('a send is followed to its end, which is announced once', async () => {
  const onSent = vi.fn()
  const { stored, composer, type } = await open(undefined, { onSent })
  type('Yes')
  const [first, second] = [composer().send(), composer().send()]
  await pass()
  // The first call sets `sending` before it awaits anything, so a second one in the same moment is
  // turned away.
  expect([await first, await second]).toEqual(['queued', 'busy'])
  expect(composer()).toMatchObject({ isFollowed: true, sending: false, queuedAt: Date.now() })
  stored.write({ state: 'sending' })
  await pass(1000)
  expect(composer().draft?.state).toBe('sending')
  stored.write({ state: 'sent', sentAt: new Date().toISOString() })
  await pass(1000)
  expect(composer().draft?.state).toBe('sent')
  // Shows the sent draft anew, which must not announce it again.
  await act(composer().load)
  expect(onSent.mock.calls).toEqual([[expect.stringMatching(/^Sent .* to Ana Keller$/)]])
  const reads = stored.bridge.calls('composeDraft').length
  await pass(5000)
  expect(stored.bridge.calls('composeDraft')).toHaveLength(reads)
})

test('a read begun before Undo never brings the queued draft back', async () => {
  const { stored, composer, type } = await open()
  type('Yes')
  await act(composer().send)
  const reads = stored.bridge.hold('composeDraft')
  await pass(1000)
  const queued = stored.draft
  act(() => composer().accept(stored.write({ state: 'editing' })))
  // The answer is older than the draft that Undo gave, so its lower revision makes `catchUp` drop
  // it.
  reads[0].answer(queued)
  await pass()
  expect(composer()).toMatchObject({ draft: { state: 'editing' }, editor: { bodyText: 'Yes' } })
})

test.each<[string, Partial<ComposeDraftView> | null, object]>([
  [
    'failed',
    { state: 'editing', lastError: 'Mailbox full' },
    { draft: { lastError: 'Mailbox full' }, isFollowed: false, error: '' },
  ],
  [
    'in doubt',
    { state: 'send_unknown', lastError: 'Timeout' },
    { draft: { state: 'send_unknown' }, isFollowed: false, error: '' },
  ],
  [
    'rewritten elsewhere',
    { state: 'editing', bodyText: 'Theirs' },
    { isFollowed: false, editor: { bodyText: 'Theirs' } },
  ],
  ['gone', null, { error: 'That draft no longer exists.', isFollowed: false }],
])('a send that ends %s shows so', async (_, end, shown) => {
  const { stored, composer } = await open(new StoredDraft({ state: 'queued', bodyText: 'Yes' }))
  // The first poll fails. That shows no error and must not end the following, or the real outcome
  // would never be read.
  stored.bridge.answers.composeDraft = () => {
    throw new Error('busy')
  }
  await pass(1000)
  const next = end && stored.write(end)
  stored.bridge.answers.composeDraft = () => next
  await pass(1000)
  expect(composer()).toMatchObject(shown)
})

test('an uncertain send is repeated only when the user says so', async () => {
  const { stored, composer } = await open(new StoredDraft({ state: 'send_unknown' }))
  const closeConfirmation = vi.fn()
  expect(await act(() => composer().send(false, closeConfirmation))).toBe('confirm-retry')
  // The callback runs only when the draft is about to be queued, so the question stays open until
  // it is answered.
  expect(closeConfirmation).not.toHaveBeenCalled()
  expect(stored.draft.state).toBe('send_unknown')
  expect(await act(() => composer().send(true, closeConfirmation))).toBe('queued')
  expect(closeConfirmation).toHaveBeenCalledOnce()
})

test('a refused Send says why, and only an older error goes when one is queued', async () => {
  const { stored, composer } = await open()
  const { queueComposeSend } = stored.bridge.answers
  stored.bridge.answers.queueComposeSend = () => {
    throw new Error('Write a message or add an attachment before sending.')
  }
  expect(await act(composer().send)).toBe('failed')
  expect(composer().error).toBe('Write a message or add an attachment before sending.')
  stored.bridge.answers.queueComposeSend = queueComposeSend
  // The callback raises an error after Send has noted its count of errors. The count has grown by
  // the time the draft is queued, so the line is left on screen.
  const sent = composer().send(false, () => composer().setError('Could not open the window.'))
  await pass()
  expect(await sent).toBe('queued')
  expect(composer().error).toBe('Could not open the window.')
})

test('an update restarts the application only when what is typed is stored', async () => {
  const { stored, composer, type } = await open()
  type('Yes')
  setPreparingUpdate(true)
  type('Yes, but')
  // Edits are refused during the preparation, since they could come after the last save and be
  // lost in the restart.
  expect(composer().editor.bodyText).toBe('Yes')
  expect(await composer().send()).toBe('busy')
  // No time has passed since the edit, so it is this call that stores the text, not autosave.
  expect(await act(saveOpenDrafts)).toBe(true)
  expect(stored.draft.bodyText).toBe('Yes')

  setPreparingUpdate(false)
  stored.bridge.answers.saveComposeDraft = () => {
    throw new Error('The disk is full.')
  }
  type('Yes, gladly')
  expect(await act(saveOpenDrafts)).toBe(false)
  expect(composer().error).toBe('Not saved — The disk is full.')
  act(composer().abandonEdits)

  // Keeps a Send that has come this far under way. A restart is refused while `sending` is set,
  // whether or not the text is stored.
  stored.bridge.hold('queueComposeSend')
  composer().send()
  await pass()
  expect(await saveOpenDrafts()).toBe(false)
})
