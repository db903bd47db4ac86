import { addDays, localDay, startOfDay } from '@tolvane/core/days.ts'
import type { Db } from '@tolvane/core/db/store.ts'
import type { Journal } from '@tolvane/core/journal.ts'
import { BriefRepo, type StoredBrief } from '@tolvane/core/repos/agents/briefs.ts'
import type { TriageCategory } from '@tolvane/core/repos/agents/classification.ts'
import { type QueueRow, TriageRepo } from '@tolvane/core/repos/agents/triage.ts'
import { ComposeRepo } from '@tolvane/core/repos/compose/compose.ts'
import { DraftRepo } from '@tolvane/core/repos/compose/drafts.ts'
import type { Profile } from '@tolvane/core/repos/settings/profile.ts'
import type { ProviderAdapter } from '@tolvane/providers/provider.ts'
import { trimmed } from '../pass/answer-fields.ts'
import {
  type BriefCard,
  type BriefTile,
  briefCards,
  briefTiles,
  DECISIONS_TILE,
  type DecisionsNote,
} from './brief-tiles.ts'
import { BRIEF_NARRATIVE_SCHEMA, type BriefQueue, renderQueue, systemFor } from './briefer-prompt.ts'

export interface BrieferOptions {
  readonly db: Db
  readonly journal: Journal
  readonly provider: ProviderAdapter
  /** Asked for each brief. */
  readonly profile: () => Profile
  readonly now?: () => Date
}

export interface Brief {
  readonly forDate: string
  readonly narrative: string
  readonly tiles: readonly BriefTile[]
  readonly cards: readonly BriefCard[]
  readonly messagesRead: number
  readonly generatedAt: string
  /** Mail that came in after the queue was read for it. */
  readonly newerMessages: number
  readonly costCents: number | null
}

/** What is stored beside the narrative. An old brief may have none of it. */
interface StoredTiles {
  readonly tiles?: readonly BriefTile[]
  readonly costCents?: number | null
  readonly snapshotAt?: string
}

const QUEUE_ROWS = 60
const MAX_NOTE_CHARS = 40

/**
 * Writes what today needs from the user, out of what the Reviewer has judged: it reads no mail itself, so it says the same
 * as Triage.
 */
export class Briefer {
  readonly #options: BrieferOptions
  readonly #briefs: BriefRepo
  readonly #triage: TriageRepo
  readonly #drafts: DraftRepo
  readonly #compose: ComposeRepo
  readonly #now: () => Date
  #writing: { readonly forDate: string; readonly brief: Promise<Brief | null> } | undefined

  constructor(options: BrieferOptions) {
    this.#options = options
    this.#briefs = new BriefRepo(options.db)
    this.#triage = new TriageRepo(options.db)
    this.#drafts = new DraftRepo(options.db)
    this.#compose = new ComposeRepo(options.db)
    this.#now = options.now ?? (() => new Date())
  }

  /** The day's brief with the numbers of this moment, or null when none was written. */
  get(day: string): Brief | null {
    const stored = this.#briefs.forDay(day)
    return stored && this.#toBrief(stored)
  }

  /**
   * Takes the place of the day's earlier brief. Null: nothing has been judged, so there is nothing to tell. Whoever asks while
   * it is being written gets that one: each costs a call.
   */
  generate(forDate = localDay(this.#now())): Promise<Brief | null> {
    if (this.#writing?.forDate === forDate) return this.#writing.brief
    const brief = this.#write(forDate).finally(() => {
      this.#writing = undefined
    })
    this.#writing = { forDate, brief }
    return brief
  }

  async #write(forDate: string): Promise<Brief | null> {
    const { db, journal, provider, profile } = this.#options
    const snapshotAt = this.#now().toISOString()
    const rows = this.#queue()
    if (rows.length === 0) return null
    const queue = sections(rows)
    const totals = this.#triage.counts(localDay(this.#now()))
    const messagesRead = this.#briefs.messagesReceivedSince(startOfDay(addDays(forDate, -1)).toISOString())
    const answer = await provider.complete({
      system: systemFor(profile()),
      messages: [{ role: 'user', content: renderQueue(queue, totals, messagesRead, this.#now()) }],
      schema: BRIEF_NARRATIVE_SCHEMA,
      schemaName: 'write_brief',
      maxTokens: 1400,
      cachePrefix: true,
    })
    const { narrative, note } = readNarrative(answer.value)
    const now = this.#now()
    const tiles = this.#tiles(now, note)
    const tilesJson = JSON.stringify({ tiles, costCents: answer.costCents, snapshotAt } satisfies StoredTiles)
    const stored = { forDate, narrative, tilesJson, messagesRead, generatedAt: now.toISOString() }
    db.transaction(() => {
      this.#briefs.save(stored)
      journal.record({
        agent: 'system',
        type: 'brief',
        targetKind: 'thread',
        targetId: forDate,
        summary: `Built the brief for ${forDate} from ${messagesRead} messages read overnight`,
        payload: {
          decisions: queue.decisions.length,
          replies: queue.replies.length,
          waiting: queue.waiting.length,
          held: queue.held.length,
          model: answer.model,
        },
        reversible: false,
      })
    })()
    return this.#toBrief(stored)
  }

  #queue(category?: TriageCategory): QueueRow[] {
    return this.#triage.queue({ category, today: localDay(this.#now()), limit: QUEUE_ROWS })
  }

  #tiles(now: Date, note?: DecisionsNote): BriefTile[] {
    // The tile leads to the composer's drafts. Among them are the user's own, and those on threads that are done.
    const drafts = { live: this.#compose.counts().live, approved: this.#drafts.approvedCount() }
    return briefTiles(this.#triage, drafts, now, note)
  }

  /** The words are as old as they are. Everything else is of this moment. */
  #toBrief({ tilesJson, ...brief }: StoredBrief): Brief {
    const { tiles, costCents = null, snapshotAt = brief.generatedAt }: StoredTiles = JSON.parse(tilesJson)
    const decisions = tiles?.find(({ label }) => label === DECISIONS_TILE)
    return {
      ...brief,
      tiles: this.#tiles(this.#now(), decisions),
      cards: briefCards(this.#queue(), this.#queue('needs_decision')),
      newerMessages: this.#briefs.messagesStoredAfter(snapshotAt),
      costCents,
    }
  }
}

function sections(rows: readonly QueueRow[]): BriefQueue {
  const judged = (category: QueueRow['category']) => rows.filter((row) => row.category === category && !row.held)
  return {
    decisions: judged('needs_decision'),
    replies: judged('needs_reply'),
    waiting: judged('waiting'),
    held: rows.filter(({ held }) => held),
  }
}

function readNarrative(value: unknown): { narrative: string; note?: DecisionsNote } {
  const given = (value ?? {}) as { readonly narrative?: unknown; readonly decisions_note?: unknown }
  const narrative = trimmed(given.narrative)
  if (narrative === '') throw new Error('The brief provider returned no narrative.')
  const note = given.decisions_note
  return typeof note === 'string' && note.length <= MAX_NOTE_CHARS ? { narrative, note: { note } } : { narrative }
}
