/*
 * Checks the quiet hours at their edges, then which reviewed items raise a notification by day, at
 * night and under changed settings.
 */
import { expect, test } from 'vitest'
import { DEFAULT_NOTIFICATIONS, inQuietHours, shouldToast } from './notification-settings.ts'

const at = (time: string) => new Date(`2026-03-02T${time}:00`) // local

// The rows cover a span over midnight, one within a day, and equal hours, which are quiet all day.
test.each([
  { from: 20, to: 6, quiet: ['20:00', '23:59', '00:00', '05:59'], loud: ['06:00', '12:00', '19:59'] },
  { from: 9, to: 17, quiet: ['09:00', '16:59'], loud: ['08:59', '17:00', '00:00'] },
  { from: 7, to: 7, quiet: ['06:59', '07:00', '19:00'], loud: [] },
])('it is quiet from $from to $to', ({ from, to, quiet, loud }) => {
  const settings = { ...DEFAULT_NOTIFICATIONS, quietHours: true, quietFrom: from, quietTo: to }
  // Collects the times that went wrong, so a failure names them instead of a bare false.
  expect(quiet.filter((time) => !inQuietHours(settings, at(time)))).toEqual([])
  expect(loud.filter((time) => inQuietHours(settings, at(time)))).toEqual([])
  expect(inQuietHours({ ...settings, quietHours: false }, at('07:00'))).toBe(false)
})

const safety = { urgencyScore: 55, safety: true, held: false }
const held = { urgencyScore: 25, safety: false, held: true }
const urgent = { urgencyScore: 90, safety: false, held: false }
/**
 * One below the default threshold of 90, which itself counts as urgent.
 */
const calm = { urgencyScore: 89, safety: false, held: false }
/**
 * Stays silent even at a threshold of 0. JavaScript holds null >= 0 to be true, so this needs the
 * explicit null check in shouldToast.
 */
const unscored = { urgencyScore: null, safety: false, held: false }

test.each([
  ['by day', '12:00', {}, [safety, held, urgent]],
  ['at night', '22:00', {}, [safety]],
  ['at night without exception', '22:00', { safetyOverridesQuiet: false }, []],
  ['when all is urgent', '12:00', { urgentScore: 0 }, [safety, held, urgent, calm]],
  ['when turned off', '12:00', { toastUrgent: false }, []],
])('what notifies %s', (_, time, change, expected) => {
  const settings = { ...DEFAULT_NOTIFICATIONS, quietHours: true, ...change }
  const items = [safety, held, urgent, calm, unscored]
  expect(items.filter((item) => shouldToast(settings, item, at(time)))).toEqual(expected)
})
