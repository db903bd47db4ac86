import { systemClock } from '@tolvane/core/clock.ts'
import { NoAnswerError } from '@tolvane/core/mail-errors.ts'
import type {
  BrowsePageRequest,
  BrowsePageResult,
  ConversationActionResult,
  FolderInfo,
  MailboxCapabilities,
  MailSource,
  MessageInput,
  OutgoingMessage,
  ProviderConversationAction,
  ProviderConversationSnapshot,
  ProviderLocation,
  ProviderSendResult,
  SyncContext,
  SyncPage,
  SyncScope,
} from '@tolvane/core/mail-source.ts'
import { browsePage } from './browsing.ts'
import { changes } from './changes.ts'
import { applyConversationAction, fetchConversation, restoreConversationState } from './conversations.ts'
import { isListing } from './cursor.ts'
import type { GmailClient } from './gmail-client.ts'
import { createLocation, FOLDERS, listLocations } from './labels.ts'
import type { Feed } from './listing.ts'
import { isDiscarded, MessageReader } from './message-reader.ts'
import { contentNamed } from './part-content.ts'
import { primarySignatureHtml } from './send-as.ts'
import { findSentAttempt, send } from './sending.ts'

export interface GmailMailSourceOptions extends Partial<Pick<Feed, 'clock' | 'firstSyncLimit' | 'onProgress'>> {
  /** Whether the grant allows it right now. */
  readonly canSend: () => Promise<boolean>
  readonly canModify?: () => Promise<boolean>
}

/** A Gmail mailbox. */
export class GmailMailSource implements MailSource {
  readonly provider = 'google'
  readonly cursorScope = 'account'
  readonly #client: GmailClient
  readonly #reader: MessageReader
  readonly #feed: Feed
  readonly #canSend: () => Promise<boolean>
  readonly #canModify: () => Promise<boolean>

  constructor(client: GmailClient, { canSend, canModify = async () => false, ...feed }: GmailMailSourceOptions) {
    this.#client = client
    this.#reader = new MessageReader(client)
    this.#feed = { clock: systemClock, firstSyncLimit: 2000, ...feed, client, reader: this.#reader }
    this.#canSend = canSend
    this.#canModify = canModify
  }

  async capabilities(): Promise<MailboxCapabilities> {
    const [canSend, canModify] = await Promise.all([this.#canSend(), this.#canModify()])
    const modifying = canModify ? 'available' : 'consent-required'
    return {
      send: canSend ? 'available' : 'consent-required',
      setRead: modifying,
      archive: modifying,
      move: modifying,
      labels: modifying,
      createLocation: modifying,
      attachments: 'available',
      remoteSearch: 'available',
      locationModel: 'labels',
    }
  }

  async listFolders(): Promise<FolderInfo[]> {
    return [...FOLDERS]
  }

  listLocations(): Promise<ProviderLocation[]> {
    return listLocations(this.#client)
  }

  createLocation(displayName: string): Promise<ProviderLocation> {
    return createLocation(this.#client, displayName)
  }

  send(message: OutgoingMessage, keepDraft?: (remoteDraft: string | null) => void): Promise<ProviderSendResult> {
    return send(this.#client, message, keepDraft)
  }

  primarySignatureHtml(): Promise<string> {
    return primarySignatureHtml(this.#client)
  }

  findSentAttempt(attemptId: string, remoteDraft?: string) {
    return findSentAttempt(this.#client, attemptId, remoteDraft)
  }

  browsePage(request: BrowsePageRequest, context: SyncContext): Promise<BrowsePageResult> {
    return browsePage(this.#client, this.#reader, request, context)
  }

  async fetchMessages(ids: readonly string[], context: SyncContext): Promise<MessageInput[]> {
    const { requests } = this.#reader
    for (const id of ids) requests.givenUp.delete(id)
    const messages = await this.#client.getMessages(ids, requests)
    const kept = messages.filter((message) => !isDiscarded(message))
    const inputs = await this.#reader.messageInputs(kept, context)
    if (ids.some((id) => requests.givenUp.has(id))) throw new NoAnswerError('Gmail did not give the whole message.')
    return inputs
  }

  fetchConversation(snapshot: ProviderConversationSnapshot): Promise<ProviderConversationSnapshot> {
    return fetchConversation(this.#client, snapshot)
  }

  applyConversationAction(
    before: ProviderConversationSnapshot,
    action: ProviderConversationAction,
  ): Promise<ConversationActionResult> {
    return applyConversationAction(this.#client, before, action)
  }

  restoreConversationState(
    before: ProviderConversationSnapshot,
    expectedAfter: ProviderConversationSnapshot,
  ): Promise<ConversationActionResult> {
    return restoreConversationState(this.#client, before, expectedAfter)
  }

  async fetchAttachment(messageId: string, attachmentId: string): Promise<Uint8Array> {
    const content = await contentNamed(this.#client, messageId, attachmentId)
    if (!content) throw new Error('Gmail did not return that attachment.')
    return content
  }

  async emailAddress(): Promise<string> {
    const profile = await this.#client.get<{ emailAddress?: string }>('/profile')
    if (!profile?.emailAddress) throw new Error('Gmail returned a profile with no address.')
    return profile.emailAddress
  }

  isListing(cursor?: string): boolean {
    return isListing(cursor)
  }

  changes(scopes: readonly SyncScope[], context: SyncContext): AsyncGenerator<SyncPage> {
    return changes(this.#feed, scopes, context)
  }
}
