import { emptyMailbox, receive } from '@tolvane/testkit/mail/received-mail.ts'
import { expect, test } from 'vitest'
import { TaskRepo } from './tasks.ts'

/** Each due value with its day on the calendar there. */
test.each([
  {
    timeZone: 'America/Los_Angeles',
    today: new Date('2026-03-09T00:30:00-07:00'), // the clocks went forward the night before
    due: {
      '2026-03-07': '2026-03-07',
      '2026-03-08T07:59:59.000Z': '2026-03-07',
      '2026-03-08T08:00:00.000Z': '2026-03-08',
      '2026-03-09T06:59:00.000Z': '2026-03-08',
      '2026-03-08T23:30': '2026-03-08',
      '2026-03-09T07:00:00.000Z': '2026-03-09',
      '2026-03-09': '2026-03-09',
      '2026-03-10T09:00:00+13:00': '2026-03-09',
      '2026-03-10': '2026-03-10',
    },
  },
  {
    timeZone: 'Pacific/Auckland',
    today: new Date('2026-04-06T00:30:00+12:00'), // the clocks went back the night before
    due: {
      '2026-04-04T11:30:00.000Z': '2026-04-05',
      '2026-04-05': '2026-04-05',
      '2026-04-05T11:59:00.000Z': '2026-04-05',
      '2026-04-05T12:00:00.000Z': '2026-04-06',
      '2026-04-06': '2026-04-06',
      '2026-04-05T22:00:00-07:00': '2026-04-06',
      '2026-04-07': '2026-04-07',
    },
  },
])('lists, counts, the week and the Chaser agree about every due date in $timeZone', ({ timeZone, today, due }) => {
  process.env.TZ = timeZone
  const db = emptyMailbox()
  const tasks = new TaskRepo(db)
  receive(db, { threadId: 't' })
  for (const dueAt of [...Object.keys(due), 'soon', '2026']) {
    tasks.create({ title: dueAt, threadId: 't', owner: 'Ana', dueAt })
  }
  const titles = (list: readonly { title: string }[]) => list.map(({ title }) => title).toSorted()
  const dueBy = (isDue: (day: string) => boolean) =>
    Object.entries(due)
      .flatMap(([dueAt, day]) => (isDue(day) ? [dueAt] : []))
      .toSorted()
  const day = today.toLocaleDateString('sv-SE')

  expect(titles(tasks.list('overdue', today))).toEqual(dueBy((other) => other < day))
  expect(tasks.counts(today).overdue).toBe(dueBy((other) => other < day).length)
  expect(titles(tasks.chaseable(today))).toEqual(dueBy((other) => other <= day))
  const week = tasks.week(today)
  expect(week.weekStart).toBe(day) // both are Mondays
  expect(titles(week.overdue)).toEqual(dueBy((other) => other < day))
  expect(titles(week.days[0]?.tasks ?? [])).toEqual(dueBy((other) => other === day))
  expect(week.days.map(({ isToday }) => isToday)).toEqual([true, false, false, false, false])
  expect(titles(week.undated)).toEqual(['2026', 'soon'])
})

test('a week runs from Monday, with both days of its end together', () => {
  process.env.TZ = 'Europe/Berlin'
  const tasks = new TaskRepo(emptyMailbox())
  const sunday = new Date('2026-03-29T23:00:00+02:00')
  for (const dueAt of ['2026-03-29', '2026-03-28', '2026-03-28', '2026-03-27', '2026-03-30', '2026-03-22']) {
    tasks.create({ title: `${dueAt} ${tasks.counts().open}`, dueAt })
  }
  const { weekStart, weekend, overdue, laterCount, days } = tasks.week(sunday)
  expect(weekStart).toBe('2026-03-23')
  expect(weekend.map(({ title }) => title)).toEqual(['2026-03-28 1', '2026-03-28 2', '2026-03-29 0'])
  expect([overdue.length, days[4]?.tasks.length, laterCount]).toEqual([1, 1, 1])
  expect(tasks.week(sunday, '2026-03-30').days[0]?.tasks).toHaveLength(1)
})
