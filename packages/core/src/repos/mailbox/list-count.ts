import type { Db } from '../../db/store.ts'
import type { Steps } from '../../in-steps.ts'
import { ALL_THREADS, splitRange, type ThreadRange } from './thread-ranges.ts'

interface CountedList {
  /** What is counted, in whatever words. */
  readonly name: string
  /** All threads, by their ids. */
  readonly ranges: CountedRange[]
  /** The last change of a thread that the ranges know of. */
  lastChange: number
}

interface CountedRange {
  range: ThreadRange
  /** Null: not counted since something changed there. */
  count: number | null
}

/** So few that it takes no time worth speaking of to count them again after a change. */
const THREADS_IN_RANGE = 5000

/**
 * How many conversations the list has that was counted last. All mail is gone through for it, range by range. After a change
 * only those ranges are counted anew that hold a changed thread.
 */
export class ListCount {
  readonly #db: Db
  #list: CountedList | null = null

  constructor(db: Db) {
    this.#db = db
  }

  /** Null while there is something to count. */
  known(name: string): number | null {
    const list = this.#list?.name === name ? this.#list : null
    return list && !this.#nextOf(list) ? totalOf(list) : null
  }

  /** `countIn` counts those in a range. If that takes no less for a small range, `isSplit` is false. */
  *counting(name: string, isSplit: boolean, countIn: (range: ThreadRange) => number): Steps<number> {
    if (this.#list?.name !== name) this.#list = this.#begin(name)
    const list = this.#list
    let next = this.#nextOf(list)
    for (let steps = 1; next; steps++) {
      if (isSplit) this.#split(list, next)
      next.count = countIn(next.range)
      next = this.#nextOf(list)
      // Others may change more in each of their turns than is counted between them. It would never end.
      if (next && steps < list.ranges.length) yield
    }
    return totalOf(list)
  }

  #begin(name: string): CountedList {
    this.#db.exec(NOTE_CHANGES)
    const lastChange = this.#db.prepare<[], number>('SELECT coalesce(max(number), 0) FROM thread_change').pluck()
    return { name, ranges: [{ range: ALL_THREADS, count: null }], lastChange: lastChange.get() ?? 0 }
  }

  /** The first range that has to be counted, if there is one. */
  #nextOf(list: CountedList): CountedRange | undefined {
    const changes = this.#db.prepare<[number], [number, string]>(`
      SELECT number, thread_id FROM thread_change WHERE number > ? ORDER BY number
    `)
    for (const [number, threadId] of changes.raw().all(list.lastChange)) {
      const changed = list.ranges.find(({ range: { until } }) => typeof until !== 'string' || threadId <= until)
      if (changed) changed.count = null
      list.lastChange = number
    }
    return list.ranges.find(({ count }) => count === null)
  }

  #split({ ranges }: CountedList, counted: CountedRange): void {
    const split = splitRange(this.#db, counted.range, THREADS_IN_RANGE)
    if (!split) return
    const [first, rest] = split
    counted.range = first
    ranges.splice(ranges.indexOf(counted) + 1, 0, { range: rest, count: null })
  }
}

function totalOf({ ranges }: CountedList): number {
  return ranges.reduce((total, { count }) => total + (count ?? 0), 0)
}

const CHANGES: readonly (readonly [event: string, threadId: string])[] = [
  ['INSERT ON main.message', 'new.thread_id'],
  ['UPDATE ON main.message', 'new.thread_id'],
  ['DELETE ON main.message', 'old.thread_id'],
  ['INSERT ON main.message_location', '(SELECT thread_id FROM message WHERE id = new.message_id)'],
  ['DELETE ON main.message_location', '(SELECT thread_id FROM message WHERE id = old.message_id)'],
  ['UPDATE OF hidden_at, marked_unread_at, tracked, branch, vendor ON main.thread', 'new.id'],
]

/**
 * From then on each thread that changes stands in a table of the connection's own, with the number of its last change. It is
 * deleted first, since "or replace" in a trigger gives way to an "or ignore" in the statement that has set it off.
 */
const NOTE_CHANGES = `
  CREATE TEMP TABLE IF NOT EXISTS thread_change (
    number    INTEGER PRIMARY KEY AUTOINCREMENT,
    thread_id TEXT NOT NULL UNIQUE
  );
  ${CHANGES.map(
    ([event, threadId], index) => `
      CREATE TEMP TRIGGER IF NOT EXISTS thread_change_${index} AFTER ${event} BEGIN
        DELETE FROM thread_change WHERE thread_id = ${threadId};
        INSERT INTO thread_change (thread_id) SELECT ${threadId} WHERE ${threadId} IS NOT NULL;
      END;`,
  ).join('')}`
