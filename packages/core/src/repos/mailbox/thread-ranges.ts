import type { Db } from '../../db/store.ts'

/** All threads with ids behind `after`, up to `until`. What goes through all mail can do so range by range. */
export interface ThreadRange {
  readonly after: string
  readonly until: string | Buffer
}

/** To the engine any bytes come behind any text. */
export const ALL_THREADS: ThreadRange = { after: '', until: Buffer.of(0) }

/** The first so many threads of the range and what is left of it, or null when there are no more than these. */
export function splitRange(db: Db, { after, until }: ThreadRange, size: number): [ThreadRange, ThreadRange] | null {
  const end = db.prepare<unknown[], string>(`
    SELECT id FROM thread WHERE id > @after AND id < @until ORDER BY id LIMIT 1 OFFSET @size - 1
  `)
  const last = end.pluck().get({ after, until, size })
  return last === undefined
    ? null
    : [
        { after, until: last },
        { after: last, until },
      ]
}

/** All threads, in ranges of `size` and a last one. */
export function* threadRanges(db: Db, size: number): Generator<ThreadRange> {
  let left = ALL_THREADS
  for (let split = splitRange(db, left, size); split; split = splitRange(db, left, size)) {
    yield split[0]
    left = split[1]
  }
  yield left
}
