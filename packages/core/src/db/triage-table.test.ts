import { Random } from '@tolvane/testkit/mail/random.ts'
import { emptyMailbox, receive } from '@tolvane/testkit/mail/received-mail.ts'
import { expect, test } from 'vitest'
import { DEADLINE_END_SQL } from '../days.ts'
import { TRIAGE_CATEGORIES } from '../repos/agents/classification.ts'
import { TriageRepo } from '../repos/agents/triage.ts'
import { MailMirror } from '../repos/mail/mail-mirror.ts'
import { updateTriageTable } from './triage-table.ts'

const TODAY = '2026-03-10'

/** Out of the threads and their judgements themselves. */
const IN_TRIAGE = `
  SELECT classification.id, category, held
    FROM thread JOIN classification ON classification.thread_id = thread.id AND superseded_by IS NULL
   WHERE message_count > 0 AND hidden_at IS NULL AND status <> 'completed'
     AND (snoozed_until IS NULL OR snoozed_until <= '${TODAY}')
   ORDER BY CASE WHEN held THEN 0 WHEN category IN ('fyi', 'untracked') THEN 2 ELSE 1 END,
            CASE WHEN NOT held AND category NOT IN ('fyi', 'untracked') THEN ${DEADLINE_END_SQL} END NULLS LAST,
            urgency_score DESC, last_message_at DESC, classification.id`

test('whatever happens to threads, Triage lists and counts them as they are', () => {
  const db = emptyMailbox()
  const triage = new TriageRepo(db)
  const random = new Random(1)
  const threads = Array.from({ length: 12 }, (_, index) => `t${index}`)
  const judgements = db.prepare<[], string>('SELECT id FROM classification ORDER BY created_at, rowid').pluck()
  const messages = db.prepare<[], string>('SELECT id FROM message WHERE deleted_at IS NULL ORDER BY rowid').pluck()
  const changes: readonly ((threadId: string) => unknown)[] = [
    (threadId) =>
      receive(db, { threadId, isFromMe: random.chance(30), receivedAt: `2026-03-0${random.between(1, 9)}` }),
    (threadId) => {
      const [category, held] = [random.pick(TRIAGE_CATEGORIES), random.chance(20)]
      const deadlineAt = random.chance(50) ? `2026-04-0${random.between(1, 9)}` : null
      triage.classify({ threadId, category, held, deadlineAt, urgencyScore: random.below(4), confidence: 1 })
    },
    () => triage.unclassify(random.pick([...judgements.all(), ''])),
    (threadId) => random.chance(50) && triage.complete(threadId),
    (threadId) => triage.reopen(threadId, 'active'),
    (threadId) => triage.hide(threadId, random.chance(40) ? TODAY : null),
    (threadId) => triage.setSnooze(threadId, random.pick([null, TODAY, '2026-03-11'])),
    () => new MailMirror(db).markDeleted([random.pick([...messages.all(), ''])]),
    (threadId) => db.prepare('UPDATE classification SET held = 1 - held WHERE thread_id = ?').run(threadId),
    (threadId) => random.chance(10) && db.prepare('DELETE FROM thread WHERE id = ?').run(threadId),
    () => random.chance(10) && triage.restoreAllHidden(),
  ]
  for (const threadId of threads) receive(db, { threadId })
  const lengths = new Set<number>()
  for (let step = 0; step < 600; step++) {
    const threadId = random.pick(threads)
    const isThere = db.prepare('SELECT 1 FROM thread WHERE id = ?').get(threadId)
    random.pick(isThere ? changes : changes.slice(0, 1))(threadId)
    const rows = db.prepare<[], { id: string; category: string; held: number }>(IN_TRIAGE).all()
    const listed = triage.queue({ today: TODAY, limit: -1 }).map(({ classificationId }) => classificationId)
    expect(listed, `after step ${step}`).toEqual(rows.map(({ id }) => id))
    const counts = Object.fromEntries(
      TRIAGE_CATEGORIES.map((name) => [name, rows.filter(({ category, held }) => category === name && !held).length]),
    )
    const held = rows.filter((row) => row.held).length
    expect(triage.counts(TODAY), `after step ${step}`).toEqual({ ...counts, held, all: rows.length })
    lengths.add(rows.length)
  }
  expect(lengths.size).toBeGreaterThan(5)
  db.close()
})

test('a store of before gets the table with all that it should hold', () => {
  const db = emptyMailbox()
  const triage = new TriageRepo(db)
  for (const threadId of ['a', 'b']) {
    receive(db, { threadId })
    triage.classify({ threadId, category: 'fyi', urgencyScore: 1, confidence: 1 })
  }
  triage.complete('b')
  const parts = () => db.prepare(`SELECT name, sql FROM sqlite_master WHERE name GLOB 'speed_triage*'`).all()
  const current = parts()
  db.exec('DROP TRIGGER speed_triage_thread; ALTER TABLE speed_triage ADD COLUMN of_old TEXT')
  triage.reopen('b', 'active')
  updateTriageTable(db)
  expect(triage.counts().fyi).toBe(2)
  expect(parts()).toEqual(current.filter((part) => !/INDEX/.test(JSON.stringify(part))))
  db.close()
})
