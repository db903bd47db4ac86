import type { Db } from '@tolvane/core/db/store.ts'
import type { Journal } from '@tolvane/core/journal.ts'
import { type MemoryCategory, type MemoryConfidence, MemoryRepo } from '@tolvane/core/repos/agents/memory.ts'
import { trimmed } from '../pass/answer-fields.ts'

/** Something about the user that the model found in their mail. */
interface MemoryCandidate {
  readonly statement: string
  readonly category: MemoryCategory
  readonly confidence: MemoryConfidence
  readonly evidence: string
}

const CATEGORIES: readonly unknown[] = ['preference', 'person', 'vendor', 'precedent'] satisfies MemoryCategory[]
const CONFIDENCES: readonly unknown[] = ['low', 'medium', 'high'] satisfies MemoryConfidence[]
const MIN_STATEMENT_CHARS = 12

/** Stores what is new in these answers, for the user to confirm. Returns how much that was. */
export function ingestAnswers(db: Db, journal: Journal, answers: readonly unknown[]): number {
  const memory = new MemoryRepo(db)
  return db.transaction(() => {
    const known = new Set(memory.liveStatements().map(normalise))
    let added = 0
    for (const { statement, category, confidence, evidence } of answers.flatMap(candidatesIn)) {
      const form = normalise(statement)
      if (known.has(form)) continue
      known.add(form)
      const sourceLabel = `Sent mail · ${evidence.slice(0, 60)}`
      memory.add({ statement, category, confidence, sourceKind: 'inference', sourceLabel, confirmed: false })
      added++
    }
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
  return Array.isArray(entries) ? entries.flatMap((entry) => toCandidate(entry) ?? []) : []
}

function toCandidate(entry: unknown): MemoryCandidate | null {
  const { statement, category, confidence, evidence } = (entry ?? {}) as Record<keyof MemoryCandidate, unknown>
  const text = trimmed(statement)
  if (text.length < MIN_STATEMENT_CHARS || !CATEGORIES.includes(category) || !CONFIDENCES.includes(confidence)) {
    return null
  }
  return {
    statement: text,
    category: category as MemoryCategory,
    confidence: confidence as MemoryConfidence,
    evidence: typeof evidence === 'string' ? evidence : '',
  }
}

/** Two statements are one when only case, punctuation and spacing tell them apart, in whatever script. */
function normalise(statement: string): string {
  return statement
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{N} ]/gu, '')
    .replace(/ +/g, ' ')
    .trim()
}
