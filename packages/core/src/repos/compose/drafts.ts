import { randomUUID } from 'node:crypto'
import type { Db } from '../../db/store.ts'
import { countThreadsWithWork, threadsWithWork } from '../agents/agent-work.ts'
import { ScanRepo, unscanned } from '../agents/scans.ts'
import type { ComposeAddress } from './compose-addresses.ts'
import {
  type DraftItem,
  type DraftKind,
  type DraftRow,
  type DraftState,
  isLive,
  LIVE_DRAFT,
  type LiveDraftRow,
  type LiveDraftState,
  STALE_DRAFT,
  toDraftItem,
} from './draft-item.ts'
import { discardUntouchedCopy, reopenDiscardedCopy, type SendProgress, sendProgress } from './draft-twins.ts'

export interface NewDraft {
  readonly threadId: string
  readonly kind?: DraftKind
  readonly to: readonly ComposeAddress[]
  readonly subject?: string
  readonly bodyText: string
  readonly intent?: string
  readonly actionId?: string
}

export interface DraftCounts {
  readonly pending: number
  readonly editing: number
  readonly approved: number
  readonly discarded: number
  readonly live: number
  readonly replies: number
  readonly nudges: number
}

/** The thread is still on the user's screens. A snoozed one is: an approved reply on it waits like any other. */
const ON_A_LIVE_THREAD = `thread.hidden_at IS NULL AND thread.status <> 'completed'`

/** The thread wants an answer, and has neither been read by the Drafter nor been answered by it. */
const WAITING_FOR_THE_DRAFTER = `
  category IN ('needs_decision', 'needs_reply') AND ${unscanned('drafter', 'thread')}
  AND NOT EXISTS (SELECT 1 FROM draft WHERE draft.thread_id = thread.id AND draft.kind = 'reply' AND ${LIVE_DRAFT})`

const UNDO_REFUSED: Record<SendProgress, string> = {
  sent: "This draft was already sent, so it can't be undone.",
  sending: "This draft is being sent, so it can't be undone.",
  unknown: "This draft may already have been sent, so it can't be undone.",
}

/**
 * The replies and nudges that agents wrote for the user to review, at most one live draft of a kind on a thread.
 * Nothing here sends them. A discarded one stays: what the user threw away tells how well the agents write.
 */
export class DraftRepo {
  readonly #db: Db
  readonly #scans: ScanRepo

  constructor(db: Db) {
    this.#db = db
    this.#scans = new ScanRepo(db)
  }

