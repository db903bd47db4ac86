import type { SentMessage } from '@tolvane/core/repos/mail/mail.ts'
import { expect, test } from 'vitest'
import { renderForChasing } from '../chaser/chaser-prompt.ts'
import { renderSent } from '../learner/learner-prompt.ts'
import { renderThread } from '../thread/render-thread.ts'
import type { PromptMessage } from '../thread/thread-messages.ts'
import { onLocalClock, todayLine } from './today.ts'

test.each([
  ['America/Los_Angeles', '2026-03-05T00:30:00.000Z', '2026-03-04T16:30:00-08:00'],
  ['America/St_Johns', '2026-07-02T02:05:00.000Z', '2026-07-01T23:35:00-02:30'],
  ['Asia/Tokyo', '2026-03-04T22:45:00.000Z', '2026-03-05T07:45:00+09:00'],
])('in %s, mail that has just come and what is due now are of today', (zone, instant, here) => {
  process.env.TZ = zone
  const now = new Date(instant)
  expect(todayLine(now)).toContain(`(${here.slice(0, 10)})`)
  const mail = { received_at: instant, body_text: 'Please send it by tomorrow.' } as PromptMessage
  expect(renderThread([mail]).text).toContain(`Date: ${here}\n`)
  const sent = { receivedAt: instant, bodyText: 'Tomorrow suits me.' } as SentMessage
  expect(renderSent([sent])).toContain(`Date: ${here}\n`)
  const due = (dueAt: string) =>
    renderForChasing({ title: 'List', owner: 'Ana', recipient: {}, dueAt, daysLate: 0 }, now)
  expect(due(instant)).toContain(`Due:    ${here} (today)`)
  expect(due('2026-03-05')).toContain('Due:    2026-03-05 (')
})

test.each([
  ['Europe/Berlin', '2026-03-29T00:59:00Z', '2026-03-29T01:59:00+01:00'], // the clocks change
  ['Europe/Berlin', '2026-03-29T01:00:00Z', '2026-03-29T03:00:00+02:00'],
  ['UTC', '2026-03-05T00:30:00+02:00', '2026-03-04T22:30:00.000Z'],
  ['America/Los_Angeles', '2026-03-05T17:00', '2026-03-05T17:00'], // as a model has written it
  ['America/Los_Angeles', 'by Thursday', 'by Thursday'],
])('in %s, %s is %s', (zone, text, here) => {
  process.env.TZ = zone
  expect(onLocalClock(text)).toBe(here)
})
