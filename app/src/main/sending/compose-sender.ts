import { type Clock, systemClock } from '@tolvane/core/clock.ts'
import type { Db } from '@tolvane/core/db/store.ts'
import type { Journal } from '@tolvane/core/journal.ts'
import { NotSentError } from '@tolvane/core/mail-errors.ts'
import type { MailSource, ProviderSendResult } from '@tolvane/core/mail-source.ts'
import { CLOSED_BEFORE_SENT, ComposeRepo, SEND_UNDO_MS } from '@tolvane/core/repos/compose/compose.ts'
import type { ComposeDraft } from '@tolvane/core/repos/compose/compose-draft.ts'
import { AccountRepo } from '@tolvane/core/repos/mailbox/accounts.ts'
import { providerLabel } from '#shared/text/mailbox-labels.ts'
import { withReason } from '../mailbox/provider-failures.ts'
import { prepareMessage } from './prepare-message.ts'
import { beforeProviderSend, sendFailureOutcome } from './send-outcome.ts'

export interface ComposeSenderOptions {
  readonly db: Db
  readonly journal: Journal
  /** Null while no mailbox is connected. Asked at each use, since every sign-in makes a new one. */
  readonly source: () => MailSource | null
  readonly isOnline: () => boolean
  readonly clock?: Clock
}

interface Attempt {
  readonly draft: ComposeDraft
  /** The draft as it waited, which names the last attempt to send the very same mail, and the doubt about that. */
  readonly queued: ComposeDraft
}

const SENT_EARLIER =
  'This message had already left with an earlier try, as it was then. Send it again only if it should go out twice.'

/**
 * Sends each queued draft when its time for Undo is over. Whatever comes of it stands in the draft, where the composer
 * reads it.
 *
 * Nothing is sent twice: only a queued draft can be claimed, the claim ends that state in the same step, and the request
 * that delivers is never repeated. A send that may have failed waits for the user, also after a restart.
 */
export class ComposeSender {
  readonly #options: ComposeSenderOptions
  readonly #clock: Clock
  readonly #compose: ComposeRepo
  /** What stops the timer of each queued draft. */
  readonly #composeSendTimers = new Map<string, () => void>()

  constructor(options: ComposeSenderOptions) {
    this.#options = options
    this.#clock = options.clock ?? systemClock
    this.#compose = new ComposeRepo(options.db)
  }

  /** Sends the draft as it is now, once its time for Undo is over. */
  queueComposeSend(draftId: string, expectedRevision: number): ComposeDraft {
    const queued = this.#compose.queueSend(draftId, expectedRevision, this.#clock.now().getTime())
    this.#scheduleComposeSend(queued)
    return queued
  }

  /** The user's Undo. Too late, it gives the draft as it is. */
  cancelComposeSend(draftId: string): ComposeDraft {
    this.#stopTimer(draftId)
    return this.#compose.cancelQueued(draftId)
  }

  /** For when no window is left in which a send could be undone: what waits goes back to editing. */
  cancelQueuedComposeSends(): void {
    for (const draftId of [...this.#composeSendTimers.keys()]) {
      this.#stopTimer(draftId)
      try {
        this.#compose.cancelQueued(draftId, CLOSED_BEFORE_SENT)
      } catch {
        // The store may be closed already. The next start calls the send off.
      }
    }
  }

  /** Never fails. */
  async dispatchCompose(draftId: string): Promise<void> {
    this.#composeSendTimers.delete(draftId)
    try {
      const attempt = this.#claim(draftId)
      if (attempt) await this.#send(attempt)
    } catch (error) {
      console.error('[compose] could not store what became of a send, which the next start settles:', error)
    }
  }

  /** Asks the mailbox about a mail whose send may have failed. Unless that knows, the draft stays as it is. */
  async recheckComposeSend(draftId: string): Promise<ComposeDraft> {
    const { accountId, state, revision, sendAttemptId, providerMessageId } = this.#compose.mustById(draftId)
    if (state !== 'send_unknown' || !sendAttemptId) {
      throw new Error('Only an unresolved send attempt can be checked in Sent.')
    }
    this.#mustBeConnected(accountId)
    if (!this.#options.isOnline()) {
      throw new Error('Recheck Sent is unavailable offline. Nothing was sent or retried.')
    }
    const source = this.#options.source()
    if (!source?.findSentAttempt) throw new Error('This provider cannot reconcile Sent attempts yet.')
    const found = await withReason(source, source.findSentAttempt(sendAttemptId, providerMessageId ?? undefined))
    switch (found?.status) {
      case 'sent':
        return this.#compose.markSent(draftId, sendAttemptId, found.remoteMessageId)
      case 'not sent':
        return this.#compose.markNotSent(draftId, revision, 'The mailbox never sent it, so you can send it again.')
      default:
        return this.#compose.mustById(draftId)
    }
  }

  /** Null when the draft is not to be sent now: the user took it back or changed it, or the timer came early. */
  #claim(draftId: string): Attempt | null {
    const draft = this.#compose.byId(draftId)
    if (draft?.state !== 'queued') return null
    if (this.#timeLeftMs(draft) <= 0) {
      return { draft: this.#compose.claimSend(draftId, this.#clock.now().getTime()), queued: draft }
    }
    this.#scheduleComposeSend(draft)
    return null
  }

  #scheduleComposeSend(draft: ComposeDraft): void {
    this.#stopTimer(draft.id)
    // No timer is longer than a time for Undo: a clock that was set back may be set right again before the rest is over.
    const waitMs = Math.min(Math.max(this.#timeLeftMs(draft), 0), SEND_UNDO_MS)
    const stop = this.#clock.after(waitMs, () => void this.dispatchCompose(draft.id))
    this.#composeSendTimers.set(draft.id, stop)
  }

  #stopTimer(draftId: string): void {
    this.#composeSendTimers.get(draftId)?.()
    this.#composeSendTimers.delete(draftId)
  }

  #timeLeftMs({ sendNotBefore }: ComposeDraft): number {
    return sendNotBefore === null ? 0 : Date.parse(sendNotBefore) - this.#clock.now().getTime()
  }

