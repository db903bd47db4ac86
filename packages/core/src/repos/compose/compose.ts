import { randomUUID } from 'node:crypto'
import type { Db } from '../../db/store.ts'
import type { ComposeMode } from '../../mail-source.ts'
import { type ComposeAddress, normaliseAddresses } from './compose-addresses.ts'
import { type ComposeAttachmentInput, ComposeAttachments } from './compose-attachments.ts'
import {
  type ComposeDraft,
  type ComposeDraftRow,
  type ComposeOrigin,
  LIVE_COMPOSE_DRAFT,
  toComposeDraft,
  validateSendable,
} from './compose-draft.ts'
import { mirrorLegacy } from './draft-twins.ts'
import { countAnswers } from './nudges.ts'
import { takeUpWithdrawn } from './withdrawn-drafts.ts'

/** How long a send can still be undone. */
export const SEND_UNDO_MS = 5_000

/** Why a send was called off without the user's Undo: it needs a window in which it can be undone. */
export const CLOSED_BEFORE_SENT =
  'TolvaneMail was closed before this message left, so send it again if it should still go out.'

const CLOSED_BEFORE_QUEUED =
  'The window was closed before this message was ready to leave. Check its files and send it again.'

/** Follows the reason of a doubt. */
const RETRY_STAYED = ' The last retry did not leave'

/** On its way, a draft has an error only if an earlier try may have delivered it. Then the user has to settle that again. */
const NEVER_LEFT = `
  state = iif(last_error IS NULL, 'editing', 'send_unknown'),
  last_error = iif(last_error IS NULL, @reason, last_error || @retryStayed),
  send_not_before = NULL, revision = revision + 1, updated_at = @now`

const WITHDRAWN =
  'This draft was withdrawn, because its conversation or its task has changed. Send it again if it should still go out.'

const STALE_FOR_FILES = 'This draft changed in another window. Reload it before adding attachments.'

export interface CreateComposeDraft {
  readonly accountId: string
  readonly mode: ComposeMode
  readonly threadId?: string
  readonly sourceMessageId?: string
  readonly origin?: ComposeOrigin
  readonly originActionId?: string
  readonly to?: readonly ComposeAddress[]
  readonly cc?: readonly ComposeAddress[]
  readonly bcc?: readonly ComposeAddress[]
  readonly subject?: string
  readonly bodyText?: string
}

/** A draft that an agent wrote. The composer's copy keeps its id, by which the two stay together. */
export interface AgentDraftImport extends CreateComposeDraft {
  readonly id: string
  readonly threadId: string
  readonly mode: 'reply' | 'nudge'
  readonly origin: 'drafter' | 'chaser'
  readonly createdAt: string
  readonly updatedAt: string
}

/** What is left out stays as it is. */
export interface ComposePatch {
  readonly to?: readonly ComposeAddress[]
  readonly cc?: readonly ComposeAddress[]
  readonly bcc?: readonly ComposeAddress[]
  readonly subject?: string
  readonly bodyText?: string
  readonly includeOriginalAttachments?: boolean
}

export interface ComposeCounts {
  /** An agent's, not yet touched by the user. */
  readonly pending: number
  /** The user's own, and those that the user has rewritten. */
  readonly editing: number
  readonly discarded: number
  /** Neither sent nor discarded. */
  readonly live: number
  readonly replies: number
  readonly nudges: number
}

/**
 * The drafts of the one composer, whoever wrote their first words, on their way to the mailbox. What is sent is the
 * stored draft. Every change raises its revision, and a write that was decided on an older one is refused.
 */
export class ComposeRepo {
  readonly #db: Db
  readonly #attachments: ComposeAttachments

  constructor(db: Db) {
    this.#db = db
    this.#attachments = new ComposeAttachments(db)
  }

  create(draft: CreateComposeDraft): ComposeDraft {
    if (!draft.accountId) throw new Error('A draft must belong to a mailbox.')
    const now = new Date().toISOString()
    return this.#insert({ ...draft, id: randomUUID(), createdAt: now, updatedAt: now })
  }

