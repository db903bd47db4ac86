import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { StrictMode } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ComposeDraftView } from '#shared/views/compose.ts'
import type { DraftView } from '#shared/views/drafts.ts'
import { CONNECTED } from '../testing/quiet-system.ts'
import { setPreparingUpdate } from '../window/updates/update-restart.ts'
import { Composer, type ComposerProps } from './Composer.tsx'
import { StoredDraft } from './testing/stored-draft.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  cleanup()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const pass = (ms = 0) => act(() => vi.advanceTimersByTimeAsync(ms))
const control = (name: string) => screen.getByRole('button', { name })
const offers = (name: string) => screen.queryByRole('button', { name }) !== null
const field = (label: string) => screen.getByLabelText<HTMLTextAreaElement>(label)
const alerts = () => screen.queryAllByRole('alert').map(({ textContent }) => textContent)
const focused = () => document.activeElement?.textContent || document.activeElement?.getAttribute('aria-label')

const type = (label: string, value: string) => {
  act(() => field(label).focus())
  fireEvent.change(field(label), { target: { value } })
}
async function press(name: string): Promise<void> {
  act(() => control(name).focus())
  fireEvent.click(control(name), { detail: 1 })
  await pass()
}
const chord = async (more: Partial<KeyboardEventInit> = {}) => {
  const isLeftAlone = fireEvent.keyDown(field('Message body'), { key: 'Enter', ctrlKey: true, ...more })
  await pass()
  return isLeftAlone
}

const draftOf = (more: Partial<ComposeDraftView> = {}): StoredDraft => {
  const stored = new StoredDraft(more)
  Object.assign(stored.bridge.answers, {
    mailboxCapabilities: () => CONNECTED.capabilities,
    composePreview: () => ({ signature: 'Mo', quoteHeader: 'Ana wrote:', quoteExcerpt: '', providerQuotes: true }),
  })
  return stored
}
const UNTOUCHED = { mode: 'new', subject: '', to: [] } as const

async function open(stored = draftOf(), props: Partial<ComposerProps> = {}) {
  vi.stubGlobal('tolvane', stored.bridge.tolvane)
  const onClose = vi.fn()
  const drawn = (more: Partial<ComposerProps>) => (
    <StrictMode>
      <Composer draftId={stored.draft.id} onClose={onClose} {...props} {...more} />
    </StrictMode>
  )
  const { rerender } = render(drawn({}))
  await pass()
  return { stored, bridge: stored.bridge, onClose, redraw: (more: Partial<ComposerProps>) => rerender(drawn(more)) }
}

test('a draft that doesn’t open can be tried again, or left', async () => {
  const stored = draftOf()
  const { composeDraft } = stored.bridge.answers
  stored.bridge.answers.composeDraft = () => null
  const { onClose } = await open(stored)
  expect(alerts()).toEqual(['That draft no longer exists.'])
  await press('Close')
  expect(onClose).toHaveBeenCalledOnce()
  Object.assign(stored.bridge.answers, { composeDraft })
  await press('Retry opening draft')
  expect(field('Subject').value).toBe('Re: Racks')
})

test('a draft that went while a list still had it doesn’t open, and the list hears of it', async () => {
  const onChanged = vi.fn()
  await open(draftOf({ state: 'discarded' }), { onChanged })
  expect(alerts()).toEqual(['That draft no longer exists.'])
  expect(onChanged).toHaveBeenCalled()
})

test('the caret comes once for each request, also when everything is mounted twice', async () => {
  const { redraw } = await open(draftOf({ bodyText: 'Hi' }), { autoFocus: 'body' })
  expect(document.activeElement).toBe(field('Message body'))
  expect(field('Message body').selectionStart).toBe(2)
  act(() => field('Subject').focus())
  redraw({ autoFocus: 'to' })
  expect(document.activeElement).toBe(field('Subject'))
  redraw({ autoFocus: 'to', focusKey: 7 })
  expect(document.activeElement).toBe(field('To'))
})

test('a draft that opens on its way out never takes the caret', async () => {
  const { stored } = await open(draftOf({ state: 'queued' }), { autoFocus: 'body' })
  expect(document.activeElement).toBe(document.body)
  stored.write({ state: 'editing' })
  await pass(1000)
  expect(field('Message body').disabled).toBe(false)
  expect(document.activeElement).toBe(document.body)
})

test('a wrong recipient is named and reached before anything is sent', async () => {
  const { bridge } = await open()
  fireEvent.click(control('Cc Bcc'))
  expect(document.activeElement).toBe(field('Cc'))
  type('Bcc', 'ana@kestrel.example, mo')
  const note = screen.getByText('Not an address: mo')
  expect(note.dataset.visible).toBe('false')
  expect(field('Bcc').getAttribute('aria-describedby')).toBe(note.id)
  act(() => field('Message body').focus())
  await pass()
  await press('Send')
  expect(document.activeElement).toBe(field('Bcc'))
  expect(note.dataset.visible).toBe('true')
  expect(bridge.calls('queueComposeSend')).toEqual([])
  type('Bcc', 'ana@kestrel.example, mo@')
  expect(screen.getByText('Not an address: mo@').dataset.visible).toBe('false')
})

