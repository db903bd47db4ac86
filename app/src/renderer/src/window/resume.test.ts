/*
 * Walks one draft through each way of coming back: first in the composer under the list, then in a
 * thread.
 */
import { expect, test } from 'vitest'
import {
  consumeUpdateInbox,
  leaveDraft,
  readUpdateInbox,
  rememberUpdateInbox,
  rememberUpdateThread,
  rememberUpdateView,
  takeLeftDraft,
  takeUpdateThread,
} from './resume.ts'

test('a draft that was left for a moment opens again where it was, in one composer', () => {
  const composer = { draftId: 'd1', autoFocus: 'body', key: 1 } as const
  rememberUpdateView('drafts', undefined)
  rememberUpdateInbox({ query: { locationId: '@all' }, composer })
  leaveDraft('d1')
  expect(readUpdateInbox()).toEqual({ query: {}, composer })
  expect(takeLeftDraft([{ id: 'd1' }])).toBeUndefined()
  consumeUpdateInbox()

  rememberUpdateView('triage', 'all')
  rememberUpdateThread('t1')
  leaveDraft('d2')
  expect([readUpdateInbox(), takeUpdateThread('triage')]).toEqual([undefined, 't1'])
  // A list without d2 must not use up the left draft.
  expect(takeLeftDraft([{ id: 'd1' }])).toBeUndefined()
  expect(takeLeftDraft([{ id: 'd1' }, { id: 'd2' }])).toEqual({ id: 'd2' })
  expect(takeLeftDraft([{ id: 'd2' }])).toBeUndefined()
})
