/*
 * Checks the calendar functions and their SQL counterparts in several time zones. Each test sets
 * the zone of the process first, then runs a table of texts and compares whole lists, so that a
 * failure shows the text next to its result. Due days go through dueDay and the store with the
 * same cases, because both must give the same answer. One store in memory serves all zones, since
 * the zone is applied when a query runs, not when it is prepared.
 */
import { afterAll, describe, expect, test } from 'vitest'
import { addDays, DEADLINE_END_SQL, DUE_DAY_SQL, dueDay, localDay, mondayOf, startOfDay, weekStartOf } from './days.ts'
import { openStore } from './db/store.ts'

const zone = process.env.TZ
afterAll(() => {
  process.env.TZ = zone
})

const db = openStore({ file: ':memory:' })
/**
 * The SQL names its column, so the inner SELECT gives the bound text the name due_at and no table
 * is needed.
 */
const dueDayInStore = db.prepare<[string], string | null>(`SELECT ${DUE_DAY_SQL} FROM (SELECT ? AS due_at)`).pluck()
/**
 * DEADLINE_END_SQL yields a Julian day number. strftime turns it into the form of toISOString,
 * which can be compared as text, and a NULL stays NULL.
 */
const deadlineEndInStore = db.prepare<[string], string | null>(`
  SELECT strftime('%Y-%m-%dT%H:%M:%fZ', ${DEADLINE_END_SQL}) FROM (SELECT ? AS deadline_at)
`)

// 15:30 UTC is 03:30 on 2 July in Auckland, but 08:30 on 1 July in Los Angeles. The evening case,
// 20:30 at +05:00, is that same instant, so it falls on the same day.
describe.each([
  ['Pacific/Auckland', '2026-07-02', '2026-07-02'],
  ['America/Los_Angeles', '2026-07-01', '2026-07-01'],
])('in %s', (timeZone, day, dayOfEvening) => {
  test('an instant belongs to the day on the wall, in code and in the store', () => {
    process.env.TZ = timeZone
    expect(localDay(new Date('2026-07-01T15:30:00.000Z'))).toBe(day)
    // A text without an offset keeps its day in both zones; one with an offset moves with the
    // zone. The null cases include days that do not exist, words that SQLite would read as a date,
    // and a lower-case "t".
    const cases: [string, string | null][] = [
      ['2026-07-01', '2026-07-01'],
      ['2026-07-01T15:30:00.000Z', day],
      ['2026-07-01T20:30:00+05:00', dayOfEvening],
      ['2026-07-01T23:59', '2026-07-01'],
      ['2026-07-01 00:00:00', '2026-07-01'],
      ['2026', null],
      ['2026-02-30', null],
      ['2026-02-30T09:00', null],
      ['2028-02-29', '2028-02-29'],
      ['now', null],
      ['next week!', null],
      ['2026-07-01t15:30:00z', null],
      ['2026-07-01 or so', null],
      ['', null],
    ]
    expect(cases.map(([due]) => [due, dueDay(due)])).toEqual(cases)
    expect(cases.map(([due]) => [due, dueDayInStore.get(due)])).toEqual(cases)
  })

  test('days are counted on the calendar, over clock changes and the ends of months and years', () => {
    process.env.TZ = timeZone
    expect(addDays('2026-03-07', 2)).toBe('2026-03-09') // Los Angeles loses an hour between them
    expect(addDays('2026-12-31', 1)).toBe('2027-01-01')
    expect(addDays('2028-03-01', -1)).toBe('2028-02-29')
    // Sunday, Monday and Tuesday. Sunday is weekday 0, so it goes back (0 + 6) % 7 = 6 days to 29
    // June, while Monday goes back none.
    expect(['2026-07-05', '2026-07-06', '2026-07-07'].map(mondayOf)).toEqual(['2026-06-29', '2026-07-06', '2026-07-06'])
  })
})

// New York sets its clocks back on 1 November 2026, so that day runs from 04:00 UTC to 05:00 UTC
// on the next. Brisbane stays at +10:00 and ends its day at 14:00 UTC.
test.each([
  ['America/New_York', '2026-11-02T05:00:00.000Z', '2026-11-01T22:30:00.000Z'], // the day has 25 hours
  ['Australia/Brisbane', '2026-11-01T14:00:00.000Z', '2026-11-01T07:30:00.000Z'],
])('a deadline ends with its day, or at its time, in %s', (timeZone, endOfDay, local) => {
  process.env.TZ = timeZone
  const cases: [string, string | null][] = [
    ['2026-11-01', endOfDay],
    ['2026-11-01T17:30', local],
    ['2026-11-01 17:30:00', local],
    ['2026-11-01T17:30:00+01:00', '2026-11-01T16:30:00.000Z'],
    ['2026-11-01T17:30Z', '2026-11-01T17:30:00.000Z'],
    ['2026-11-31', null],
    ['2026-11-01 EOD', null],
    ['EOD 3', null],
    ['2026', null],
  ]
  expect(cases.map(([deadline]) => [deadline, deadlineEndInStore.pluck().get(deadline)])).toEqual(cases)
})

test('a day begins at local midnight, or with the first hour that it has', () => {
  process.env.TZ = 'America/Los_Angeles'
  expect(startOfDay('2026-07-01').toISOString()).toBe('2026-07-01T07:00:00.000Z')
  expect(weekStartOf(new Date('2026-07-06T03:00:00Z'))).toBe('2026-06-29') // still Sunday here
  process.env.TZ = 'America/Sao_Paulo'
  // The clocks went from 00:00 to 01:00 that night, so the day begins at 01:00 at -02:00, which is
  // 03:00 UTC.
  expect(startOfDay('2018-11-04').toISOString()).toBe('2018-11-04T03:00:00.000Z') // there was no midnight
})
