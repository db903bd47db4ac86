import { expect, test } from 'vitest'
import { type SpineInput, toSpine } from './spine.ts'

const now = new Date(2026, 7, 18, 9)

const row = (name: string, given: Partial<SpineInput> = {}) => ({
  name,
  held: false,
  category: 'needs_reply' as const,
  urgencyScore: 50,
  ...given,
})

test('nodes stand by when they stop mattering, and their rows by what ends first or is most urgent', () => {
  const rows = [
    row('fyi', { category: 'fyi', deadlineAt: '2026-08-01' }),
    row('calm', { urgencyScore: 10 }),
    row('urgent', { urgencyScore: 90 }),
    row('words', { urgencyScore: 90, deadlineAt: 'next week' }),
    row('evening', { deadlineAt: '2026-08-20' }),
    row('noon', { deadlineAt: '2026-08-20 12:00' }),
    row('morning', { deadlineAt: '2026-08-20T09:00:00' }),
    row('untracked', { category: 'untracked', urgencyScore: 60 }),
    row('held', { held: true, category: 'fyi', deadlineAt: '2026-12-25' }),
    row('past', { category: 'waiting', deadlineAt: '2026-08-17T12:00' }),
  ]
  expect(toSpine(rows, now).map(([node, members]) => [node, ...members.map(({ name }) => name)])).toEqual([
    ['held', 'held'],
    ['overdue', 'past'],
    ['this-week', 'morning', 'noon', 'evening'],
    ['no-deadline', 'urgent', 'words', 'calm'],
    ['handled', 'untracked', 'fyi'],
  ])
  expect(toSpine([], now)).toEqual([])
})
