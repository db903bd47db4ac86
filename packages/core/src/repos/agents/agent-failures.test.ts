/*
 * Exercises the incident log against a fresh in-memory store, so no test sees another's rows.
 * Failures go in through `record`, which merges or inserts, and come back through `recent`, which
 * also lists closed incidents. `resolveIncident` closes one by id, while `resolveEligible` weighs
 * an agent's open incidents against what a pass left and worked through. Times are passed in where
 * order matters; on equal times the later insert counts as newer.
 */
import { beforeEach, expect, test } from 'vitest'
import { openStore } from '../../db/store.ts'
import { type AgentFailureInput, AgentFailureRepo } from './agent-failures.ts'

let failures: AgentFailureRepo

beforeEach(() => {
  failures = new AgentFailureRepo(openStore({ file: ':memory:' }))
})

/**
 * Months count from zero, so this is 2 March 2026, midnight UTC, plus the seconds.
 */
const at = (second: number) => new Date(Date.UTC(2026, 2, 2) + second * 1000)

/**
 * The default trigger is not "you", so it is stored as "background" and two plain calls merge.
 * Tests that need separate rows pass `trigger: 'you'` or change another compared field.
 */
const record = (failure: Partial<AgentFailureInput> = {}, now = at(0)) =>
  failures.record(
    {
      agent: 'reviewer',
      category: 'item_error',
      trigger: 'sync',
      provider: 'codex',
      targetIds: ['a', 'b'],
      attempted: 5,
      untouched: 2,
      ...failure,
    },
    now,
  )

const open = () => failures.recent().filter(({ resolvedAt }) => resolvedAt === null)
const targets = () => open().map(({ targetIds }) => targetIds)

test('an unattended pass that fails like the one before adds to its incident', () => {
  const { id } = record()
  const merged = record({ trigger: 'startup', targetIds: ['c', 'a'], attempted: 3, untouched: 0 }, at(9))
  // Targets a, b then c, a keep each id at its last place: b, c, a. Attempts add up (5 + 3 = 8),
  // but `untouched` is the latest pass's.
  expect(merged).toEqual({
    id,
    agent: 'reviewer',
    trigger: 'background',
    mode: 'queue',
    forceDraft: false,
    provider: 'codex',
    category: 'item_error',
    targetIds: ['b', 'c', 'a'],
    attempted: 8,
    untouched: 0,
    occurrences: 2,
    firstAt: at(0).toISOString(),
    lastAt: at(9).toISOString(),
    resolvedAt: null,
  })
  // `record` returns the object it built in memory; reading it back proves that the row was
  // written alike.
  expect(failures.recent()).toEqual([merged])
})

test.each<Partial<AgentFailureInput>>([
  { trigger: 'you' },
  { category: 'quota' },
  { provider: 'claude' },
  { mode: 'explicit' },
  { forceDraft: true },
  { agent: 'sorter' },
])('a failure that differs in %j is an incident of its own', (difference) => {
  record()
  record(difference)
  expect(failures.recent()).toHaveLength(2)
})

test('only the latest open incident grows', () => {
  const first = record()
  const other = record({ category: 'quota' })
  // The first incident is still open and matches, but quota is now the latest, so a third one
  // starts.
  record()
  expect(failures.recent().map(({ category }) => category)).toEqual(['item_error', 'quota', 'item_error'])

  failures.resolveIncident(failures.recent()[0].id, at(1))
  record({ category: 'quota' }, at(2))
  expect(failures.recent()[0]).toMatchObject({ id: other.id, occurrences: 2 })
  expect(failures.recent()).toContainEqual(first)
})

test('what is recorded is an id at most, whatever was handed over', () => {
  // Characters outside letters, digits, underscore and hyphen go first, then the cut at 40: 7 for
  // "myroute" leaves 33.
  expect(record({ provider: `my route. ${'x'.repeat(60)}`, trigger: 'you' }).provider).toBe(`myroute${'x'.repeat(33)}`)
  expect(record({ provider: '. ø', trigger: 'you' }).provider).toBe('unknown')
  expect(record({ targetIds: ['', 'a\nb', 'x'.repeat(513), 'ok'], attempted: -1 })).toMatchObject({
    targetIds: ['ok'],
    attempted: 0,
  })
  const ids = Array.from({ length: 150 }, (_, index) => `t${index}`)
  // Over the limit of 100 the oldest ids are dropped, leaving t50 to t149.
  expect(record({ targetIds: ids, trigger: 'you' }).targetIds).toEqual(ids.slice(50))

  const refusal = 'Invalid agent failure category.'
  expect(() => record({ agent: 'vesk' })).toThrow(refusal)
  expect(() => record({ category: 'The mail said: hello' })).toThrow(refusal)
})

test('the newest hundred incidents are kept', () => {
  const first = record({ trigger: 'you' }, at(0))
  // A closed incident takes up one of the hundred places too. With 101 recorded, the one at second
  // 0 falls out.
  failures.resolveIncident(record({ trigger: 'you' }, at(1)).id)
  for (let second = 2; second <= 100; second++) record({ trigger: 'you' }, at(second))
  const kept = failures.recent(500)
  expect(kept).toHaveLength(100)
  expect(kept).not.toContainEqual(first)
  // The limit is truncated, then held between 1 and 100.
  expect([failures.recent(0).length, failures.recent(2.7).length, failures.recent().length]).toEqual([1, 2, 30])
})

test('a closed incident keeps the time at which it closed', () => {
  const { id } = record()
  failures.resolveIncident(id, at(1))
  // The update touches open rows alone, so the second call changes nothing.
  failures.resolveIncident(id, at(2))
  expect(failures.recent()[0].resolvedAt).toBe(at(1).toISOString())
  expect(record().id).not.toBe(id)
})

test('an incident of the queue closes once nothing of it waits there', () => {
  record()
  record({ targetIds: ['b'], agent: 'sorter' })
  failures.resolveEligible('reviewer', ['b', 'c'], ['a'])
  // b still waits, so the incident stays open with both targets: in queue mode the list is not
  // narrowed. The sorter's row is never looked at.
  expect(targets()).toEqual([['b'], ['a', 'b']])
  failures.resolveEligible('reviewer', ['c'], [])
  expect(targets()).toEqual([['b']])
})

test('an incident without targets closes when a pass has worked through something', () => {
  record({ targetIds: [] })
  failures.resolveEligible('reviewer', [], [])
  expect(targets()).toEqual([[]])
  failures.resolveEligible('reviewer', ['c'], ['a'])
  expect(targets()).toEqual([])
})

test('of what the user named, each item must be worked through', () => {
  record({ mode: 'explicit' })
  failures.resolveEligible('reviewer', [], [])
  expect(targets()).toEqual([['a', 'b']])
  failures.resolveEligible('reviewer', [], ['a'])
  // Explicit targets are struck off in the store, so progress adds up over several passes.
  expect(targets()).toEqual([['b']])
  failures.resolveEligible('reviewer', [], ['b'])
  expect(targets()).toEqual([])
})

test('where the user insisted on a draft, only a draft will do', () => {
  record({ agent: 'drafter', mode: 'explicit', forceDraft: true, targetIds: ['a'] })
  // With `forceDraft` the drafted ids replace the processed ones, so having worked through a
  // counts for nothing here.
  failures.resolveEligible('drafter', [], ['a'])
  expect(targets()).toEqual([['a']])
  failures.resolveEligible('drafter', [], ['a'], { draftedIds: ['a'], at: at(5) })
  expect(failures.recent()[0].resolvedAt).toBe(at(5).toISOString())
})
