/*
 * Saves and restores the resume record under a fixed clock, and writes broken or foreign records
 * straight into storage to see what is left of them. A restore has two results, the place it
 * returns and the inbox or conversation it hands to the resume module, so the tests read both.
 * Expected objects leave out rejected fields, since `toEqual` takes an undefined property as
 * absent.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import {
  consumeUpdateInbox,
  readUpdateInbox,
  rememberUpdateInbox,
  rememberUpdateThread,
  rememberUpdateView,
  takeUpdateThread,
} from '../../window/resume.ts'
import { restoreUpdateResume, saveUpdateResume } from './resume-record.ts'

const KEY = 'tolvane:update-resume'
const ANA = 'ana@example.com'
const HOUR_MS = 3_600_000
const NOW = Date.parse('2026-03-29T10:00:00Z')

beforeEach(() => {
  vi.useFakeTimers({ now: NOW })
  localStorage.clear()
  consumeUpdateInbox()
  // Vitest runs a function returned from `beforeEach` after the test.
  return () => vi.useRealTimers()
})

test('the updated version brings the user back to their mail, once, past the settings where they updated', () => {
  const query = { locationId: 'archive', sort: 'sender_desc', offset: 200, route: 'branch:Lyon' } as const
  rememberUpdateView('mail', 'branch:Lyon')
  // The limit goes in but is not expected back, because reading a record does not take it over.
  rememberUpdateInbox({ query: { ...query, limit: 200 }, threadId: 't42' })
  rememberUpdateView('settings', undefined)
  saveUpdateResume('0.2.7', ANA)
  // Empties the remembered inbox, so that what is read at the end can only have come from the
  // record.
  consumeUpdateInbox()

  // The wrong version gets nothing, yet the record stays for the right one.
  expect(restoreUpdateResume('0.2.6', ANA)).toBeUndefined()
  // Exactly 48 hours is still young enough. The table below has the case one millisecond older.
  vi.advanceTimersByTime(48 * HOUR_MS)
  expect(restoreUpdateResume('0.2.7', ANA)).toEqual({ view: 'mail', focus: 'branch:Lyon' })
  expect(readUpdateInbox()).toEqual({ query, threadId: 't42' })
  expect(restoreUpdateResume('0.2.7', ANA)).toBeUndefined()
})

test('a conversation that was open over a view comes back over that view alone', () => {
  rememberUpdateView('brief', undefined)
  rememberUpdateThread('t42')
  saveUpdateResume('0.2.7', ANA)
  expect(restoreUpdateResume('0.2.7', ANA)).toEqual({ view: 'brief', threadId: 't42' })
  // The wrong view gets nothing and leaves the conversation for `brief`, which gets it once.
  expect(['mail', 'brief', 'brief'].map(takeUpdateThread)).toEqual([undefined, 't42', undefined])
})

test.each([
  ['of another mailbox', { accountId: 'ben@example.com' }],
  ['of two days ago', { savedAt: NOW - 48 * HOUR_MS - 1 }],
  ['of tomorrow', { savedAt: NOW + HOUR_MS }],
  ['without a time', { savedAt: undefined }],
  ['of a view that is gone', { view: 'news' }],
])('a record %s is dropped', (_which, change) => {
  // Would be accepted as it is, so each case fails by its one change alone.
  const record = { view: 'brief', version: '1', accountId: ANA, savedAt: NOW, ...change }
  localStorage.setItem(KEY, JSON.stringify(record))
  expect(restoreUpdateResume('1', ANA)).toBeUndefined()
  // Unlike a record for another version, these are also erased.
  expect(localStorage.getItem(KEY)).toBeNull()
})

test('what can’t be used of a record is left out, and the rest still counts', () => {
  // The search is exactly as long as the limit, which is already too long. The offset is not
  // rejected but lowered to 100,000.
  const query = { search: 's'.repeat(2000), read: 'unread', sort: 'newest', offset: 250_000, limit: 7, others: [1] }
  const record = { view: 'mail', focus: 7, threadId: 't'.repeat(500), inbox: { query, threadId: null } }
  localStorage.setItem(KEY, JSON.stringify({ ...record, version: '1', accountId: ANA, savedAt: NOW }))
  expect(restoreUpdateResume('1', ANA)).toEqual({ view: 'mail' })
  expect(readUpdateInbox()).toEqual({ query: { read: 'unread', offset: 100_000 } })
})

test('without storage, or without a mailbox, nothing is kept and nothing fails', () => {
  saveUpdateResume('1', undefined)
  expect(localStorage).toHaveLength(0)
  // Text that is not JSON counts as a record without fields.
  localStorage.setItem(KEY, '{')
  expect(restoreUpdateResume('1', ANA)).toBeUndefined()
  const refuse = () => {
    throw new Error('Full.')
  }
  vi.stubGlobal('localStorage', { getItem: refuse, setItem: refuse, removeItem: refuse })
  saveUpdateResume('1', ANA)
  expect(restoreUpdateResume('1', ANA)).toBeUndefined()
  vi.unstubAllGlobals()
})