  async #send(attempt: Attempt): Promise<void> {
    try {
      await this.#deliver(attempt)
    } catch (error) {
      const { id, accountId, lastError: doubt } = attempt.queued
      const account = new AccountRepo(this.#options.db).byId(accountId)
      const { message, uncertain } = sendFailureOutcome(error, providerLabel(account?.provider), doubt !== null)
      this.#compose.markSendFailed(id, message, uncertain, attempt.queued)
    }
  }

  async #deliver({ draft, queued }: Attempt): Promise<void> {
    const { db } = this.#options
    this.#mustBeConnected(draft.accountId)
    const source = this.#options.source()
    if (!source?.send) throw new NotSentError('Sending is not available for this mailbox.')
    const isUntraced = queued.lastError !== null && queued.providerMessageId === null // only Sent tells of such a try
    const earlier = isUntraced ? await foundInSent(source, draft.sendAttemptId) : null
    if (earlier) return this.#markSent(draft, earlier, earlier)
    const message = await beforeProviderSend(() => prepareMessage(db, draft, source))
    const keepDraft = (remoteDraft: string | null) =>
      this.#compose.keepRemoteDraft(draft.id, draft.sendAttemptId, remoteDraft)
    const sent = await source.send(message, keepDraft)
    if (sent.earlierAttemptId !== undefined && sent.earlierAttemptId !== queued.sendAttemptId) {
      keepDraft(null)
      throw new NotSentError(SENT_EARLIER)
    }
    this.#markSent(draft, sent, sent.isFiled ? sent : await foundInSent(source, draft.sendAttemptId))
  }

  #mustBeConnected(accountId: string): void {
    if (new AccountRepo(this.#options.db).primary()?.id === accountId) return
    throw new NotSentError('This draft belongs to a mailbox that is no longer connected.')
  }

  #markSent(draft: ComposeDraft, sent: ProviderSendResult, inSent: ProviderSendResult | null): void {
    const { db, journal } = this.#options
    const { id, mode, subject, sendAttemptId } = draft
    db.transaction(() => {
      this.#compose.markSent(id, sendAttemptId, inSent?.remoteMessageId || sent.remoteMessageId, inSent !== null)
      journal.record({
        agent: 'system',
        type: 'compose_sent',
        targetKind: 'draft',
        targetId: id,
        summary: `Sent ${mode.replace('_', ' ')}${subject && `: ${subject}`}`,
        payload: { draftId: id, attemptId: sendAttemptId, providerMessageId: sent.remoteMessageId },
        reversible: false,
        hasSideEffect: true,
      })
    })()
  }
}

/** The mail is out whatever comes of this, so a failure is none. */
async function foundInSent(source: MailSource, attemptId: string | null): Promise<ProviderSendResult | null> {
  if (!attemptId || !source.findSentAttempt) return null
  const found = await source.findSentAttempt(attemptId).catch(() => null)
  return found?.status === 'sent' ? found : null
}
