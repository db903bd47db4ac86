import { openStore } from '@tolvane/core/db/store.ts'
import type { NotificationSettings } from '@tolvane/core/repos/settings/notification-settings.ts'
import { SettingsRepo } from '@tolvane/core/repos/settings/settings.ts'
import { FakeClock } from '@tolvane/testkit/fake-clock.ts'
import { FakeDesktop } from '@tolvane/testkit/fake-desktop.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { Notifier, type Toastable } from './notifier.ts'

function notifierAt(time: string, change: Partial<NotificationSettings> = {}) {
  const db = openStore({ file: ':memory:' })
  onTestFinished(() => void db.close())
  const settings = new SettingsRepo(db)
  settings.setNotifications(change)
  const { notifications } = new FakeDesktop('')
  const clock = new FakeClock(`2026-03-02T${time}`)
  const notifier = new Notifier({ settings, notifications, clock, onActivate() {} })
  const shown = () => notifications.shown.splice(0).map(({ title, body }) => `${title} | ${body}`)
  return { notifier, notifications, settings, shown }
}

/** "95", "safety 55" or "held 25". */
function threads(...scores: string[]): Toastable[] {
  return scores.map((text, index) => ({
    threadId: `t${index}`,
    subject: `Mail ${index + 1}`,
    safety: text.startsWith('safety'),
    held: text.startsWith('held'),
    urgencyScore: Number(text.split(' ').at(-1)),
  }))
}

const NEEDS_YOU = 'Scored 95. Needs you.'
const HELD = 'The Reviewer could not classify this confidently — held for you.'

test.each([
  [['95'], [`Mail 1 | ${NEEDS_YOU}`]],
  [['40', '72', '89'], []],
  [
    ['20', '95', 'held 25', 'safety 95'],
    [`Mail 2 | ${NEEDS_YOU}`, `Mail 3 | ${HELD}`, `Safety: Mail 4 | ${NEEDS_YOU}`],
  ],
  [['95', '95', '95', '95'], ['4 threads need you | Open Triage.']],
  [Array(5).fill('held 20'), ['5 threads need you | 5 the Reviewer could not classify.']],
  [['95', '95', 'safety 20', '95'], ['Safety: Mail 3 | Plus 3 other threads needing you.']],
  [['held 9', ...Array(3).fill('safety 9')], ['3 safety items need you | Plus 1 other thread needing you.']],
  [Array(4).fill('safety 9'), ['4 safety items need you | Open Triage to work through them.']],
])('after %j the desktop shows %j', (scores, expected) => {
  const { notifier, shown } = notifierAt('10:00')
  notifier.afterReview([{ ...threads('10')[0], threadId: 'first' } as Toastable])
  notifier.afterReview(threads(...scores))
  expect(shown()).toEqual(expected)
})

test('what the first review finds is one notification, and each thread is told of once', () => {
  const { notifier, shown } = notifierAt('10:00')
  expect(notifier.afterReview(threads('95', '97', '3'))).toEqual({ toasted: 1, suppressed: 1, summary: true })
  expect(shown()).toEqual(['2 threads need you | Open Triage.'])
  expect(notifier.afterReview(threads('99', '99', '99'))).toEqual({ toasted: 1, suppressed: 2, summary: false })
  expect(shown()).toEqual(['Mail 3 | Scored 99. Needs you.'])

  // So many come in between that the oldest are forgotten.
  const many = Array.from({ length: 5000 }, (_, index) => ({ ...threads('95')[0], threadId: `m${index}` }) as Toastable)
  notifier.afterReview(many)
  expect(notifier.afterReview(threads('95', '95')).toasted).toBe(2)
})

test.each<[string, string, Partial<NotificationSettings>, string[]]>([
  ['at night', '02:30', {}, ['Safety: Mail 2 | Open Triage to work through them.']],
  ['at night without exceptions', '02:30', { safetyOverridesQuiet: false }, []],
  ['in the morning', '06:00', {}, ['Safety: Mail 2 | Plus 1 other thread needing you.']],
  ['all day', '12:00', { quietTo: 20 }, ['Safety: Mail 2 | Open Triage to work through them.']],
  ['when turned off', '12:00', { toastUrgent: false }, []],
])('quiet hours let safety mail through: %s', (_, time, change, expected) => {
  const { notifier, settings, shown } = notifierAt(time, { quietHours: true, ...change })
  notifier.afterReview(threads('99', 'safety 55'))
  expect(shown()).toEqual(expected)

  // What they held back can still be told by a later review.
  settings.setNotifications({ quietHours: false, toastUrgent: true })
  notifier.afterReview(threads('99'))
  expect(shown()).toHaveLength(time === '06:00' ? 0 : 1)
})

test.each([
  ['x'.repeat(64), 'x'.repeat(64)],
  ['x'.repeat(70), `${'x'.repeat(63)}…`],
  ['💌'.repeat(40), `${'💌'.repeat(31)}…`],
  [null, '(no subject)'],
])('the subject %j is titled %j', (subject, title) => {
  const { notifier, notifications } = notifierAt('10:00')
  notifier.afterReview([{ ...threads('safety 95')[0], subject } as Toastable])
  expect(notifications.shown[0]?.title).toBe(`Safety: ${title}`)
})

test('a desktop that shows none is said once, and tells nothing twice', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { notifier, notifications, shown } = notifierAt('10:00')
  notifications.supported = false
  expect(notifier.afterReview(threads('95', '95'))).toEqual({ toasted: 0, suppressed: 0, summary: true })
  notifier.afterReview(threads('95', '95', '95'))
  expect(warn).toHaveBeenCalledOnce()
  notifications.supported = true
  notifier.afterReview(threads('95', '95', '95'))
  expect(shown()).toEqual([])
})

test.each<[string, [number, number, number, number], string[]]>([
  [
    '17:00',
    [3, 2, 1, 41],
    ['6 waiting on you | 3 needing a decision, 2 needing a reply and 1 held. 41 threads reviewed today.'],
  ],
  ['17:00', [0, 1, 1, 1], ['2 waiting on you | 1 needing a reply and 1 held. 1 thread reviewed today.']],
  ['17:00', [0, 0, 0, 30], ['Nothing waiting on you | 30 threads reviewed today.']],
  ['17:00', [0, 0, 0, 0], []],
  ['22:30', [3, 2, 1, 41], []],
])('at %s the digest of %j is %j', (time, [needsDecision, needsReply, held, reviewedToday], expected) => {
  const { notifier, settings, shown } = notifierAt(time, { quietHours: true })
  const counts = { needsDecision, needsReply, held, reviewedToday }
  expect(notifier.eveningDigest(counts)).toBe(expected.length > 0)
  expect(shown()).toEqual(expected)
  settings.setNotifications({ eveningDigest: false })
  expect(notifier.eveningDigest(counts)).toBe(false)
})
