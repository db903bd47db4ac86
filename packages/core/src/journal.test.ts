import { beforeEach, expect, test, vi } from 'vitest'
import { type Db, openStore } from './db/store.ts'
import { type ActionInput, Journal, NotReversibleError, UnknownActionTypeError } from './journal.ts'

let db: Db
let journal: Journal

beforeEach(() => {
  db = openStore({ file: ':memory:' })
  journal = new Journal(db).register('setting.change', ({ db }, inverse) => writeSetting(db, inverse as string))
})

function writeSetting(db: Db, value: string): void {
  db.prepare(`
    INSERT INTO setting (key, value, updated_at) VALUES ('name', ?, '')
    ON CONFLICT (key) DO UPDATE SET value = excluded.value
  `).run(value)
}

const setting = () => db.prepare(`SELECT value FROM setting WHERE key = 'name'`).pluck().get()

const change = (more: Partial<ActionInput> = {}) =>
  ({
    agent: 'system',
    type: 'setting.change',
    targetKind: 'setting',
    targetId: 'name',
    summary: 'Changed the name',
    inverse: 'before',
    ...more,
  }) as ActionInput

test('undo puts the prior state back, once, however often and at once it is asked for', async () => {
  const handler = vi.fn(({ db }, inverse) => writeSetting(db, inverse.name))
  journal.register('setting.rename', handler)
  writeSetting(db, 'after')
  const id = journal.record(change({ type: 'setting.rename', inverse: { name: 'before' } }))

  await Promise.all([journal.undo(id, 'system'), journal.undo(id)])
  await journal.undo(id)

  expect(setting()).toBe('before')
  expect(handler).toHaveBeenCalledOnce()
  expect(journal.get(id)).toMatchObject({ undone_by: 'system', undone_at: expect.any(String) })
})

test('a change whose type nobody can undo is not made', () => {
  writeSetting(db, 'before')
  const changeName = db.transaction(() => {
    writeSetting(db, 'after')
    journal.record(change({ type: 'setting.unknown' }))
  })
  expect(changeName).toThrow(new UnknownActionTypeError('setting.unknown'))
  expect(setting()).toBe('before')
  expect(journal.recent()).toEqual([])
})

test('a failed undo leaves the action in force, and can be tried again', async () => {
  const handler = vi.fn().mockRejectedValueOnce(new Error('The store was busy'))
  const id = journal.register('setting.slow', handler).record(change({ type: 'setting.slow' }))
  await expect(journal.undo(id)).rejects.toThrow('The store was busy')
  expect(journal.get(id)?.undone_at).toBeNull()
  await journal.undo(id)
  expect(journal.get(id)?.undone_at).not.toBeNull()
})

test('what cannot be undone says why', async () => {
  const sent = journal.record(change({ type: 'mail.sent', reversible: false }))
  await expect(journal.undo(sent)).rejects.toThrow(new NotReversibleError(sent))
  await expect(journal.undo('nothing')).rejects.toThrow('No such action: nothing')
  const id = journal.record(change())
  await expect(new Journal(db).undo(id)).rejects.toThrow(new UnknownActionTypeError('setting.change'))
})

test('a type has one undo handler, and keeps the first', async () => {
  expect(() => journal.register('setting.change', () => {})).toThrow(
    'Undo handler for "setting.change" is already registered.',
  )
  await journal.undo(journal.record(change()))
  expect(setting()).toBe('before')
})

test('actions come back the newest first, also those of one millisecond', () => {
  vi.useFakeTimers({ now: new Date('2026-07-01T10:00:00Z') })
  try {
    const ids = [1, 2, 3].map(() => journal.record(change({ hasSideEffect: true })))
    const vesk = journal.record(change({ agent: 'vesk' }))
    vi.setSystemTime(new Date('2026-07-02T10:00:00Z'))
    const last = journal.record(change({ hasSideEffect: true }))

    expect(journal.recent().map(({ id }) => id)).toEqual([last, vesk, ...ids.toReversed()])
    expect(journal.recent(10, 'vesk').map(({ id }) => id)).toEqual([vesk])
    expect(journal.withSideEffects().map(({ id }) => id)).toEqual([last, ...ids.toReversed()])
    expect(journal.countWithSideEffects()).toBe(4)
    expect(journal.countWithSideEffects('2026-07-02T10:00:00.000Z')).toBe(1)
  } finally {
    vi.useRealTimers()
  }
})
