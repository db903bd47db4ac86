import { expect, test } from 'vitest'
import type { ComposeDraftView } from '#shared/views/compose.ts'
import { dockSummary, draftHeaderLabel } from './dock-words.ts'

type Draft = Pick<ComposeDraftView, 'mode' | 'origin' | 'to' | 'state' | 'lastError'>

const draft = (more: Partial<Draft> = {}): Draft => ({
  mode: 'reply',
  origin: 'human',
  to: [],
  state: 'editing',
  lastError: null,
  ...more,
})
const forward = draft({ mode: 'forward', to: [{ address: 'ana@example.org' }] })
const byDrafter = draft({ origin: 'drafter', to: [{ name: 'Ana Keller', address: 'ana@example.org' }] })

test.each<[readonly Draft[] | null, boolean, string, string, boolean]>([
  [null, false, 'Checking for drafts…', '', false],
  [[], true, 'The Drafter is writing…', '', false],
  [[], false, 'No drafts on this thread', '', true],
  [[byDrafter], false, '1 draft waiting', 'Reply to Ana Keller, written by the Drafter', false],
  [[forward], false, '1 draft waiting', 'Forward to ana@example.org, written by you', true],
  [[draft({ origin: 'chaser' })], false, '1 draft waiting', 'Reply, written by the Chaser', false],
  [[forward, draft({ mode: 'reply_all' })], false, '2 drafts waiting', 'Newest first', true],
])('the dock’s line, %#', (drafts, drafting, headline, detail, canDraft) => {
  expect(dockSummary(drafts, drafting)).toEqual({ headline, detail, canDraft })
})

test.each<[Partial<Draft>, string]>([
  [{}, 'Your reply · Open'],
  [{ origin: 'chaser', mode: 'nudge' }, 'AI nudge · Chaser · Review'],
  [{ origin: 'vesk', mode: 'reply_all' }, 'AI reply all · Vesk · Review'],
  [{ origin: 'drafter', state: 'sending' }, 'AI reply · Drafter · Sending'],
  [{ state: 'queued', lastError: 'The mailbox is offline.' }, 'Your reply · Sending'],
  [{ state: 'send_unknown', lastError: 'The line broke.' }, 'Your reply · Check Sent'],
  [{ lastError: 'The mailbox is offline.' }, 'Your reply · Not sent'],
])('the row of a folded draft, %#', (more, label) => {
  expect(draftHeaderLabel(draft(more))).toBe(label)
})
