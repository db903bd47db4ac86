import type { Db } from '../../db/store.ts'
import { storeState } from '../../db/store-state.ts'
import { ftsQuery } from './fts-query.ts'

/** `few` can be looked up one by one. `many` are looked for in the narrow indexes, which takes a step for each message. */
export type FoundAmount = 'few' | 'many'

const MOST_LOOKED_UP = 5000

/**
 * The messages that a search finds, in the connection's own table `found`, into which the queries of a list look. A page,
 * its count and the next page ask for the same words, and to find all that begins with one letter takes far longer than
 * the rest of them.
 */
export class FoundMessages {
  readonly #db: Db
  /** The state of the store and the words that the table was filled for. */
  #filled = ''
  #count = 0

  constructor(db: Db) {
    this.#db = db
  }

  /** Null for a text without a word, which restricts nothing. */
  find(search: string): FoundAmount | null {
    const words = ftsQuery(search)
    if (!words) return null
    if (this.#filled !== `${storeState(this.#db)} ${words}`) {
      this.#fill(words)
      this.#filled = `${storeState(this.#db)} ${words}` // filling the table is a write too
    }
    return this.#count > MOST_LOOKED_UP ? 'many' : 'few'
  }

  #fill(words: string): void {
    this.#db.exec('CREATE TEMP TABLE IF NOT EXISTS found (message INTEGER PRIMARY KEY); DELETE FROM found')
    const fill = this.#db.prepare('INSERT INTO found SELECT rowid FROM message_fts WHERE message_fts MATCH ?')
    this.#count = fill.run(words).changes
  }
}