test('what is typed while the application is about to restart isn’t shown as if it were kept', async () => {
  await open(draftOf({ bodyText: 'Hi' }))
  setPreparingUpdate(true)
  type('Message body', 'Hi Ana')
  setPreparingUpdate(false)
  expect(field('Message body').value).toBe('Hi')
  type('Message body', 'Hi Ana')
  expect(field('Message body').value).toBe('Hi Ana')
})

test('Ctrl+Enter sends once, and belongs to the composer when it can’t', async () => {
  const { bridge } = await open()
  bridge.answers.queueComposeSend = () => {
    throw new Error('Add at least one recipient before sending.')
  }
  expect(await chord({ isComposing: true })).toBe(true)
  expect(await chord({ repeat: true })).toBe(false)
  expect(bridge.calls('queueComposeSend')).toHaveLength(0)
  await chord()
  expect(alerts()).toEqual(['Add at least one recipient before sending.'])
  expect(bridge.calls('queueComposeSend')).toHaveLength(1)
})

test.each([
  [{ send: 'consent-required' }, 'Reconnect this mailbox to grant Send access.'],
  [{ send: 'unsupported' }, 'Sending is not supported by this mailbox.'],
  [
    { writePreparation: { remainingConversations: 1204 } },
    'Preparing provider identities for 1,204 conversations. This draft stays local and editable.',
  ],
] as const)('a mailbox that can’t send says so', async (capability, reason) => {
  const stored = draftOf()
  stored.bridge.answers.mailboxCapabilities = () => ({ ...CONNECTED.capabilities, ...capability })
  await open(stored)
  expect(screen.getByText(reason)).toBeTruthy()
  expect(await chord()).toBe(false)
  await press('Send')
  expect(stored.bridge.calls('queueComposeSend')).toEqual([])
})

test('a mailbox that could not be asked is asked again', async () => {
  const stored = draftOf()
  const { mailboxCapabilities } = stored.bridge.answers
  stored.bridge.answers.mailboxCapabilities = () => {
    throw new Error('The local store is not open.')
  }
  await open(stored)
  expect(alerts()).toEqual(['Could not check mailbox sending. Retry check'])
  Object.assign(stored.bridge.answers, { mailboxCapabilities })
  await press('Retry check')
  await press('Send')
  expect(stored.draft.state).toBe('queued')
})

test('the focus goes from Send to Undo send and back into the text', async () => {
  const { stored } = await open()
  type('Message body', 'Yes')
  await press('Send')
  expect(focused()).toMatch(/^Undo send · /)
  expect(stored.draft).toMatchObject({ state: 'queued', bodyText: 'Yes' })
  fireEvent.click(screen.getByRole('button', { name: /^Undo send/ })) // the second half of a double press
  await pass(500)
  expect(stored.draft.state).toBe('queued')
  fireEvent.click(screen.getByRole('button', { name: /^Undo send/ }))
  await pass()
  expect(stored.draft.state).toBe('editing')
  expect(document.activeElement).toBe(field('Message body'))
})

test('the focus goes from Undo send to Close, unless the user has gone on', async () => {
  const onSent = vi.fn()
  const { stored, onClose } = await open(undefined, { onSent })
  await press('Send')
  stored.write({ state: 'sending' })
  await pass(1000)
  expect(focused()).toBe('Sending…')
  stored.write({ state: 'sent', sentAt: '2026-03-02T08:42:00.000Z' })
  await pass(1000)
  expect(screen.getByRole('status').textContent).toMatch(/^Sent .* to Ana Keller$/)
  expect(onSent).toHaveBeenCalledOnce()
  expect(focused()).toBe('Close')
  await press('Close')
  expect(onClose).toHaveBeenCalledOnce()
})

test('a window closes a moment after its draft was sent', async () => {
  const close = vi.spyOn(window, 'close').mockImplementation(() => {})
  const { stored } = await open(undefined, { popout: true, onClose: undefined })
  expect(offers('Pop out')).toBe(false)
  expect(document.activeElement).toBe(field('Message body'))
  await press('Send')
  stored.write({ state: 'sent' })
  await pass(1000)
  expect(document.activeElement).toBe(screen.getByRole('region', { name: 'Email composer' }))
  await pass(1499)
  expect(close).not.toHaveBeenCalled()
  await pass(1)
  expect(close).toHaveBeenCalledOnce()
})

