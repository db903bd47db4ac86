/*
 * Checks the text that backfillDetail gives for each phase of the backfill, with and without the
 * optional counts. Each row pairs a state with a piece of the sentence it should lead to.
 */
import { expect, test } from 'vitest'
import type { BackfillState } from '#shared/views/memory.ts'
import { backfillDetail } from './history-detail.ts'

/**
 * 1204 is large enough to be grouped, which the idle rows expect as 1,204. Rows that need the
 * batch texts override canBatch.
 */
const SENT = { availableMessages: 1204, canBatch: false }

// Some pieces are cut so that they also prove an absence: the full stop right after "Memory" shows
// that a null cost adds nothing, and the one after "sent messages" that 0 entries go unmentioned.
test.each<[BackfillState | undefined, string]>([
  [undefined, 'Checking what sent mail is available…'],
  [{ ...SENT, phase: 'failed', error: 'The batch has expired.' }, 'The batch has expired.'],
  [{ ...SENT, phase: 'failed' }, 'The backfill failed.'],
  [
    { ...SENT, phase: 'done', messagesRead: 900, entriesFound: 1, costCents: 12.34 },
    'Read 900 sent messages and proposed 1 memory entry. Nothing is used until you confirm it in Memory · 12.3¢.',
  ],
  [
    { ...SENT, phase: 'done', costCents: null },
    'Read 0 sent messages and proposed 0 memory entries. Nothing is used until you confirm it in Memory.',
  ],
  [
    {
      ...SENT,
      phase: 'paused',
      cursor: 24,
      total: 96,
      error: 'The codex-cli subscription has no usage left right now.',
    },
    'Paused at 24 of 96 messages: the subscription has no usage left right now. The 0 entries found',
  ],
  [
    { ...SENT, phase: 'paused', cursor: 24, total: 96, error: 'The Codex sign-in has expired.' },
    'Paused at 24 of 96 messages: the last call to the AI provider failed. The 0 entries found',
  ],
  [{ ...SENT, phase: 'ingesting', canBatch: true, succeeded: 3, errored: 1, requests: 9 }, 'Running: 4 of 9 batches'],
  [{ ...SENT, phase: 'processing', cursor: 12, total: 96, entriesFound: 1 }, 'messages, 1 entry so far. On a'],
  [{ ...SENT, phase: 'processing', cursor: 12, total: 96, entriesFound: 0 }, 'Reading 12 of 96 sent messages. On a'],
  [{ ...SENT, phase: 'idle', availableMessages: 0 }, 'No sent mail has synced yet. Make sure your Sent folder is'],
  [{ ...SENT, phase: 'idle', oldestSentAt: '2024-02-11T08:00:00Z' }, 'Reads 1,204 sent messages back to 2024-02-11 to'],
  [{ ...SENT, phase: 'idle', canBatch: true }, 'Reads 1,204 sent messages to learn how'],
])('%o', (history, expected) => {
  // A part is enough, so the rest of a long sentence can be reworded without touching the table.
  expect(backfillDetail(history)).toContain(expected)
})
