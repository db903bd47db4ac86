import { expect, test, vi } from 'vitest'
import { openStore } from './db/store.ts'
import { Journal } from './journal.ts'

test('an action of the late evening counts for that evening, whatever the day is in UTC', async () => {
  process.env.TZ = 'America/Los_Angeles'
  const journal = new Journal(openStore({ file: ':memory:' })).register('note', () => {})
  const at = (time: string) => {
    vi.setSystemTime(time)
    return journal.record({ agent: 'system', type: 'note', targetKind: 'note', targetId: '1', summary: '', inverse: 0 })
  }
  vi.useFakeTimers()
  at('2026-07-01T23:59:59-07:00')
  await journal.undo(at('2026-07-01T00:00:00-07:00'))
  at('2026-07-02T00:00:00-07:00')
  vi.useRealTimers()

  expect(journal.countsForDay('2026-07-01')).toEqual({ total: 2, reversed: 1 })
  expect(journal.countsForDay('2026-07-03')).toEqual({ total: 0, reversed: 0 })
})
