/*
 * Checks that seeding fills an empty store once, does nothing the second time, and refuses a store
 * that already has somebody's task.
 */
import { SettingsRepo } from '@tolvane/core/repos/settings/settings.ts'
import { TaskRepo } from '@tolvane/core/repos/tasks/tasks.ts'
import { preparedStore } from '@tolvane/testkit/prepared-store.ts'
import { expect, test } from 'vitest'
import { seedStatefulSmokeStore } from './seed-store.ts'

test('a store is filled once, and never one that somebody works with', () => {
  const db = preparedStore()
  const tasks = () => db.prepare('SELECT title FROM task').pluck().all()
  seedStatefulSmokeStore(db)
  seedStatefulSmokeStore(db)
  expect(tasks()).toEqual(['Stateful smoke reconcile synthetic ledger'])

  const used = preparedStore()
  new TaskRepo(used).create({ title: 'Call Ana' })
  expect(() => seedStatefulSmokeStore(used)).toThrow('Stateful smoke refused to seed a non-empty product store.')
  expect(used.prepare('SELECT count(*) FROM account').pluck().get()).toBe(0)
  // The refusal has to leave no marker, or the next call would take this store for a seeded one
  // and return without an error.
  expect(new SettingsRepo(used).raw('stateful-smoke.seeded-v1')).toBeNull()
})
