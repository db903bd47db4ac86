import { expect, test } from 'vitest'
import type { DrafterOutcome, ReviewOutcome } from '#shared/views/agent-runs.ts'
import type { TriageTab } from './triage-tabs.ts'
import { draftReport, reviewReport, strandedDrafts, tabNote, triageEmptyState, triageTotal } from './triage-words.ts'

const counts = { all: 320, needs_decision: 20, needs_reply: 30, waiting: 40, fyi: 50, untracked: 80, held: 100 }

test('a tab counts its own, and the line says what only All has', () => {
  expect([triageTotal('all', counts), triageTotal('needs_reply', counts), triageTotal(undefined, counts)]).toEqual([
    320, 30, 0,
  ])
  expect(tabNote(counts)).toBe('100 held for you · 80 untracked')
  expect(tabNote({ ...counts, held: 0, untracked: 0 })).toBeUndefined()
  expect(tabNote(undefined)).toBeUndefined()
})

test.each<[TriageTab, [accounts: number, messages: number, unreviewed: number], string, string, boolean]>([
  ['all', [0, 0, 0], 'No mailbox connected', 'Connect a mailbox in First-run setup', false],
  ['all', [1, 0, 0], 'Waiting for the first mail sync', 'Your mailbox is connected.', false],
  ['all', [1, 12, 3], 'New mail is ready to review', '3 new threads have not been classified yet.', true],
  ['all', [1, 12, 0], 'Triage is clear', 'Every mirrored thread', false],
  ['needs_reply', [1, 12, 1], 'No replies need you', 'reply from you. 1 new thread is still ready to review.', true],
  ['fyi', [1, 12, 0], 'No FYI threads', 'The Reviewer has not filed', false],
])('an empty tab %s with %j says "%s"', (tab, [accountCount, messageCount, unreviewed], title, detail, canReview) => {
  const copy = triageEmptyState(tab, { accountCount, messageCount, unreviewed })
  expect(copy).toMatchObject({ title, canReview, detail: expect.stringContaining(detail) })
})

test('the passes are reported with what they left out and what they took', () => {
  const pass = { failed: 0, costCents: null, durationMs: 3100, limitReached: false }
  const review: ReviewOutcome = { ...pass, reviewed: 1, held: 1 }
  expect(reviewReport(review)).toBe('Reviewed 1 thread, held 1 for you · 3.1s')
  expect(reviewReport({ ...review, reviewed: 25, held: 0, failed: 2, costCents: 1.234 })).toBe(
    'Reviewed 25 threads, 2 failed · 1.23¢ · 3.1s',
  )
  const drafts: DrafterOutcome = { ...pass, drafted: 2, scanned: 5, skipped: 3 }
  expect(draftReport(drafts)).toBe('Drafted 2 replies from 5 threads, wrote none for 3 · 3.1s · nothing sent')
  expect(draftReport({ ...drafts, drafted: 1, scanned: 1, skipped: 0, limitReached: true })).toBe(
    'Drafted 1 reply from 1 thread · 3.1s · nothing sent · stopped early: the subscription has no usage left right now, the rest resumes later',
  )
})

test('drafts on threads that are not here are counted', () => {
  expect(strandedDrafts(1)).toMatch(/^One draft is on a thread that this queue/)
  expect(strandedDrafts(2)).toMatch(/^2 drafts are on threads that this queue/)
})
