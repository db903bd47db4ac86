/*
 * Checks that snoozes go by the local calendar day, by moving a fake clock over midnight in front
 * of the queue and by working out end days in two time zones.
 */
import { emptyMailbox, receive } from '@tolvane/testkit/mail/received-mail.ts'
import { afterEach, expect, test, vi } from 'vitest'
import { snoozeDay, TriageRepo } from './triage.ts'

afterEach(() => {
  vi.useRealTimers()
})

test('a snoozed thread comes back with the local day, not with the one in Greenwich', () => {
  process.env.TZ = 'America/Los_Angeles'
  const db = emptyMailbox()
  const triage = new TriageRepo(db)
  receive(db, { threadId: 't' })
  triage.classify({ threadId: 't', urgencyScore: 50, category: 'needs_reply', confidence: 1 })
  triage.snooze('t', '2026-07-02')

  // In UTC this is already 06:59 on 2 July, so a queue that went by the UTC date would show the
  // thread too early.
  vi.useFakeTimers({ now: new Date('2026-07-01T23:59:00-07:00') })
  expect([triage.queue().length, triage.counts().all]).toEqual([0, 0])
  vi.setSystemTime('2026-07-02T00:00:00-07:00')
  expect([triage.queue().length, triage.counts().all]).toEqual([1, 1])
})

test.each(['America/Los_Angeles', 'Pacific/Auckland'])('a snooze ends tomorrow or next Monday, in %s', (timeZone) => {
  process.env.TZ = timeZone
  expect(snoozeDay('tomorrow', '2026-12-31')).toBe('2027-01-01')
  expect(snoozeDay('tomorrow', '2026-03-08')).toBe('2026-03-09') // a day of 23 hours in Los Angeles
  // 5 July 2026 is a Sunday, so its next Monday is the day after. Asked on Monday the 6th, the
  // answer is the 13th and not the same day.
  const mondays = ['2026-07-05', '2026-07-06', '2026-07-07', '2026-07-11'].map((day) => snoozeDay('next-week', day))
  expect(mondays).toEqual(['2026-07-06', '2026-07-13', '2026-07-13', '2026-07-13'])
})
