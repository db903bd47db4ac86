import { expect, test } from 'vitest'
import type { ComposeModeView } from '#shared/views/compose.ts'
import { type EditorState, EMPTY_EDITOR } from '../draft/editor-state.ts'
import { StoredDraft } from '../testing/stored-draft.ts'
import { discardNeedsConfirm, discardsOnMinimize, minimizeStep } from './leaving-rules.ts'
import { addressNote, type CopyRows, invalidFields, showCopyRows } from './recipient-rules.ts'
import { flushOutcome } from './save-rules.ts'
import { type ChordEvent, sendChord, undoClickAllowed } from './send-rules.ts'

test.each([
  [{ saved: true, dirty: false, failed: false }, 'saved'],
  [{ saved: true, dirty: false, failed: true }, 'saved'],
  [{ saved: true, dirty: true, failed: false }, 'retry'],
  [{ saved: true, dirty: true, failed: true }, 'unsaved'],
  [{ saved: false, dirty: false, failed: false }, 'unsaved'],
])('a flush that left %j is "%s"', (flush, outcome) => {
  expect(flushOutcome(flush)).toBe(outcome)
})

test('a save that fails for ever holds nobody for more than one press', () => {
  expect(minimizeStep({ saved: false, refusalShowing: false })).toBe('refuse')
  expect(minimizeStep({ saved: false, refusalShowing: true })).toBe('confirm-close')
  expect(minimizeStep({ saved: true, refusalShowing: true })).toBe('close')
})

const CTRL_ENTER: ChordEvent = {
  key: 'Enter',
  ctrlKey: true,
  metaKey: false,
  altKey: false,
  shiftKey: false,
  repeat: false,
  isComposing: false,
  keyCode: 13,
}

test.each<[Partial<ChordEvent>, string]>([
  [{}, 'send'],
  [{ ctrlKey: false, metaKey: true }, 'send'],
  [{ repeat: true }, 'swallow'],
  [{ isComposing: true }, 'pass'],
  [{ keyCode: 229, repeat: true }, 'pass'],
  [{ ctrlKey: false }, 'pass'],
  [{ shiftKey: true }, 'pass'],
  [{ altKey: true }, 'pass'],
  [{ key: 's' }, 'pass'],
])('Ctrl+Enter with %j: %s', (change, meaning) => {
  expect(sendChord({ ...CTRL_ENTER, ...change })).toBe(meaning)
})

test.each([
  [{ detail: 1, now: 10_499, queuedAt: 10_000 }, false],
  [{ detail: 0, now: 10_100, queuedAt: 10_000 }, false],
  [{ detail: 2, now: 15_000, queuedAt: 10_000 }, false],
  [{ detail: 1, now: 10_500, queuedAt: 10_000 }, true],
  [{ detail: 1, now: 10_000, queuedAt: null }, true],
])('a click %j takes the send back: %s', (click, isAllowed) => {
  expect(undoClickAllowed(click)).toBe(isAllowed)
})

test('a wrong recipient is named once its field is left, or when Send was refused for it', () => {
  expect(invalidFields({ to: 'ana@kestrel', cc: 'Ben <ben@kestrel.example>', bcc: 'cem' })).toEqual(['to', 'bcc'])
  const text = 'Not an address: cem, dee@'
  expect(addressNote('cem, ana@kestrel.example, dee@', true, false)).toEqual({ text, visible: false })
  expect(addressNote('cem, ana@kestrel.example, dee@', true, true)).toEqual({ text, visible: true })
  expect(addressNote('cem, ana@kestrel.example, dee@', false, false)).toEqual({ text, visible: true })
  expect(addressNote('ana@kestrel.example', false, true)).toBeNull()
})

test.each<[Partial<CopyRows>, boolean]>([
  [{}, false],
  [{ activeField: 'to', bcc: ' ' }, false],
  [{ open: true }, true],
  [{ cc: 'ana@kestrel.example' }, true],
  [{ bcc: ' c ' }, true],
  [{ activeField: 'cc' }, true],
  [{ activeField: 'bcc' }, true],
])('the rows for copies with %j show: %s', (change, isShown) => {
  expect(showCopyRows({ open: false, cc: '', bcc: '', activeField: null, ...change })).toBe(isShown)
})

test.each<[ComposeModeView, number, Partial<EditorState>, boolean]>([
  ['reply', 0, { to: 'ana@kestrel.example', cc: 'ben@kestrel.example', subject: 'Re: Racks', bodyText: ' \n' }, false],
  ['reply', 0, { bodyText: ' y ' }, true],
  ['forward', 1, {}, true],
  ['new', 0, { to: ' ' }, false],
  ['new', 0, { bcc: 'ana' }, true],
  ['new', 0, { subject: 'Racks' }, true],
])('throwing away a %s with %i files and %j asks first: %s', (mode, fileCount, typed, asks) => {
  expect(discardNeedsConfirm(mode, fileCount, { ...EMPTY_EDITOR, ...typed })).toBe(asks)
})

test('only a new message without as much as a blank goes by itself', () => {
  const { draft } = new StoredDraft({ mode: 'new', to: [], subject: '' })
  expect(discardsOnMinimize(draft, EMPTY_EDITOR)).toBe(true)
  expect(discardsOnMinimize(draft, { ...EMPTY_EDITOR, cc: ' ' })).toBe(false)
  expect(discardsOnMinimize({ ...draft, revised: true }, EMPTY_EDITOR)).toBe(false)
})
