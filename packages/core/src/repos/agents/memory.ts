import { randomUUID } from 'node:crypto'
import type { Db } from '../../db/store.ts'
import { closestStatements, queryTerms } from './memory-terms.ts'

export const MEMORY_CATEGORIES = ['preference', 'person', 'vendor', 'precedent'] as const
export const MEMORY_CONFIDENCES = ['low', 'medium', 'high'] as const

export type MemoryCategory = (typeof MEMORY_CATEGORIES)[number]
export type MemorySourceKind = 'thread' | 'file' | 'decision' | 'inference' | 'org_chart' | 'sent_mail'
export type MemoryConfidence = (typeof MEMORY_CONFIDENCES)[number]

/** One statement about the user's world, and where it comes from. */
export interface MemoryEntry {
  readonly id: string
  readonly statement: string
  readonly category: MemoryCategory
  readonly source_kind: MemorySourceKind
  readonly source_ref: string | null
  readonly source_label: string | null
  readonly confidence: MemoryConfidence
  /** 0 until the user agrees. Agents are told confirmed entries only. */
  readonly confirmed: number
  readonly last_used_at: string | null
  readonly use_count: number
  readonly created_at: string
  readonly updated_at: string
  readonly dropped_at: string | null
}

export interface MemoryInput {
  readonly statement: string
  readonly category: MemoryCategory
  readonly sourceKind: MemorySourceKind
  readonly sourceRef?: string
  readonly sourceLabel?: string
  readonly confidence: MemoryConfidence
  /** Taken as given, except that what an agent inferred always waits for the user. */
  readonly confirmed?: boolean
}

export interface MemoryFilter {
  readonly category?: string
  readonly unconfirmedOnly?: boolean
  readonly limit?: number
}

export interface MemoryCounts {
  readonly total: number
  readonly unconfirmed: number
  readonly byCategory: Readonly<Record<MemoryCategory, number>>
}

/** An instruction of the user's, which every agent gets word for word. */
export interface RuleEntry {
  readonly id: string
  readonly text: string
  /** The verdict that it came from. */
  readonly created_from_feedback_id: string | null
  readonly active: number
  readonly position: number
  readonly created_at: string
}

/** Rules ride in every request to a model, so there is an end to them. */
const MAX_ACTIVE_RULES = 40

/** How many full-text matches are looked at for each entry asked for. */
const CANDIDATES_PER_ENTRY = 4

/**
 * What the agents know of the user's world, and the rules they follow. Nothing is ever deleted: a dropped entry stays
 * as a record of what they were told.
 */
export class MemoryRepo {
  readonly #db: Db

  constructor(db: Db) {
    this.#db = db
  }

