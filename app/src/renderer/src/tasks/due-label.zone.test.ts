import { afterAll, describe, expect, test, vi } from 'vitest'

const zone = process.env.TZ
afterAll(() => {
  process.env.TZ = zone
})

/** Each with a day on which its clocks change, and another time then. */
describe.each([
  ['America/New_York', '2026-03-08'],
  ['Europe/Berlin', '2026-10-25'],
  ['Pacific/Auckland', '2026-09-27'],
])('in %s', (timeZone, clockChange) => {
  /** The module asks for the zone once. */
  const load = () => {
    process.env.TZ = timeZone
    vi.resetModules()
    return import('./due-label.ts')
  }

  test.each([
    [null, '—', false],
    ['2026-08-19', 'today', true],
    ['2026-08-19T00:30', 'today', true],
    ['2026-08-18', 'overdue 1d', true],
    ['2026-08-20', 'Aug 20', false],
    ['2026-08-28', 'Aug 28', false],
    ['week 12', 'week 12', false],
    ['2026-02-30', '2026-02-30', false],
  ])('%s is "%s"', async (due, label, urgent) => {
    const { dueLabel } = await load()
    expect(dueLabel(due, new Date(2026, 7, 19, 12))).toEqual({ label, urgent })
  })

  test('a time is due on its day here, whichever it is in UTC', async () => {
    const { dueLabel } = await load()
    for (const hour of [0, 9, 23]) {
      const due = new Date(2026, 7, 19, hour).toISOString()
      expect(dueLabel(due, new Date(2026, 7, 19, 12))).toEqual({ label: 'today', urgent: true })
    }
  })

  test('a day of 23 or 25 hours is a day', async () => {
    const { dueLabel } = await load()
    const [year, month, day] = clockChange.split('-').map(Number)
    const midnightAfter = new Date(year, month - 1, day + 1)
    expect(dueLabel(clockChange, midnightAfter).label).toBe('overdue 1d')
    expect(dueLabel(clockChange, new Date(midnightAfter.getTime() - 1)).label).toBe('today')
  })
})
