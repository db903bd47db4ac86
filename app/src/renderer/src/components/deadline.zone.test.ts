import { afterAll, describe, expect, test, vi } from 'vitest'

const zone = process.env.TZ
afterAll(() => {
  process.env.TZ = zone
})

describe.each(['America/New_York', 'Europe/Berlin', 'Australia/Brisbane'])('in %s', (timeZone) => {
  /** The module asks for the zone once. */
  const load = () => {
    process.env.TZ = timeZone
    vi.resetModules()
    return import('./deadline.ts')
  }

  test('a day alone lasts until its end, and what names no day is no deadline', async () => {
    const { deadlineEnd } = await load()
    expect(deadlineEnd('2026-08-20')).toEqual(new Date(2026, 7, 20, 23, 59, 59, 999))
    expect(deadlineEnd('2026-08-20T09:00')).toEqual(new Date(2026, 7, 20, 9))
    expect(deadlineEnd('2026-08-20T09:00:00Z')).toEqual(new Date(Date.UTC(2026, 7, 20, 9)))
    for (const words of ['before 1 September', 'EOD 3', '2026-02-30', '2026', '', null]) {
      expect(deadlineEnd(words)).toBeNull()
    }
  })

  test('a day alone is told without a time of day', async () => {
    const { formatDeadline } = await load()
    const told = ['2026-08-18', '2026-08-20', '2026-08-24', '2026-08-25', '2026-08-17', 'EOD 3']
    for (const hour of [0, 9, 13, 23]) {
      const now = new Date(2026, 7, 18, hour) // a Tuesday
      const said = told.map((deadline) => formatDeadline(deadline, now))
      expect(said).toEqual(['today', 'Thu', 'Mon', 'Aug 25', 'Aug 17', '—']) // yesterday was a Monday, too
      expect(formatDeadline('2026-08-20T17:00', now)).toBe('Thu 17:00')
      expect(formatDeadline('2026-08-17T17:00', now)).toBe('Aug 17')
      expect(formatDeadline('2026-08-25T09:00', now)).toBe('Aug 25') // "Tue 09:00" would be taken for today
    }
  })

  test('around the turn of the year a date means the nearest, and any other names its year', async () => {
    const { formatDeadline } = await load()
    const said = (now: Date, ...deadlines: string[]) => deadlines.map((deadline) => formatDeadline(deadline, now))
    const lastWeek = new Date(2026, 11, 28, 9)
    const missed = ['2026-01-03', '2026-01-03T17:00', '2026-12-27']
    expect(said(lastWeek, ...missed)).toEqual(['Jan 3, 2026', 'Jan 3, 2026', 'Dec 27'])
    expect(said(lastWeek, '2027-01-03', '2027-01-04')).toEqual(['Sun', 'Jan 4'])
    expect(said(new Date(2027, 0, 2, 9), '2026-12-31', '2027-12-31')).toEqual(['Dec 31', 'Dec 31, 2027'])
  })
})