test('an uncertain draft is checked, and sent again only after a question', async () => {
  const doubtful = { state: 'send_unknown', lastError: 'The connection broke. The last retry did not leave.' } as const
  const { stored, bridge } = await open(draftOf(doubtful), { autoFocus: 'body' })
  expect(focused()).toBe('Recheck Sent')
  expect(screen.getAllByText(/The last retry did not leave\./)).toHaveLength(1)
  bridge.answers.recheckComposeSend = () => stored.draft
  await press('Recheck Sent')
  expect(alerts()).toEqual(['No matching copy is visible in Sent yet. Nothing was retried.'])
  await press('Retry send…')
  expect(focused()).toBe('Cancel')
  fireEvent.keyDown(control('Cancel'), { key: 'Escape' })
  expect(focused()).toBe('Retry send…')
  expect(stored.draft.state).toBe('send_unknown')
  await press('Retry send…')
  await press('Retry anyway')
  expect(stored.draft.state).toBe('queued')
  expect(focused()).toMatch(/^Undo send/)
})

test('a draft with words is discarded after a question, one without at once', async () => {
  const { stored, onClose } = await open(draftOf({ bodyText: 'Hi' }))
  await press('Discard')
  expect(screen.getByRole('group', { name: 'Confirm discard' }).dataset.handlesEscape).toBe('true')
  await press('Keep')
  expect(focused()).toBe('Discard')
  await press('Discard')
  stored.write({ state: 'queued' }) // by another window
  type('Message body', 'Hi Ana')
  await pass(500)
  expect(offers('Keep')).toBe(false)
  stored.write({ state: 'editing' })
  await pass(1000)
  expect(offers('Keep')).toBe(false)
  type('Message body', '')
  await press('Discard')
  expect(onClose).toHaveBeenCalledOnce()
})

test('Minimize throws an untouched message away, and keeps one with a blank in it', async () => {
  const first = await open(draftOf(UNTOUCHED))
  await press('Minimize')
  expect(first.stored.draft.state).toBe('discarded')
  expect(first.onClose).toHaveBeenCalledOnce()
  cleanup()
  const second = await open(draftOf(UNTOUCHED))
  type('Message body', ' ')
  await press('Minimize')
  expect(second.stored.draft).toMatchObject({ state: 'editing', bodyText: ' ' })
  expect(second.onClose).toHaveBeenCalledOnce()
})

test('what can’t be saved is left only after a question, and is then not written', async () => {
  const { stored, bridge, onClose } = await open()
  const { saveComposeDraft } = bridge.answers
  bridge.answers.saveComposeDraft = () => {
    throw new Error('The disk is full.')
  }
  type('Message body', 'Yes')
  await press('Minimize')
  expect(alerts()).toEqual(['Not saved — The disk is full.'])
  await press('Pop out')
  expect(onClose).not.toHaveBeenCalled()
  await press('Minimize')
  Object.assign(bridge.answers, { saveComposeDraft })
  await press('Close without saving')
  expect(onClose).toHaveBeenCalledOnce()
  cleanup()
  await pass(5000)
  expect(stored.draft.bodyText).toBe('')
})

test('while a draft moves into its own window, nothing can be typed', async () => {
  const { bridge, onClose } = await open()
  const moves = bridge.hold('popOutCompose')
  const heard = vi.fn()
  window.addEventListener('keydown', heard)
  await press('Pop out')
  expect(field('Message body').readOnly).toBe(true)
  expect(fireEvent.keyDown(document.body, { key: 'j' })).toBe(false)
  expect(heard).not.toHaveBeenCalled()
  moves[0]?.fail('The window did not open. Try again.')
  await pass()
  expect(alerts()).toEqual(['The window did not open. Try again.'])
  expect(field('Message body').readOnly).toBe(false)
  fireEvent.keyDown(document.body, { key: 'j' })
  expect(heard).toHaveBeenCalledOnce()
  await press('Pop out')
  moves[1]?.answer()
  await pass()
  expect(onClose).toHaveBeenCalledOnce()
})

