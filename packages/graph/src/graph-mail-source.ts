import type { AttachmentContext } from '@tolvane/core/attachment-input.ts'
import { mapBounded } from '@tolvane/core/bounded.ts'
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
import { CurrentMessages } from './current-messages.ts'
import { isListing } from './folder-cursor.ts'
import { createLocation, listFolders, listLocations } from './folders.ts'
import type { GraphClient } from './graph-client.ts'
import { KeptFolders } from './kept-folders.ts'
import { fileContent, fileNamed } from './message-files.ts'
import { MessageReader } from './message-reader.ts'
import { findSentAttempt, send } from './sending.ts'

export interface GraphMailSourceOptions {
  /** Makes text of attached files. Without it they are only listed. */
  readonly attachmentContext?: AttachmentContext
  /** Whether the grant allows writing right now. */
  readonly canWrite?: () => Promise<boolean>
}

/** A Microsoft mailbox. */
export class GraphMailSource implements MailSource {
  readonly provider = 'microsoft'
  readonly cursorScope = 'folder'
  readonly #client: GraphClient
  readonly #reader: MessageReader
  readonly #keptFolders: KeptFolders
  readonly #canWrite: () => Promise<boolean>

  constructor(client: GraphClient, { attachmentContext, canWrite = async () => true }: GraphMailSourceOptions = {}) {
    this.#client = client
    this.#reader = new MessageReader(client, attachmentContext)
    this.#keptFolders = new KeptFolders(client)
    this.#canWrite = canWrite
  }

  async capabilities(): Promise<MailboxCapabilities> {
    const writing = (await this.#canWrite()) ? 'available' : 'consent-required'
    return {
      send: writing,
      setRead: writing,
      archive: writing,
      move: writing,
      labels: 'unsupported',
      createLocation: writing,
      attachments: 'available',
      remoteSearch: 'available',
      locationModel: 'folders',
    }
  }

  listFolders(): Promise<FolderInfo[]> {
    return listFolders(this.#client)
  }

  listLocations(): Promise<ProviderLocation[]> {
    return listLocations(this.#client)
  }

  createLocation(displayName: string): Promise<ProviderLocation> {
    return createLocation(this.#client, displayName)
  }

  browsePage(request: BrowsePageRequest, context: SyncContext): Promise<BrowsePageResult> {
    return browsePage(this.#client, this.#reader, this.#keptFolders.look(), request, context)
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

  async fetchMessages(ids: readonly string[], context: SyncContext): Promise<MessageInput[]> {
    const current = new CurrentMessages(this.#client, this.#reader, this.#keptFolders.look(), context)
    const found = await mapBounded(ids, 3, (id) => current.read(id))
    const { givenUp } = this.#reader.requests
    const isIncomplete = ids.some((id, index) => found[index] !== 'gone' && givenUp.has(id))
    if (isIncomplete) throw new NoAnswerError('Outlook did not give the whole message.')
    return found.filter((message) => typeof message !== 'string')
  }

  async fetchAttachment(messageId: string, attachmentId: string): Promise<Uint8Array | null> {
    return fileContent(this.#client, messageId, await fileNamed(this.#client, messageId, attachmentId), true)
  }

  send(message: OutgoingMessage, keepDraft?: (remoteDraft: string | null) => void): Promise<ProviderSendResult> {
    return send(this.#client, message, keepDraft)
  }

  findSentAttempt(attemptId: string): Promise<ProviderSendResult | null> {
    return findSentAttempt(this.#client, attemptId)
  }

  isListing(cursor?: string): boolean {
    return isListing(cursor)
  }

  changes(scopes: readonly SyncScope[], context: SyncContext): AsyncGenerator<SyncPage> {
    return changes({ client: this.#client, reader: this.#reader, keptFolders: this.#keptFolders }, scopes, context)
  }
}