  add({ sourceKind, confirmed = true, ...input }: MemoryInput): MemoryEntry {
    const insert = this.#db.prepare<unknown[], MemoryEntry>(`
      INSERT INTO memory (id, statement, category, source_kind, source_ref, source_label, confidence, confirmed,
                          created_at, updated_at)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)
      RETURNING *
    `)
    const now = new Date().toISOString()
    const entry = insert.get(
      randomUUID(),
      input.statement,
      input.category,
      sourceKind,
      input.sourceRef ?? null,
      input.sourceLabel ?? null,
      input.confidence,
      confirmed && sourceKind !== 'inference' ? 1 : 0,
      now,
      now,
    )
    return entry as MemoryEntry // an insert always returns its row
  }

  /** A dropped entry too. */
  byId(id: string): MemoryEntry | null {
    return this.#db.prepare<[string], MemoryEntry>('SELECT * FROM memory WHERE id = ?').get(id) ?? null
  }

  /** What an agent should know before it judges the text, the closest first. */
  search(text: string, limit = 12): MemoryEntry[] {
    const terms = queryTerms(text)
    if (terms.length === 0) return []
    const matching = this.#db.prepare<[string, number], MemoryEntry>(`
      SELECT memory.*
        FROM memory_fts JOIN memory ON memory.rowid = memory_fts.rowid
       WHERE memory_fts MATCH ? AND memory.dropped_at IS NULL AND memory.confirmed = 1
       ORDER BY memory_fts.rank, memory.use_count DESC, memory.last_used_at DESC, memory.rowid DESC
       LIMIT ?
    `)
    const query = terms.map((term) => `"${term}"`).join(' OR ')
    return closestStatements(matching.all(query, limit * CANDIDATES_PER_ENTRY), terms).slice(0, limit)
  }

  /** What every agent should know whatever it reads: what the user has told Vesk, the latest first, then habits. */
  standing(limit = 6): MemoryEntry[] {
    const standing = this.#db.prepare<[number], MemoryEntry>(`
      SELECT * FROM memory
       WHERE dropped_at IS NULL AND confirmed = 1 AND category = 'preference' AND confidence = 'high'
       ORDER BY CASE source_kind WHEN 'decision' THEN updated_at END DESC, use_count DESC, updated_at DESC, rowid DESC
       LIMIT ?
    `)
    return standing.all(limit)
  }

  /** Entries that are used often come up sooner. */
  markUsed(ids: readonly string[]): void {
    const mark = this.#db.prepare('UPDATE memory SET last_used_at = ?, use_count = use_count + 1 WHERE id = ?')
    const now = new Date().toISOString()
    this.#db.transaction(() => {
      for (const id of ids) mark.run(now, id)
    })()
  }

  /** What waits for the user comes first, then the latest change. */
  list({ category, unconfirmedOnly = false, limit = 500 }: MemoryFilter = {}): MemoryEntry[] {
    const list = this.#db.prepare<unknown[], MemoryEntry>(`
      SELECT * FROM memory
       WHERE dropped_at IS NULL
         AND (@category IS NULL OR category = @category)
         AND (@unconfirmedOnly = 0 OR confirmed = 0)
       ORDER BY confirmed, updated_at DESC, rowid DESC
       LIMIT @limit
    `)
    return list.all({
      category: category ?? null,
      unconfirmedOnly: unconfirmedOnly ? 1 : 0,
      limit: Math.max(1, Math.trunc(limit)),
    })
  }

  /** All that is known, confirmed or not, so that nothing is proposed twice. */
  liveStatements(): string[] {
    const statements = this.#db.prepare<[], string>(
      'SELECT statement FROM memory WHERE dropped_at IS NULL ORDER BY rowid',
    )
    return statements.pluck().all()
  }

  /** Who corrects a statement agrees with it. */
  edit(id: string, statement: string): void {
    this.#db
      .prepare('UPDATE memory SET statement = ?, confirmed = 1, updated_at = ? WHERE id = ?')
      .run(statement, new Date().toISOString(), id)
  }

  confirm(id: string): void {
    this.#db.prepare('UPDATE memory SET confirmed = 1, updated_at = ? WHERE id = ?').run(new Date().toISOString(), id)
  }

  drop(id: string): void {
    const now = new Date().toISOString()
    this.#db.prepare('UPDATE memory SET dropped_at = ?, updated_at = ? WHERE id = ?').run(now, now, id)
  }

  restore(id: string): void {
    this.#db
      .prepare('UPDATE memory SET dropped_at = NULL, updated_at = ? WHERE id = ?')
      .run(new Date().toISOString(), id)
  }

  counts(): MemoryCounts {
    const groups = this.#db.prepare<[], { category: MemoryCategory; total: number; unconfirmed: number }>(`
      SELECT category, count(*) AS total, count(*) FILTER (WHERE confirmed = 0) AS unconfirmed
        FROM memory
       WHERE dropped_at IS NULL
       GROUP BY category
    `)
    const byCategory = { preference: 0, person: 0, vendor: 0, precedent: 0 }
    let unconfirmed = 0
    let total = 0
    for (const group of groups.all()) {
      byCategory[group.category] = group.total
      total += group.total
      unconfirmed += group.unconfirmed
    }
    return { total, unconfirmed, byCategory }
  }

  /** The oldest first, so that a new rule leaves the beginning of every prompt as it was. */
  activeRules(limit = MAX_ACTIVE_RULES): RuleEntry[] {
    return this.#db
      .prepare<[number], RuleEntry>('SELECT * FROM rule WHERE active = 1 ORDER BY position, created_at, rowid LIMIT ?')
      .all(limit)
  }

  /** Refuses a rule that no agent would be given. */
  addRule(text: string, feedbackId?: string): RuleEntry {
    if (this.activeRules().length >= MAX_ACTIVE_RULES) {
      throw new Error(`The agents follow up to ${MAX_ACTIVE_RULES} rules. Remove one before you add another.`)
    }
    const insert = this.#db.prepare<unknown[], RuleEntry>(`
      INSERT INTO rule (id, text, created_from_feedback_id, position, created_at)
      SELECT ?, ?, ?, coalesce(max(position) + 1, 0), ? FROM rule
      RETURNING *
    `)
    return insert.get(randomUUID(), text, feedbackId ?? null, new Date().toISOString()) as RuleEntry // always one row
  }

  deactivateRule(id: string): void {
    this.#db.prepare('UPDATE rule SET active = 0 WHERE id = ?').run(id)
  }
}