test('files come and go behind what was typed before them', async () => {
  const { stored, bridge } = await open(draftOf({ mode: 'forward' }))
  const file = {
    id: 'f1',
    source: 'local',
    filename: 'plan.pdf',
    mimeType: null,
    sizeBytes: 1500,
    ready: true,
  } as const
  bridge.answers.addDroppedComposeAttachments = () => stored.write({ attachments: [file] })
  bridge.answers.removeComposeAttachment = () => stored.write({ attachments: [] })
  type('Message body', 'See the plan.')
  const dropped = new File(['plan'], 'plan.pdf')
  const transfer = { types: ['Files'], files: [dropped] }
  fireEvent.dragOver(field('Message body'), { dataTransfer: transfer })
  expect(screen.getByText('Drop files to copy encrypted snapshots into this draft')).toBeTruthy()
  fireEvent.drop(field('Message body'), { dataTransfer: transfer })
  await pass()
  expect(bridge.calls('addDroppedComposeAttachments')).toEqual([[stored.draft.id, 2, [dropped]]])
  expect(screen.getByRole('list', { name: 'Attachments' }).textContent).toBe('plan.pdf · 1.5 KBRemove')
  expect(screen.queryByText(/^Drop files/)).toBeNull()
  const empty = { types: ['Files'], files: [] } // of a program that has none on the disk
  fireEvent.dragOver(field('Message body'), { dataTransfer: empty })
  fireEvent.drop(field('Message body'), { dataTransfer: empty })
  expect(screen.queryByText(/^Drop files/)).toBeNull()
  await press('Remove plan.pdf')
  expect(stored.draft).toMatchObject({ bodyText: 'See the plan.', attachments: [] })

  const box = screen.getByRole<HTMLInputElement>('checkbox')
  const saves = bridge.hold('saveComposeDraft')
  fireEvent.click(box)
  expect(box.checked).toBe(true) // though it takes a while
  await pass()
  saves[0]?.fail('The message this forwards is no longer in the mailbox.')
  await pass()
  expect(box.checked).toBe(false)
  expect(alerts()).toEqual(['The message this forwards is no longer in the mailbox.'])
  fireEvent.click(box) // a new try takes the old error away
  expect(alerts()).toEqual([])
  await pass()
  fireEvent.click(box) // the user thinks better of it before the files have come
  saves[1]?.answer(stored.write({ includeOriginalAttachments: true }))
  await pass()
  expect([saves.length, box.checked]).toEqual([3, false])
})

test('a double click picks files once, and removes one', async () => {
  const file = (id: string) =>
    ({ id, source: 'local', filename: `${id}.pdf`, mimeType: null, sizeBytes: 1500, ready: true }) as const
  const { stored, bridge } = await open(draftOf({ attachments: [file('plan'), file('offer')] }), { popout: true })
  bridge.answers.removeComposeAttachment = (_, id) =>
    stored.write({ attachments: stored.draft.attachments.filter((each) => each.id !== id) })
  bridge.answers.pickComposeAttachments = () => stored.draft
  const click = async (button: HTMLElement, detail: number) => {
    fireEvent.mouseDown(button, { detail })
    fireEvent.click(button, { detail })
    await pass()
  }
  await click(control('Attach'), 1)
  await click(control('Attach'), 2)
  expect(bridge.calls('pickComposeAttachments')).toHaveLength(1)
  await click(control('Remove plan.pdf'), 1)
  await click(control('Remove offer.pdf'), 2)
  expect(stored.draft.attachments.map(({ id }) => id)).toEqual(['offer'])
})

test('what Send adds is read when it is opened or may have changed, and missed by nobody when it can’t be', async () => {
  const { bridge } = await open()
  const reads = () => bridge.calls('composePreview').length
  const before = reads()
  await press('Signature and original message are added below')
  expect(screen.getByText('Outlook adds the original message; preview is approximate')).toBeTruthy()
  await press('Signature and original message are added below')
  expect(reads()).toBe(before + 1)
  fireEvent.focus(window) // the user comes back from another window
  await pass()
  expect(reads()).toBe(before + 2)
  bridge.answers.composePreview = () => {
    throw new Error('That draft no longer exists.')
  }
  await press('Signature and original message are added below')
  expect(offers('Signature and original message are added below')).toBe(false)
  expect(alerts()).toEqual([])
})

test.each<[ComposeDraftView['origin'], string, string, Partial<DraftView>[]]>([
  ['drafter', 'goes on waiting', 'message', [{ id: 'd1', stale: true }]],
  ['drafter', 'was withdrawn', 'message', [{ id: 'd2', kind: 'nudge' }]],
  ['drafter', 'was replaced', 'draft', [{ id: 'd2', kind: 'reply' }]],
  ['chaser', 'was withdrawn', 'message', []],
])('of the %s, a draft that %s tells of a newer %s, until the user changes it', async (origin, _, newer, later) => {
  const stored = draftOf({ id: 'd1', origin })
  const drafts = (waiting: Partial<DraftView>[]) => () => waiting as DraftView[]
  stored.bridge.answers.threadDrafts = drafts([{ id: 'd1', stale: false }])
  await open(stored)
  const isTold = () => screen.queryByText(new RegExp(`^There is a newer ${newer} than`)) !== null
  expect(isTold()).toBe(false)
  stored.bridge.answers.threadDrafts = drafts(later)
  await pass(15_000)
  expect(isTold()).toBe(true)
  type('Message body', 'My own words')
  await pass(2000)
  expect(isTold()).toBe(false)
})
