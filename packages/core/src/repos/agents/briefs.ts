import type { Db } from '../../db/store.ts'

/** The morning's brief of one day. */
export interface StoredBrief {
  readonly forDate: string
  readonly narrative: string
  /** As the Briefer wrote it. */
  readonly tilesJson: string
  readonly messagesRead: number
  readonly generatedAt: string
}

/** One brief for each day. A later one takes the place of the earlier. */
export class BriefRepo {
  readonly #db: Db

  constructor(db: Db) {
    this.#db = db
  }

  forDay(day: string): StoredBrief | null {
    const brief = this.#db.prepare<[string], StoredBrief>(`
      SELECT for_date AS forDate, narrative, tiles_json AS tilesJson, messages_read AS messagesRead,
             generated_at AS generatedAt
        FROM brief
       WHERE for_date = ?
    `)
    return brief.get(day) ?? null
  }

  save(brief: StoredBrief): void {
    const write = this.#db.prepare(`
      INSERT INTO brief (id, for_date, narrative, tiles_json, messages_read, generated_at)
      VALUES ('brief-' || @forDate, @forDate, @narrative, @tilesJson, @messagesRead, @generatedAt)
      ON CONFLICT (for_date) DO UPDATE
         SET narrative = excluded.narrative, tiles_json = excluded.tiles_json, messages_read = excluded.messages_read,
             generated_at = excluded.generated_at
    `)
    write.run(brief)
  }

  /** The user's own mail counts too. */
  messagesReceivedSince(time: string): number {
    const count = this.#db.prepare<[string], number>(
      'SELECT count(*) FROM message WHERE received_at >= ? AND deleted_at IS NULL',
    )
    return count.pluck().get(time) ?? 0
  }

  /** What others wrote that came into the store after this time, whenever it was sent. */
  messagesStoredAfter(time: string): number {
    const count = this.#db.prepare<[string], number>(
      'SELECT count(*) FROM message WHERE ingested_at > ? AND is_from_me = 0 AND deleted_at IS NULL',
    )
    return count.pluck().get(time) ?? 0
  }
}
