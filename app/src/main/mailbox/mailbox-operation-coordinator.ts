import { randomUUID } from 'node:crypto'
import { mapBounded } from '@tolvane/core/bounded.ts'
import type { Db } from '@tolvane/core/db/store.ts'
import { failureText } from '@tolvane/core/failure-text.ts'
import type { Journal } from '@tolvane/core/journal.ts'
import type {
  ConversationActionResult,
  LocalConversationAction,
  MailSource,
  ProviderConversationAction,
  ProviderConversationSnapshot,
} from '@tolvane/core/mail-source.ts'
import { MailRepo } from '@tolvane/core/repos/mail/mail.ts'
import { AccountRepo } from '@tolvane/core/repos/mailbox/accounts.ts'
import { MailboxRepo } from '@tolvane/core/repos/mailbox/mailbox.ts'
import { providerLabel } from '#shared/text/mailbox-labels.ts'
import { UNDO_SECONDS } from '#shared/undo-time.ts'
import type { FailedMutationView, MailMutationResultView, MailMutationTargetView } from '#shared/views/mailbox.ts'
import {
  isDone,
  isInSource,
  isRestored,
  requireCapability,
  summaryFor,
  toProviderAction,
  withoutUnseen,
} from './conversation-actions.ts'
import { canRead, MirroredConversations, type ReadableSource } from './mirrored-conversations.ts'
import { isDefinitiveFailure, outage, reasonOf, withReason } from './provider-failures.ts'
import { outcomeOf } from './write-outcome.ts'
import { type Reading, readPending, refreshInterrupted } from './write-preparation.ts'

/** How many conversations of one request are at the provider at once. */
const CONCURRENCY = 4

export interface MailboxOperationCoordinatorOptions {
  readonly db: Db
  readonly journal: Journal
  /** Null while no mailbox is connected. Asked at each use, since every sign-in makes a new one. */
  readonly source: () => MailSource | null
  readonly isOnline: () => boolean
}

/** What the user asked for, of one conversation or of many. */
interface ChangeRequest {
  readonly accountId: string
  readonly groupId: string
  readonly source: MailSource
  readonly action: LocalConversationAction
  /** The same in the provider's ids. */
  readonly providerAction: ProviderConversationAction
  readonly target: MailMutationTargetView
}

interface Outcome {
  readonly operationId: string
  readonly hasChanged: boolean
  /** The provider did as asked, and all was so before: there is nothing to undo. */
  readonly wasSoBefore: boolean
  /** See `FailedMutationView`. */
  readonly notIn?: string
  readonly error?: string
}

interface MailboxChange extends Pick<Outcome, 'operationId' | 'wasSoBefore'> {
  readonly threadId: string
  readonly action: LocalConversationAction
  readonly result: ConversationActionResult
}

interface UndoableChange {
  readonly before: ProviderConversationSnapshot
  readonly after: ProviderConversationSnapshot
  /** Its entry in the journal. */
  readonly actionId: string | null
}

/**
 * Takes what the user changes in the mailbox to the provider. Each conversation's change is recorded before the provider
 * is asked, once, to make it, and the mirror then shows how the conversation stands there. A change that may or may not have
 * been made is never made again: the next start asks once more.
 */
export class MailboxOperationCoordinator {
  readonly #options: MailboxOperationCoordinatorOptions
  readonly #mailbox: MailboxRepo
  readonly #conversations: MirroredConversations
  readonly #cancelledGroups = new Set<string>()
  /** The operations whose undo a bad line has cut off, perhaps in the middle. */
  readonly #halfUndone = new Set<string>()

  constructor(options: MailboxOperationCoordinatorOptions) {
    this.#options = options
    this.#mailbox = new MailboxRepo(options.db)
    this.#conversations = new MirroredConversations(options.db)
  }

