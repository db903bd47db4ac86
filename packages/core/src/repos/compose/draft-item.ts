import { type ComposeAddress, parseComposeAddresses } from './compose-addresses.ts'

/** The Drafter writes replies, the Chaser nudges. */
export type DraftKind = 'reply' | 'nudge'

/** Still work for the user: a draft that was agreed with waits to be sent. */
export type LiveDraftState = 'pending' | 'editing' | 'approved'

export type DraftState = LiveDraftState | 'sent' | 'discarded'

export interface DraftRow {
  readonly id: string
  readonly thread_id: string
  readonly kind: DraftKind
  readonly to_json: string
  readonly subject: string | null
  readonly body_text: string
  readonly intent: string | null
  readonly state: DraftState
  readonly action_id: string | null
  readonly created_at: string
  readonly updated_at: string
}

export interface LiveDraftRow extends DraftRow {
  /** 1 for a `STALE_DRAFT`. */
  readonly stale: number
  readonly confidence: number | null
}

export interface DraftItem {
  readonly id: string
  readonly threadId: string
  readonly kind: DraftKind
  readonly threadSubject: string | null
  readonly to: readonly ComposeAddress[]
  readonly subject: string | null
  readonly bodyText: string
  /** What the draft sets out to do, in one line of the agent's. */
  readonly intent: string | null
  readonly state: DraftState
  readonly createdAt: string
  readonly updatedAt: string
  readonly actionId: string | null
  readonly edited: boolean
  readonly stale: boolean
  readonly confidence: number | null
}

const LIVE_STATES: readonly string[] = ['pending', 'editing', 'approved'] satisfies LiveDraftState[]

/** `isLive`, for queries on the table `draft`. */
export const LIVE_DRAFT = `draft.state IN ('pending', 'editing', 'approved')`

/** The newest live one of a thread, as a reply and a nudge can both stand on it. */
export const NEWEST_LIVE_DRAFT = `(
  SELECT rowid FROM draft
   WHERE draft.thread_id = thread.id AND ${LIVE_DRAFT}
   ORDER BY draft.created_at DESC, draft.rowid DESC
   LIMIT 1
)`

/**
 * Such a mail was written after the draft was last touched. That can have been before, if the mail came here only later: then it
 * is newer than all that the others had written by then.
 */
export const overtakenBy = (isSuch: string) => `
  EXISTS (
    SELECT 1 FROM message
     WHERE message.thread_id = draft.thread_id AND message.deleted_at IS NULL
       AND message.received_at > min(draft.updated_at, coalesce((
         SELECT max(known.received_at) FROM message AS known
          WHERE known.thread_id = draft.thread_id AND known.is_from_me = 0 AND known.ingested_at <= draft.updated_at
       ), draft.updated_at))
       AND (message.received_at > draft.updated_at OR message.ingested_at > draft.updated_at)
       AND ${isSuch}
  )`

/** Somebody else has written on the thread since. */
export const STALE_DRAFT = overtakenBy('message.is_from_me = 0')

export function isLive(state: string): state is LiveDraftState {
  return LIVE_STATES.includes(state)
}

/** Without the thread's subject when the row was read without it. */
export function toDraftItem(row: LiveDraftRow & { readonly thread_subject?: string | null }): DraftItem {
  return {
    id: row.id,
    threadId: row.thread_id,
    kind: row.kind,
    threadSubject: row.thread_subject?.trim() || null,
    to: parseComposeAddresses(row.to_json),
    subject: row.subject,
    bodyText: row.body_text,
    intent: row.intent,
    state: row.state,
    createdAt: row.created_at,
    updatedAt: row.updated_at,
    actionId: row.action_id,
    edited: row.state === 'editing',
    stale: row.stale === 1,
    confidence: row.confidence,
  }
}
