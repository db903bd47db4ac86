import { afterAll, expect, test, vi } from 'vitest'

const zone = process.env.TZ
afterAll(() => {
  process.env.TZ = zone
})

/** As models write them. On the morning of Tuesday, 18 August 2026: the node, the colour, and the words. */
const ANYWHERE: readonly (readonly [deadline: string, node: string, tone: string, words: string])[] = [
  ['2026-08-10', 'overdue', 'decision', 'Aug 10'],
  ['2026-08-17', 'overdue', 'decision', 'Aug 17'],
  ['2026-08-17T18:00', 'overdue', 'decision', 'Aug 17'],
  ['2026-08-18T08:00', 'overdue', 'decision', '08:00'],
  ['2026-08-18T08:59:59', 'overdue', 'decision', '08:59'],
  ['2026-08-18', 'today', 'waiting', 'today'],
  ['2026-08-18T17:00', 'today', 'waiting', '17:00'],
  ['2026-08-18 17:00', 'today', 'waiting', '17:00'],
  ['2026-08-18T23:59:59.999', 'today', 'waiting', '23:59'],
  ['2026-08-19', 'this-week', 'default', 'Wed'],
  ['2026-08-19T00:00', 'this-week', 'default', 'Wed 00:00'],
  ['2026-08-24', 'this-week', 'default', 'Mon'],
  ['2026-08-25T08:00:00', 'this-week', 'default', 'Aug 25'], // "Tue" would be taken for today
  ['2026-08-25T09:00', 'this-week', 'default', 'Aug 25'],
  ['2026-08-25', 'later', 'default', 'Aug 25'],
  ['2026-08-25T09:01', 'later', 'default', 'Aug 25'],
  ['2026-09-09', 'later', 'default', 'Sep 9'],
  ['2026-12-25T12:00', 'later', 'default', 'Dec 25'],
]

const NONE = [
  ...['before 1 September', 'EOD 3', 'next Friday', 'ASAP', 'today', 'now', 'end of August', 'tomorrow at 5', ''],
  ...['2026', '2026-08', '2026-W34', '2026-8-18', '2026-02-30', '2026-08-32', '2026-08-18T25:00'],
  ...['2026-08-18 or so', '2026-08-18 EOD', '18 August 2026', '18.08.2026', '08/18/2026', '1786968000'],
]

/** With an offset it is an instant, and another time of day in each zone. */
const INSTANTS = ['2026-08-18T12:00:00Z', '2026-08-18T23:30:00+02:00', '2026-08-18T15:00:00.000Z']

test.each([
  ['America/New_York', ['overdue 08:00', 'today 17:30', 'today 11:00']],
  ['Europe/Berlin', ['today 14:00', 'today 23:30', 'today 17:00']],
  ['Australia/Brisbane', ['today 22:00', 'this-week Wed 07:30', 'this-week Wed 01:00']],
])('in %s a deadline has the same node, colour and words', async (timeZone, instants) => {
  process.env.TZ = timeZone
  vi.resetModules() // they ask for the zone once
  const { whenItStopsMattering } = await import('./spine.ts')
  const { deadlineTone } = await import('../../rows/cells/deadline-tone.ts')
  const { formatDeadline } = await import('../../components/deadline.ts')
  const now = new Date(2026, 7, 18, 9)
  const nodeOf = (deadlineAt: string) =>
    whenItStopsMattering({ deadlineAt, held: false, category: 'needs_reply', urgencyScore: 50 }, now)

  const told = ANYWHERE.map(([at]) => [at, nodeOf(at), deadlineTone(at, now), formatDeadline(at, now)])
  expect(told).toEqual(ANYWHERE)
  expect(NONE.filter((at) => nodeOf(at) !== 'no-deadline' || deadlineTone(at, now) !== 'default')).toEqual([])
  expect(INSTANTS.map((at) => `${nodeOf(at)} ${formatDeadline(at, now)}`)).toEqual(instants)
})