  /** A caller that names the group itself can cancel it meanwhile. */
  async apply(
    accountId: string,
    target: MailMutationTargetView,
    action: LocalConversationAction,
    groupId: string = randomUUID(),
  ): Promise<MailMutationResultView> {
    const source = this.#requireSource()
    const providerAction = toProviderAction(action, this.#mailbox)
    requireCapability(await source.capabilities(), action)
    this.#requirePreparation(accountId)

    const request = { accountId, groupId, source, action, providerAction, target }
    if (target.kind === 'conversations') return this.#applyAll(request, [...new Set(target.conversationIds)])
    const threadIds = this.#mailbox.threadIds(accountId, target.query)
    const count = threadIds.length // mail may have come or gone since the user was asked
    if (count === target.confirmedCount) return this.#applyAll(request, threadIds)
    return { groupId: randomUUID(), requested: 0, succeeded: 0, failed: [], operationIds: [], countChanged: count }
  }

  /** Conversations of the group that have not begun are left as they are. */
  cancel(groupId: string): void {
    this.#cancelledGroups.add(groupId)
  }

  /** Puts the conversation back as it was before the change, unless somebody has touched it since. */
  async undo(operationId: string): Promise<void> {
    const source = this.#requireSource()
    if (!canChange(source)) throw new Error('This provider cannot restore mailbox state yet.')
    const { before, after, actionId } = this.#undoable(operationId)
    this.#mailbox.updateOperation(operationId, 'undoing')
    const restoring = this.#conversations.withLock(before.threadId, async () => {
      const current = this.#halfUndone.delete(operationId) ? await leftByUndo(source, before, after) : after
      const restored = await outcomeOf({
        before: current,
        make: () => source.restoreConversationState(before, current),
        read: () => source.fetchConversation(before),
        isDone: (message) => isRestored(before, message),
      })
      const [failure] = restored.failed
      const isWhole = failure === undefined
      this.#conversations.show(restored.after, source.provider, current)
      if (isWhole) {
        this.#mailbox.setLocalMarkedUnread(before.threadId, before.localMarkedUnread)
        if (actionId !== null) this.#options.journal.markUndone(actionId, 'user')
      }
      this.#mailbox.updateOperation(operationId, isWhole ? 'undone' : 'partial', {
        after: restored.after,
        error: failuresText(restored, source),
      })
      if (isWhole) return null
      return restored.succeeded.length === 0
        ? `That mailbox action could not be undone. ${reasonOf(failure.error, source)}`
        : 'Only part of that mailbox action could be undone. The current provider state is shown.'
    })
    const refusal = await restoring.catch((error: unknown) => {
      const isOutage = outage(error, providerLabel(source.provider)) !== null
      const reason = reasonOf(error, source)
      // A bad line must not cost the user the undo. Trying again is safe: nothing is restored over another change.
      if (isOutage) this.#halfUndone.add(operationId)
      this.#mailbox.updateOperation(operationId, isOutage ? 'partial' : 'failed', { error: reason })
      throw new Error(reason, { cause: error })
    })
    if (refusal !== null) throw new Error(refusal)
  }

  /** For the start: learns how the conversations stand whose change was cut off. */
  async reconcileUnsettled(): Promise<void> {
    const reading = this.#reading()
    // Another mailbox's conversations can't be asked for through this one.
    const connected = new AccountRepo(this.#options.db).primary()
    if (reading && connected) await refreshInterrupted(reading, connected.id)
  }

  /** Makes the mailbox ready for changes. Returns how many conversations stand in the way; 0 also while offline. */
  async prepareWrites(accountId: string): Promise<number> {
    const reading = this.#reading()
    return reading ? readPending(reading, accountId) : 0
  }

  /** How many conversations must still be read before the mailbox can be changed. */
  writePreparationRemaining(accountId: string): number {
    const source = this.#options.source()
    return source ? this.#mailbox.pendingWritePreparation(accountId, source.provider) : 0
  }

  async #applyAll(request: ChangeRequest, threadIds: readonly string[]): Promise<MailMutationResultView> {
    const { groupId } = request
    const operationIds: string[] = []
    const failed: FailedMutationView[] = []
    let succeeded = 0
    let cancelled = 0
    await mapBounded(threadIds, CONCURRENCY, async (threadId) => {
      if (this.#cancelledGroups.has(groupId)) {
        cancelled++
        return
      }
      try {
        const outcome = await this.#conversations.withLock(threadId, () => this.#applyOne(request, threadId))
        const { operationId, hasChanged, wasSoBefore, notIn, error } = outcome
        // One that failed can't be undone, and its refusal would end the undo of the others.
        if ((hasChanged || !error) && !wasSoBefore) operationIds.push(operationId)
        if (hasChanged) succeeded++
        else failed.push({ threadId, message: error ?? 'The provider did not change this conversation.', notIn })
        if (hasChanged && error) failed.push({ threadId, message: `Only some of its messages were changed. ${error}` })
      } catch (error) {
        failed.push({ threadId, message: failureText(error) })
      }
    })
    this.#cancelledGroups.delete(groupId)
    const result = { groupId, requested: threadIds.length, succeeded, failed, operationIds }
    return cancelled > 0 ? { ...result, cancelled } : result
  }

  async #applyOne(
    { accountId, groupId, source, action, providerAction, target }: ChangeRequest,
    threadId: string,
  ): Promise<Outcome> {
    if (!canChange(source)) throw new Error('Mailbox management is not implemented for this provider.')
    const known = this.#mailbox.conversation(threadId)
    if (known?.accountId !== accountId) throw new Error('That conversation is not in the connected mailbox.')
    const whole = await withReason(source, source.fetchConversation(known))
    const before = withoutUnseen(whole, this.#newestShown(target, threadId))
    const operationId = this.#mailbox.beginOperation({ accountId, groupId, kind: action.kind, target: action, before })
    try {
      const result = await outcomeOf({
        before,
        make: () => source.applyConversationAction(before, providerAction),
        read: () => source.fetchConversation(before),
        isDone: (message) => isDone(providerAction, message),
      })
      const after = action.kind === 'set-read' ? { ...result.after, localMarkedUnread: false } : result.after
      this.#mailbox.updateOperation(operationId, 'reconciling', { after, inverse: before })
      this.#conversations.show(after, source.provider, whole)
      if (action.kind === 'set-read') this.#mailbox.setLocalMarkedUnread(threadId, false) // the provider now says it
      const error = failuresText(result, source)
      const hasChanged = result.succeeded.length > 0
      const wasSoBefore =
        hasChanged &&
        before.localMarkedUnread === after.localMarkedUnread &&
        before.messages.every((message) => isRestored(after, message))
      const actionId = this.#record({ operationId, threadId, action, result, wasSoBefore })
      this.#mailbox.updateOperation(operationId, statusOf(result), { error, actionId })
      const notIn = isInSource(providerAction, whole) ? undefined : this.#sourceName(accountId, action)
      return { operationId, hasChanged, wasSoBefore, notIn, error }
    } catch (error) {
      const message = reasonOf(error, source)
      const isRefused = isDefinitiveFailure(error)
      this.#mailbox.updateOperation(operationId, isRefused ? 'failed' : 'uncertain', { error: message })
      if (isRefused) throw new Error(message, { cause: error })
      throw new Error(
        `TolvaneMail could not confirm the mailbox change. It will refresh provider state without retrying. ${message}`,
        { cause: error },
      )
    }
  }

  /** The log only tells of it: a change of the mailbox is undone through its operation. */
  #record({ operationId, threadId, action, result, wasSoBefore }: MailboxChange): string {
    const { db, journal } = this.#options
    const { succeeded } = result
    const changed = wasSoBefore ? 0 : succeeded.length
    const failed = result.failed.map(({ messageId, error }) => ({ messageId, message: failureText(error) }))
    return journal.record({
      agent: 'system',
      type: 'mailbox_mutation',
      targetKind: 'thread',
      targetId: threadId,
      summary: summaryFor(action, new MailRepo(db).threadSubject(threadId), { changed, refused: failed.length }),
      payload: { operationId, action, succeeded, failed },
      hasSideEffect: changed > 0,
      reversible: false,
    })
  }

  #sourceName(accountId: string, action: LocalConversationAction): string | undefined {
    const sourceId = 'sourceLocationId' in action ? action.sourceLocationId : null
    return this.#mailbox.locations(accountId).find(({ id }) => id === sourceId)?.displayName
  }

  /** When the newest mail came that the user was shown of the conversation. Undefined if the window doesn't say. */
  #newestShown(target: MailMutationTargetView, threadId: string): string | undefined {
    if (target.kind === 'conversations') return target.newestShown?.[threadId]
    // Few of these were ever drawn. The list stands for what the mirror held when it was read.
    return target.listedAt === undefined ? undefined : this.#mailbox.newestMailAt(threadId, target.listedAt)
  }

  #undoable(operationId: string): UndoableChange {
    const operation = this.#mailbox.operation(operationId)
    const isChange = operation?.status === 'succeeded' || operation?.status === 'partial'
    if (!isChange || !operation.before || !operation.after) {
      throw new Error('That mailbox operation is not available to undo.')
    }
    // From the end of the whole request: only then is undo offered, and to change many conversations takes longer itself.
    if (Date.now() - this.#mailbox.lastUpdateOfRequest(operation).getTime() > UNDO_SECONDS * 1000) {
      throw new Error(`The ${UNDO_SECONDS}-second mailbox Undo window has expired.`)
    }
    return { before: operation.before, after: operation.after, actionId: operation.actionId }
  }

  #requireSource(): MailSource {
    if (!this.#options.isOnline()) throw new Error('You are offline. Mailbox changes are not queued.')
    const source = this.#options.source()
    if (!source) throw new Error('Connect a mailbox before changing provider state.')
    return source
  }

  #requirePreparation(accountId: string): void {
    const remaining = this.writePreparationRemaining(accountId)
    if (remaining === 0) return
    throw new Error(
      `Mailbox management is preparing provider identities and complete label membership. ${remaining.toLocaleString()} conversations remain; reading stays available.`,
    )
  }

  /** Null when nothing can be read now. */
  #reading(): Reading | null {
    const source = this.#options.source()
    if (!source || !canRead(source) || !this.#options.isOnline()) return null
    return { mailbox: this.#mailbox, conversations: this.#conversations, source }
  }
}