  /** Takes the place of the thread's live draft of the same kind. */
  create({ threadId, kind = 'reply', to, subject, bodyText, intent, actionId }: NewDraft): string {
    const body = mustHaveText(bodyText)
    if (!threadId) throw new Error('A draft must reference the thread it replies to.')
    const replace = this.#db.prepare(`
      UPDATE draft SET state = 'discarded', updated_at = ? WHERE thread_id = ? AND kind = ? AND ${LIVE_DRAFT}
    `)
    const insert = this.#db.prepare(`
      INSERT INTO draft (id, thread_id, kind, to_json, subject, body_text, intent, action_id, created_at, updated_at)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)
    `)
    const id = randomUUID()
    const now = new Date().toISOString()
    this.#db.transaction(() => {
      replace.run(now, threadId, kind)
      insert.run(
        id,
        threadId,
        kind,
        JSON.stringify(to),
        subject ?? null,
        body,
        intent ?? null,
        actionId ?? null,
        now,
        now,
      )
    })()
    return id
  }

  /** The journal entry can only be written after the draft that it names. */
  setActionId(id: string, actionId: string): void {
    this.#db.prepare('UPDATE draft SET action_id = ? WHERE id = ?').run(actionId, id)
  }

  byId(id: string): DraftRow | null {
    return this.#db.prepare<[string], DraftRow>('SELECT * FROM draft WHERE id = ?').get(id) ?? null
  }

  liveFor(threadId: string, kind: DraftKind = 'reply'): DraftRow | null {
    const live = this.#db.prepare<[string, DraftKind], DraftRow>(`
      SELECT * FROM draft
       WHERE thread_id = ? AND kind = ? AND ${LIVE_DRAFT}
       ORDER BY created_at DESC, rowid DESC
       LIMIT 1
    `)
    return live.get(threadId, kind) ?? null
  }

  /** A nudge before a reply, whatever has become of the thread. */
  liveOnThread(threadId: string): LiveDraftRow[] {
    const live = this.#db.prepare<[string], LiveDraftRow>(`
      SELECT draft.*, ${STALE_DRAFT} AS stale, action.confidence
        FROM draft LEFT JOIN action ON action.id = draft.action_id
       WHERE draft.thread_id = ? AND ${LIVE_DRAFT}
       ORDER BY draft.kind, draft.created_at DESC, draft.rowid DESC
    `)
    return live.all(threadId)
  }

  /** The newest first. */
  live(limit = 100): DraftItem[] {
    const live = this.#db.prepare<[number], LiveDraftRow & { readonly thread_subject: string | null }>(`
      SELECT draft.*, thread.subject AS thread_subject, ${STALE_DRAFT} AS stale, action.confidence
        FROM draft
        JOIN thread ON thread.id = draft.thread_id
        LEFT JOIN action ON action.id = draft.action_id
       WHERE ${LIVE_DRAFT} AND ${ON_A_LIVE_THREAD}
       ORDER BY draft.created_at DESC, draft.rowid DESC
       LIMIT ?
    `)
    return live.all(limit).map(toDraftItem)
  }

  /** What the composer doesn't know yet, the oldest first, so that of two on a thread the newer one stays. */
  withoutCopy(): (DraftItem & { readonly accountId: string })[] {
    const uncopied = this.#db.prepare<
      [],
      LiveDraftRow & { readonly thread_subject: string | null; readonly account_id: string }
    >(`
      SELECT draft.*, thread.subject AS thread_subject, thread.account_id, ${STALE_DRAFT} AS stale, NULL AS confidence
        FROM draft JOIN thread ON thread.id = draft.thread_id
       WHERE ${LIVE_DRAFT} AND NOT EXISTS (SELECT 1 FROM compose_draft WHERE compose_draft.id = draft.id)
       ORDER BY draft.created_at, draft.rowid
    `)
    return uncopied.all().map((row) => ({ ...toDraftItem(row), accountId: row.account_id }))
  }

  /** Of the drafts that `live` lists, and of those discarded on the same threads. */
  counts(): DraftCounts {
    const counts = this.#db.prepare<[], DraftCounts>(`
      SELECT count(*) FILTER (WHERE draft.state = 'pending') AS pending,
             count(*) FILTER (WHERE draft.state = 'editing') AS editing,
             count(*) FILTER (WHERE draft.state = 'approved') AS approved,
             count(*) FILTER (WHERE draft.state = 'discarded') AS discarded,
             count(*) FILTER (WHERE ${LIVE_DRAFT}) AS live,
             count(*) FILTER (WHERE ${LIVE_DRAFT} AND draft.kind = 'reply') AS replies,
             count(*) FILTER (WHERE ${LIVE_DRAFT} AND draft.kind = 'nudge') AS nudges
        FROM draft JOIN thread ON thread.id = draft.thread_id
       WHERE ${ON_A_LIVE_THREAD}
    `)
    return counts.get() as DraftCounts // an aggregate always has its one row
  }

  /** As `counts` has it, without a look at all that was ever discarded. */
  approvedCount(): number {
    const count = this.#db.prepare<[], number>(`
      SELECT count(*) FROM draft JOIN thread ON thread.id = draft.thread_id
       WHERE draft.state = 'approved' AND ${ON_A_LIVE_THREAD}
    `)
    return count.pluck().get() ?? 0
  }

  /** Records that the user agrees. Returns null when there is nothing to agree with. */
  approve(id: string): { previousState: LiveDraftState } | null {
    const draft = this.byId(id)
    if (!draft || !isLive(draft.state) || draft.state === 'approved') return null
    this.setState(id, 'approved')
    return { previousState: draft.state }
  }

  /** Returns null when the draft is no longer live. */
  discard(id: string): { previousState: LiveDraftState } | null {
    const draft = this.byId(id)
    if (!draft || !isLive(draft.state)) return null
    this.setState(id, 'discarded')
    return { previousState: draft.state }
  }

  /** Returns what it replaced, or null when that was the same or the draft is no longer live. */
  edit(id: string, bodyText: string): { previousBody: string; previousState: LiveDraftState } | null {
    const draft = this.byId(id)
    if (!draft || !isLive(draft.state)) return null
    const body = mustHaveText(bodyText)
    if (body === draft.body_text) return null
    this.#db
      .prepare(`UPDATE draft SET body_text = ?, state = 'editing', updated_at = ? WHERE id = ?`)
      .run(body, new Date().toISOString(), id)
    return { previousBody: draft.body_text, previousState: draft.state }
  }

  /** Whatever the state was. For a draft that the provider has accepted; an undo has its own ways, which can refuse. */
  setState(id: string, state: DraftState): void {
    this.#db.prepare('UPDATE draft SET state = ?, updated_at = ? WHERE id = ?').run(state, new Date().toISOString(), id)
  }

  /** Undoes an agent's writing. */
  remove(id: string): void {
    const draft = this.byId(id)
    if (!draft) return
    const progress = sendProgress(this.#db, id)
    if (progress) throw new Error(writingUndoRefused(draft.kind, progress))
    this.#db.transaction(() => {
      this.#db.prepare('DELETE FROM draft WHERE id = ?').run(id)
      discardUntouchedCopy(this.#db, id, new Date().toISOString())
    })()
  }

  /** Undoes an edit. */
  restore(id: string, bodyText: string, state: LiveDraftState): void {
    this.#mustBeLive(id)
    this.#db
      .prepare(`UPDATE draft SET body_text = ?, state = ?, updated_at = ? WHERE id = ?`)
      .run(bodyText, state, new Date().toISOString(), id)
  }

  /** Undoes an approval. */
  restoreUnsent(id: string, state: LiveDraftState): void {
    this.#mustBeLive(id)
    this.setState(id, state)
  }

  /** Undoes a discard. */
  restoreState(id: string, state: DraftState): void {
    this.#mustNotBeOut(id)
    if (isLive(state)) this.restoreDiscarded(id, state)
  }

  /**
   * Brings a discarded draft back, unless its copy in the composer went out or may have. A newer draft that waits on the
   * thread is never discarded for it. Returns whether it came back.
   */
  restoreDiscarded(id: string, state: LiveDraftState): boolean {
    const draft = this.byId(id)
    if (draft?.state !== 'discarded') return false
    if (this.liveFor(draft.thread_id, draft.kind)) {
      throw new Error(
        `A newer ${draft.kind} on this thread is already waiting for you. Discard that one first, then undo this again.`,
      )
    }
    if (sendProgress(this.#db, id)) return false
    this.#db.transaction(() => {
      this.setState(id, state)
      reopenDiscardedCopy(this.#db, id, new Date().toISOString())
    })()
    return true
  }

  /** The Drafter's queue. */
  pendingThreads(limit = 25): { id: string; subject: string | null }[] {
    return threadsWithWork(this.#db, WAITING_FOR_THE_DRAFTER, limit)
  }

  pendingCount(): number {
    return countThreadsWithWork(this.#db, WAITING_FOR_THE_DRAFTER)
  }

  /** The user has thrown away the reply to what the thread says now. */
  isReplyUnwanted(threadId: string): boolean {
    const discarded = this.#db.prepare(`
      SELECT 1 FROM draft JOIN classification USING (thread_id)
       WHERE thread_id = ? AND draft.kind = 'reply' AND draft.state = 'discarded' AND superseded_by IS NULL
         AND draft.updated_at > classification.created_at
    `)
    return discarded.get(threadId) !== undefined
  }

  /** The Drafter has read the thread, whether it wrote or not. */
  markScanned(threadId: string, at = new Date()): void {
    this.#scans.mark('drafter', threadId, at)
  }

  /** The user wants another try. */
  clearScanned(threadId: string): void {
    this.#scans.clear('drafter', threadId)
  }

  #mustNotBeOut(id: string): void {
    const progress = sendProgress(this.#db, id)
    if (progress) throw new Error(UNDO_REFUSED[progress])
  }

  /** For undoing what was done to a live draft. One that is no longer there needs no undoing. */
  #mustBeLive(id: string): void {
    this.#mustNotBeOut(id)
    const draft = this.byId(id)
    if (draft?.state !== 'discarded') return
    const newer = this.liveFor(draft.thread_id, draft.kind)
    throw new Error(
      newer
        ? "A newer draft replaced this one, so it can't be undone."
        : "This draft was discarded, so it can't be undone.",
    )
  }
}

function mustHaveText(bodyText: string): string {
  const body = bodyText.trim()
  if (body === '') throw new Error('A draft needs a body.')
  return body
}

function writingUndoRefused(kind: DraftKind, progress: SendProgress): string {
  const state = { sent: 'has been sent', sending: 'is being sent', unknown: 'may already have been sent' }[progress]
  return `This ${kind} ${state}, so writing it cannot be undone.`
}