  /**
   * Brings an agent's draft into the composer, once. It takes the place of the agent's earlier one on the thread, unless
   * the user has put words of their own into that: agents write without being asked, and must not throw those away.
   */
  importLegacy(draft: AgentDraftImport): ComposeDraft {
    const replace = this.#db.prepare(`
      UPDATE compose_draft SET state = 'discarded', revision = revision + 1, updated_at = ?
       WHERE thread_id = ? AND mode = ? AND origin = ? AND state = 'editing' AND revised = 0
    `)
    return this.#db.transaction(() => {
      const imported = this.byId(draft.id)
      if (imported) return imported
      replace.run(draft.updatedAt, draft.threadId, draft.mode, draft.origin)
      return this.#insert(draft)
    })()
  }

  byId(id: string): ComposeDraft | null {
    const row = this.#row(id)
    return row ? this.#toDraft(row) : null
  }

  mustById(id: string): ComposeDraft {
    const draft = this.byId(id)
    if (!draft) throw new Error('That draft no longer exists.')
    return draft
  }

  /** What is neither sent nor discarded, the latest change first. */
  live(limit = 200): ComposeDraft[] {
    const live = this.#db.prepare<[number], ComposeDraftRow>(`
      SELECT * FROM compose_draft
       WHERE ${LIVE_COMPOSE_DRAFT}
       ORDER BY updated_at DESC, rowid DESC
       LIMIT ?
    `)
    return live.all(Math.min(Math.max(limit, 1), 1000)).map((row) => this.#toDraft(row))
  }

  liveForThread(threadId: string): ComposeDraft[] {
    const live = this.#db.prepare<[string], ComposeDraftRow>(`
      SELECT * FROM compose_draft
       WHERE thread_id = ? AND ${LIVE_COMPOSE_DRAFT}
       ORDER BY updated_at DESC, rowid DESC
    `)
    return live.all(threadId).map((row) => this.#toDraft(row))
  }

  /** Whether any mail is on its way out, or about to be. */
  hasOutgoing(): boolean {
    const outgoing = this.#db.prepare(`SELECT 1 FROM compose_draft WHERE state IN ('queued', 'sending') LIMIT 1`)
    return outgoing.get() !== undefined
  }

  counts(): ComposeCounts {
    const counts = this.#db.prepare<[], ComposeCounts>(`
      SELECT count(*) FILTER (WHERE state = 'editing' AND origin <> 'human' AND revised = 0) AS pending,
             count(*) FILTER (WHERE ${LIVE_COMPOSE_DRAFT} AND (origin = 'human' OR revised = 1)) AS editing,
             count(*) FILTER (WHERE state = 'discarded') AS discarded,
             count(*) FILTER (WHERE ${LIVE_COMPOSE_DRAFT}) AS live,
             count(*) FILTER (WHERE ${LIVE_COMPOSE_DRAFT} AND mode <> 'nudge') AS replies,
             count(*) FILTER (WHERE ${LIVE_COMPOSE_DRAFT} AND mode = 'nudge') AS nudges
        FROM compose_draft
    `)
    return counts.get() as ComposeCounts // an aggregate always has its one row
  }

  /** A change takes a draft that waits to be sent, or may have been sent, back to editing. */
  save(id: string, expectedRevision: number, patch: ComposePatch): ComposeDraft {
    const staleRefusal = 'This draft changed in another window. Reload it before editing.'
    takeUpWithdrawn(this.#db, id, expectedRevision)
    const row = this.#row(id)
    if (!row || row.state === 'sent' || row.state === 'discarded') {
      throw new Error('That draft can no longer be edited.')
    }
    if (row.revision !== expectedRevision) throw new Error(staleRefusal)
    if (row.state === 'sending') throw new Error('This draft is currently being sent.')

    const edited = editedColumns(row, patch)
    if (Object.entries(edited).every(([column, value]) => row[column as keyof typeof edited] === value)) {
      return this.#toDraft(row)
    }
    const save = this.#db.prepare(`
      UPDATE compose_draft
         SET to_json = @to_json, cc_json = @cc_json, bcc_json = @bcc_json, subject = @subject, body_text = @body_text,
             include_original_attachments = @include_original_attachments, revised = 1, state = 'editing',
             send_not_before = NULL, send_attempt_id = NULL, last_error = NULL,
             revision = revision + 1, updated_at = @now
       WHERE id = @id AND revision = @expectedRevision
    `)
    mustChange(save.run({ ...edited, id, expectedRevision, now: new Date().toISOString() }), staleRefusal)
    return this.mustById(id)
  }

  /** Refuses files of that size together, as `addAttachments` would, before anybody has read them. */
  mustHaveRoom(id: string, expectedRevision: number, sizeBytes: number): void {
    this.#openForAttachments(id, expectedRevision, STALE_FOR_FILES)
    this.#attachments.mustHaveRoom(id, sizeBytes)
  }

  addAttachments(id: string, expectedRevision: number, files: readonly ComposeAttachmentInput[]): ComposeDraft {
    const draft = this.#openForAttachments(id, expectedRevision, STALE_FOR_FILES)
    return this.#changeAttachments(draft, () => this.#attachments.add(id, files))
  }

  removeAttachment(id: string, attachmentId: string, expectedRevision: number): ComposeDraft {
    const draft = this.#openForAttachments(id, expectedRevision)
    return this.#changeAttachments(draft, () => this.#attachments.remove(id, attachmentId))
  }

  removeForwardedAttachments(id: string, expectedRevision: number): ComposeDraft {
    const draft = this.#openForAttachments(id, expectedRevision)
    if (!draft.attachments.some(({ source }) => source === 'forwarded')) return draft
    return this.#changeAttachments(draft, () => this.#attachments.removeForwarded(id))
  }

  /** The very bytes that were added, or null when they are no longer stored. */
  attachmentContent(id: string, attachmentId: string): Uint8Array | null {
    return this.#attachments.content(id, attachmentId)
  }

  /** Lets the draft be sent as it is stored now, once the time for second thoughts is over. */
  queueSend(id: string, expectedRevision: number, now = Date.now()): ComposeDraft {
    const staleRefusal = 'This draft changed in another window. Reload it before sending.'
    if (takeUpWithdrawn(this.#db, id, expectedRevision)) throw new Error(WITHDRAWN)
    const draft = this.mustById(id)
    if (draft.revision !== expectedRevision) throw new Error(staleRefusal)
    if (draft.state !== 'editing' && draft.state !== 'send_unknown') {
      throw new Error('Only an editable or deliberately retried draft can be sent.')
    }
    validateSendable(draft)
    for (const attachment of draft.attachments) this.#attachments.content(id, attachment.id) // refuses damaged bytes now

    const queue = this.#db.prepare(`
      UPDATE compose_draft
         SET state = 'queued', send_not_before = ?, last_error = ?, revision = revision + 1, updated_at = ?
       WHERE id = ? AND revision = ?
    `)
    const notBefore = new Date(now + SEND_UNDO_MS).toISOString()
    const doubt = draft.state === 'send_unknown' ? (draft.lastError?.split(RETRY_STAYED)[0] ?? '') : null
    mustChange(queue.run(notBefore, doubt, new Date(now).toISOString(), id, expectedRevision), staleRefusal)
    return this.mustById(id)
  }

  /** Undoes a send in time. Too late, it gives the draft as it is. `reason` is for one that the user did not undo. */
  cancelQueued(id: string, reason: string | null = null): ComposeDraft {
    const cancel = this.#db.prepare(`UPDATE compose_draft SET ${NEVER_LEFT} WHERE id = @id AND state = 'queued'`)
    cancel.run({ id, reason, retryStayed: `${RETRY_STAYED}.`, now: new Date().toISOString() })
    return this.mustById(id)
  }

  /** For a send that was asked for too late to be queued. What it still waits for is refused then. */
  markNeverQueued(id: string): void {
    const mark = this.#db.prepare(`
      UPDATE compose_draft SET last_error = ?, revision = revision + 1, updated_at = ? WHERE id = ? AND state = 'editing'
    `)
    mark.run(CLOSED_BEFORE_QUEUED, new Date().toISOString(), id)
  }

  /**
   * Hands a queued draft whose time has come to one sender, with the id under which this attempt must be made. While the
   * attempt before it is in doubt, that is the same one, so that the mail is found whichever of them has delivered it.
   */
  claimSend(id: string, now = Date.now()): ComposeDraft {
    const { state, sendNotBefore } = this.mustById(id)
    const claimedAt = new Date(now).toISOString()
    if (state !== 'queued' || sendNotBefore === null || sendNotBefore > claimedAt) {
      throw new Error('That draft is not ready to send.')
    }
    const claim = this.#db.prepare(`
      UPDATE compose_draft
         SET state = 'sending', send_attempt_id = iif(last_error IS NULL, ?, send_attempt_id), send_not_before = NULL,
             revision = revision + 1, updated_at = ?
       WHERE id = ? AND state = 'queued'
    `)
    mustChange(claim.run(randomUUID(), claimedAt, id), 'That draft is already being handled.')
    return this.mustById(id)
  }

  /**
   * The provider's draft, from which this attempt sends the mail. Every later one has to take the same: it can leave only
   * once, whatever became of this one. Null when the next is to be another mail: then no try is in doubt any more.
   */
  keepRemoteDraft(id: string, attemptId: string | null, remoteDraft: string | null): void {
    const keep = this.#db.prepare(`
      UPDATE compose_draft
         SET provider_message_id = @remoteDraft, last_error = iif(@remoteDraft IS NULL, NULL, last_error)
       WHERE id = @id AND state = 'sending' AND send_attempt_id IS @attemptId
    `)
    keep.run({ id, attemptId, remoteDraft })
  }

  /**
   * Settles the attempt that it names. The user may have started another meanwhile, of which this says nothing: then
   * the draft is given as it is. Keep the attachments until the mail was seen in Sent.
   */
  markSent(id: string, attemptId: string | null, providerMessageId?: string, purgeAttachments = true): ComposeDraft {
    const settle = this.#db.prepare(`
      UPDATE compose_draft
         SET state = 'sent', provider_message_id = @providerMessageId, last_error = NULL, sent_at = @now,
             revision = revision + 1, updated_at = @now
       WHERE id = @id AND state IN ('sending', 'send_unknown') AND send_attempt_id IS @attemptId
    `)
    const now = new Date().toISOString()
    this.#db.transaction(() => {
      const settled = settle.run({ id, attemptId, providerMessageId: providerMessageId ?? null, now })
      if (settled.changes === 0) return
      mirrorLegacy(this.#db, id, 'sent', now)
      if (purgeAttachments) this.#attachments.dropContent(id)
    })()
    return this.mustById(id)
  }

  /** Call it after a sync. Returns how many attachments the mailbox has by now, so that their bytes could go here. */
  purgeHydratedSentAttachments(): number {
    return this.#attachments.dropContentHeldByMailbox()
  }

  /**
   * `uncertain`: the mail may have been delivered all the same. If it can't have been, a doubt about the try before this one
   * is back: `earlier` names its draft at the provider.
   */
  markSendFailed(
    id: string,
    message: string,
    uncertain: boolean,
    earlier: Pick<ComposeDraft, 'providerMessageId'> = this.mustById(id),
  ): ComposeDraft {
    const now = new Date().toISOString()
    if (uncertain) {
      const ask = this.#db.prepare(`
        UPDATE compose_draft SET state = 'send_unknown', last_error = ?, revision = revision + 1, updated_at = ?
         WHERE id = ? AND state = 'sending'
      `)
      ask.run(message, now, id)
    } else {
      const keep = this.#db.prepare(`
        UPDATE compose_draft
           SET ${NEVER_LEFT},
               provider_message_id = iif(last_error IS NULL, provider_message_id, @providerMessageId)
         WHERE id = @id AND state = 'sending'
      `)
      const { providerMessageId } = earlier
      const retryStayed = `${RETRY_STAYED}: ${message}`
      keep.run({ id, reason: message, retryStayed, providerMessageId, now })
    }
    return this.mustById(id)
  }

  /** What was in doubt at that revision has never left, so the user can go on with the draft. A retry since then may have. */
  markNotSent(id: string, revision: number, message: string): ComposeDraft {
    const settle = this.#db.prepare(`
      UPDATE compose_draft SET state = 'editing', last_error = ?, revision = revision + 1, updated_at = ?
       WHERE id = ? AND state = 'send_unknown' AND revision = ?
    `)
    settle.run(message, new Date().toISOString(), id, revision)
    return this.mustById(id)
  }

  discard(id: string): ComposeDraft {
    const { state, threadId } = this.mustById(id)
    if (state === 'sent') throw new Error('A sent message cannot be discarded.')
    if (state === 'sending') throw new Error('This draft is currently being sent.')
    const discard = this.#db.prepare(`
      UPDATE compose_draft
         SET state = 'discarded', send_not_before = NULL, revision = revision + 1, updated_at = ?
       WHERE id = ?
    `)
    const now = new Date().toISOString()
    this.#db.transaction(() => {
      discard.run(now, id)
      this.#attachments.dropContent(id)
      mirrorLegacy(this.#db, id, 'discarded', now)
      countAnswers(this.#db, threadId)
    })()
    return this.mustById(id)
  }

  /**
   * For the start, before anything can be sent. A send that had not begun is called off, and the user is asked about one
   * that had: the mail may have gone out before the app closed. Returns how many were called off.
   */
  recoverInterrupted(): number {
    const askAboutBegun = this.#db.prepare(`
      UPDATE compose_draft
         SET state = 'send_unknown', revision = revision + 1, updated_at = ?,
             last_error = coalesce(last_error, 'The app closed after delivery began. Check Sent before retrying.')
       WHERE state = 'sending'
    `)
    const callOffQueued = this.#db.prepare(`UPDATE compose_draft SET ${NEVER_LEFT} WHERE state = 'queued'`)
    const now = new Date().toISOString()
    return this.#db.transaction(() => {
      askAboutBegun.run(now)
      return callOffQueued.run({ reason: CLOSED_BEFORE_SENT, retryStayed: `${RETRY_STAYED}.`, now }).changes
    })()
  }

  #row(id: string): ComposeDraftRow | undefined {
    return this.#db.prepare<[string], ComposeDraftRow>('SELECT * FROM compose_draft WHERE id = ?').get(id)
  }

  #toDraft(row: ComposeDraftRow): ComposeDraft {
    return toComposeDraft(row, this.#attachments.ofDraft(row.id))
  }

  #insert(draft: CreateComposeDraft & Pick<ComposeDraft, 'id' | 'createdAt' | 'updatedAt'>): ComposeDraft {
    const insert = this.#db.prepare(`
      INSERT INTO compose_draft (id, account_id, thread_id, source_message_id, mode, origin, origin_action_id, to_json,
                                 cc_json, bcc_json, subject, body_text, created_at, updated_at)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)
    `)
    insert.run(
      draft.id,
      draft.accountId,
      draft.threadId ?? null,
      draft.sourceMessageId ?? null,
      draft.mode,
      draft.origin ?? 'human',
      draft.originActionId ?? null,
      addressesJson(draft.to ?? []),
      addressesJson(draft.cc ?? []),
      addressesJson(draft.bcc ?? []),
      draft.subject ?? '',
      draft.bodyText ?? '',
      draft.createdAt,
      draft.updatedAt,
    )
    return this.mustById(draft.id)
  }

  #openForAttachments(
    id: string,
    expectedRevision: number,
    staleRefusal = 'This draft changed in another window.',
  ): ComposeDraft {
    takeUpWithdrawn(this.#db, id, expectedRevision)
    const draft = this.mustById(id)
    if (draft.revision !== expectedRevision) throw new Error(staleRefusal)
    if (draft.state !== 'editing') throw new Error('Attachments can only be changed while editing.')
    return draft
  }

  #changeAttachments({ id, revision }: ComposeDraft, change: () => void): ComposeDraft {
    const touch = this.#db.prepare(`
      UPDATE compose_draft SET revised = 1, send_attempt_id = NULL, revision = revision + 1, updated_at = ?
       WHERE id = ? AND revision = ?
    `)
    this.#db.transaction(() => {
      change()
      mustChange(touch.run(new Date().toISOString(), id, revision), 'This draft changed in another window.')
    })()
    return this.mustById(id)
  }
}

/** The draft was checked before, but another process that has the store open could have come between. */
function mustChange(write: { readonly changes: number }, refusal: string): void {
  if (write.changes === 0) throw new Error(refusal)
}

function addressesJson(addresses: readonly ComposeAddress[]): string {
  return JSON.stringify(normaliseAddresses(addresses))
}

function editedColumns(row: ComposeDraftRow, patch: ComposePatch) {
  return {
    to_json: patch.to ? addressesJson(patch.to) : row.to_json,
    cc_json: patch.cc ? addressesJson(patch.cc) : row.cc_json,
    bcc_json: patch.bcc ? addressesJson(patch.bcc) : row.bcc_json,
    subject: patch.subject ?? row.subject,
    body_text: patch.bodyText ?? row.body_text,
    include_original_attachments: Number(patch.includeOriginalAttachments ?? row.include_original_attachments),
  }
}