type ChangeableSource = ReadableSource &
  Required<Pick<MailSource, 'applyConversationAction' | 'restoreConversationState'>>

function canChange(source: MailSource): source is ChangeableSource {
  return (
    canRead(source) && source.applyConversationAction !== undefined && source.restoreConversationState !== undefined
  )
}

/** The conversation as an undo that was cut off has left it, or as it was before that, when somebody else has changed it. */
async function leftByUndo(
  source: ReadableSource,
  before: ProviderConversationSnapshot,
  after: ProviderConversationSnapshot,
): Promise<ProviderConversationSnapshot> {
  const now = await source.fetchConversation(after)
  const covered = new Set(before.messages.map(({ messageId }) => messageId))
  const isOwnWork = now.messages.every(
    (message) => !covered.has(message.messageId) || isRestored(before, message) || isRestored(after, message),
  )
  return isOwnWork ? now : after
}

/** A conversation in which there was nothing to change is a success, too. */
function statusOf({ succeeded, failed }: ConversationActionResult): 'succeeded' | 'partial' | 'failed' {
  if (failed.length === 0) return 'succeeded'
  return succeeded.length > 0 ? 'partial' : 'failed'
}

/** Each reason once: one bad connection fails all messages of a conversation. */
function failuresText({ failed }: ConversationActionResult, source: MailSource): string | undefined {
  const reasons = new Set(failed.map(({ error }) => reasonOf(error, source)))
  return reasons.size > 0 ? [...reasons].join('; ') : undefined
}
