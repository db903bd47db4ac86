import type { IsoTime } from './values.ts'

export type MemoryCategory = 'preference' | 'person' | 'vendor' | 'precedent'

export interface MemoryItem {
  readonly id: string
  readonly statement: string
  readonly category: MemoryCategory
  /** Where it came from, in words. */
  readonly source: string
  readonly confidence: 'low' | 'medium' | 'high'
  readonly confirmed: boolean
  readonly lastUsedAt?: IsoTime
  readonly useCount: number
}

export interface MemoryCounts {
  readonly total: number
  readonly unconfirmed: number
  readonly byCategory: Readonly<Record<MemoryCategory, number>>
}

/** A standing rule that every agent follows. */
export interface RuleItem {
  readonly id: string
  readonly text: string
  /** It came from a verdict "wrong". */
  readonly fromFeedback: boolean
  readonly createdAt: IsoTime
}

/** The Learner reads the sent mail of the past: all of it in one batch, or one request after the other. */
export interface BackfillState {
  /** "paused": the usage limit is spent. What was found so far is kept, and the run goes on when asked. */
  readonly phase: 'idle' | 'submitted' | 'processing' | 'ingesting' | 'done' | 'failed' | 'paused'
  readonly requests?: number
  readonly succeeded?: number
  readonly processing?: number
  readonly errored?: number
  readonly entriesFound?: number
  readonly messagesRead?: number
  readonly submittedAt?: IsoTime
  readonly error?: string
  /** Null when the run's cost isn't counted, absent until it is known. */
  readonly costCents?: number | null
  /** Sent messages that there are to learn from. */
  readonly availableMessages: number
  readonly oldestSentAt?: IsoTime
  readonly canBatch: boolean
  /** Without a batch: how many messages there are to read, and how many have been read. */
  readonly total?: number
  readonly cursor?: number
}
