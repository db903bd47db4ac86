/*
 * Turns raw model answers into unconfirmed memory entries. Each answer is taken apart into
 * candidates, malformed ones fall away without an error, and the rest are compared in normalised
 * form with what is already known. The new entries and one journal record for them all are written
 * in a single transaction, so neither is stored without the other.
 */
import type { Db } from '@tolvane/core/db/store.ts'
import type { Journal } from '@tolvane/core/journal.ts'
import {
  MEMORY_CATEGORIES,
  MEMORY_CONFIDENCES,
  type MemoryCategory,
  type MemoryConfidence,
  MemoryRepo,
} from '@tolvane/core/repos/agents/memory.ts'
import { trimmed } from '../pass/answer-fields.ts'

/** Something about the user that the model found in their mail. */
interface MemoryCandidate {
  readonly statement: string
  readonly category: MemoryCategory
  readonly confidence: MemoryConfidence
  readonly evidence: string
}

const MIN_STATEMENT_CHARS = 12

/** Stores what is new in these answers, for the user to confirm. Returns how much that was. */
export function ingestAnswers(db: Db, journal: Journal, answers: readonly unknown[]): number {
  const memory = new MemoryRepo(db)
  return db.transaction(() => {
    // Seeded from the live statements and extended with each new one, so a repeat within these
    // answers is caught too. The first wording wins.
    const known = new Set(memory.liveStatements().map(normalise))
    let added = 0
    for (const { statement, category, confidence, evidence } of answers.flatMap(candidatesIn)) {
      const form = normalise(statement)
      if (known.has(form)) continue
      known.add(form)
      // Evidence is optional: without it the label ends after the separator.
      const sourceLabel = `Sent mail · ${evidence.slice(0, 60)}`
      memory.add({ statement, category, confidence, sourceKind: 'inference', sourceLabel, confirmed: false })
      added++
    }
    // A run that finds nothing new leaves no trace in the journal.
    if (added > 0) {
      journal.record({
        agent: 'system',
        type: 'learn',
        targetKind: 'memory',
        targetId: 'backfill',
        summary: `Read your sent mail and proposed ${added} memory ${added === 1 ? 'entry' : 'entries'} for your review`,
        payload: { added },
        reversible: false,
      })
    }
    return added
  })()
}

function candidatesIn(answer: unknown): MemoryCandidate[] {
  const { entries } = (answer ?? {}) as { readonly entries?: unknown }
  // An answer that is null or whose `entries` is no list counts as having none.
  return Array.isArray(entries) ? entries.flatMap((entry) => toCandidate(entry) ?? []) : []
}

function toCandidate(entry: unknown): MemoryCandidate | null {
  const given = (entry ?? {}) as Record<keyof MemoryCandidate, unknown>
  const statement = trimmed(given.statement)
  // Looking the value up in the known list both checks it and gives it its type. An unknown
  // category or confidence drops the whole entry.
  const category = MEMORY_CATEGORIES.find((known) => known === given.category)
  const confidence = MEMORY_CONFIDENCES.find((known) => known === given.confidence)
  // Eleven characters are too few, twelve are enough.
  if (statement.length < MIN_STATEMENT_CHARS || !category || !confidence) return null
  return { statement, category, confidence, evidence: typeof given.evidence === 'string' ? given.evidence : '' }
}

/** Two statements are one when only case, punctuation and spacing tell them apart, in whatever script. */
function normalise(statement: string): string {
  // Punctuation goes before the spaces are collapsed, since removing it can leave two side by
  // side: "Calls - not mail." becomes "calls  not mail", then "calls not mail".
  return statement
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{N} ]/gu, '')
    .replace(/ +/g, ' ')
    .trim()
}
