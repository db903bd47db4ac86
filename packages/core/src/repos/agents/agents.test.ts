/*
 * Checks the agents' settings and the record of which threads an agent has read, on an empty
 * mailbox seeded anew before each test. Settings are written through `AgentRepo` and read back
 * from the store. The last test puts the condition from `unscanned` into a query of its own, so
 * marks, clearing and new mail show up as threads leaving or rejoining a queue.
 */
import { emptyMailbox, receive } from '@tolvane/testkit/mail/received-mail.ts'
import { beforeEach, expect, test } from 'vitest'
import type { Db } from '../../db/store.ts'
import { AgentRepo } from './agents.ts'
import { ScanRepo, unscanned } from './scans.ts'

let db: Db
let agents: AgentRepo

beforeEach(() => {
  db = emptyMailbox()
  agents = new AgentRepo(db)
  agents.ensureSeeded()
})

test('each start adds the agents that are missing, and leaves the others as the user set them', () => {
  expect(agents.all().map(({ id, runsAutomatically }) => [id, runsAutomatically])).toEqual([
    ['reviewer', 1],
    ['sorter', 1],
    ['tasker', 1],
    ['drafter', 1],
    ['chaser', 1],
    ['vesk', 0],
  ])
  agents.setEnabled('drafter', false)
  agents.setRunsAutomatically('sorter', false)
  agents.setConfidenceFloor('reviewer', 0.85)
  db.exec(`DELETE FROM agent WHERE id = 'vesk'`)
  const kept = agents.all()

  agents.ensureSeeded()
  // Vesk was deleted before `kept` was read, so `kept` holds five agents. Vesk returns at position
  // 5, behind them, and the slice leaves it out.
  expect(agents.all().slice(0, 5)).toEqual(kept)
  expect(agents.get('drafter')).toMatchObject({ enabled: 0, autonomy: 'draft', confidenceFloor: 0.7 })
  expect(agents.get('vesk')).toMatchObject({ name: 'Vesk', enabled: 1, position: 5 })
})

test('no agent may send by itself', () => {
  agents.setAutonomy('drafter', 'suggest')
  expect(() => agents.setAutonomy('drafter', 'auto_low_risk')).toThrow('Auto-send is not available')
  // The refusal comes before the update, so the earlier choice stands.
  expect(agents.get('drafter')?.autonomy).toBe('suggest')
})

test.each([
  [0.3, 0.5],
  [0.8, 0.8],
  [0.99, 0.95],
])('a confidence floor of %d is kept as %d', (floor, kept) => {
  // Held between 0.5 and 0.95: 0.3 is raised, 0.99 lowered, 0.8 left alone.
  agents.setConfidenceFloor('reviewer', floor)
  expect(agents.get('reviewer')?.confidenceFloor).toBe(kept)
})

test('an agent reads a thread once, until the user or new mail sends it back', () => {
  const scans = new ScanRepo(db)
  const queue = (agent: 'tasker' | 'drafter') =>
    db
      .prepare(`SELECT id FROM thread WHERE ${unscanned(agent, 'thread')} ORDER BY id`)
      .pluck()
      .all()
  for (const threadId of ['a', 'b']) receive(db, { threadId })
  scans.mark('drafter', 'a', new Date('2026-03-01T00:00:00Z'))
  scans.mark('drafter', 'a', new Date('2026-03-02T00:00:00Z'))
  // Marking again moves the time forward without adding a second mark.
  expect([scans.scannedAt('drafter', 'a'), scans.count('drafter')]).toEqual(['2026-03-02T00:00:00.000Z', 1])
  expect([queue('drafter'), queue('tasker')]).toEqual([['b'], ['a', 'b']])

  receive(db, { threadId: 'a' })
  expect(queue('drafter')).toEqual(['a', 'b'])
  for (const threadId of ['a', 'b']) scans.mark('drafter', threadId)
  scans.clear('drafter', 'a')
  expect(queue('drafter')).toEqual(['a'])
  // a's mark is already gone, so one is left to clear. The array is evaluated in order, so the
  // count follows the clearing.
  expect([scans.clearAll('drafter'), scans.count('drafter')]).toEqual([1, 0])
})
