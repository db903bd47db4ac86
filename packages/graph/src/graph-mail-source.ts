import type { AttachmentContext } from '@tolvane/core/attachment-input.ts'
import { mapBounded } from '@tolvane/core/bounded.ts'
import type {
  BrowsePageRequest,
  BrowsePageResult,
  ConversationActionResult,
  FolderInfo,
  MailboxCapabilities,
  MailSource,
  OutgoingMessage,
  ProviderConversationAction,
  ProviderConversationSnapshot,
  ProviderLocation,
  ProviderSendResult,
  SyncContext,
  SyncPage,
  SyncScope,
} from '@tolvane/core/mail-source.ts'
import { applyConversationAction, fetchConversation, restoreConversationState } from './conversations.ts'
import { changes } from './delta.ts'
import { createLocation, listFolders, listLocations } from './folders.ts'
import type { GraphClient } from './graph-client.ts'
import { contentOf, type GraphAttachment, type GraphMessage, type GraphPage } from './graph-records.ts'
import { messagePath } from './graph-requests.ts'
import { MESSAGE_SELECT, MessageReader, PREFER_HTML_BODY } from './message-reader.ts'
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
  readonly #canWrite: () => Promise<boolean>

  constructor(client: GraphClient, { attachmentContext, canWrite = async () => true }: GraphMailSourceOptions = {}) {
    this.#client = client
    this.#reader = new MessageReader(client, attachmentContext)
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

  async browsePage(request: BrowsePageRequest, context: SyncContext): Promise<BrowsePageResult> {
    // A mailbox without an Archive folder has nothing that was archived.
    if (request.locationId === '@archive') return { messages: [], metadataComplete: true }
    const page = await this.#client.get<GraphPage<GraphMessage>>(request.cursor ?? browsePath(request), {
      ConsistencyLevel: 'eventual',
      Prefer: PREFER_HTML_BODY,
    })
    const nextCursor = page?.['@odata.nextLink']
    return {
      messages: await mapBounded(page?.value ?? [], 3, (message) => this.#reader.messageInput(message, context)),
      nextCursor,
      metadataComplete: nextCursor === undefined,
    }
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
    const path = `${messagePath(messageId)}/attachments/${encodeURIComponent(attachmentId)}`
    const select = 'id,name,contentType,size,contentBytes'
    const content = contentOf(await this.#client.get<GraphAttachment>(`${path}?$select=${select}`))
    if (!content) throw new Error('Outlook did not return that attachment.')
    return content
  }

  send(message: OutgoingMessage): Promise<ProviderSendResult> {
    return send(this.#client, message)
  }

  findSentAttempt(attemptId: string): Promise<ProviderSendResult | null> {
    return findSentAttempt(this.#client, attemptId)
  }

  changes(scopes: readonly SyncScope[], context: SyncContext): AsyncGenerator<SyncPage> {
    return changes(this.#client, this.#reader, scopes, context)
  }
}

function browsePath({ locationId = '@all', pageSize, search }: BrowsePageRequest): string {
  const query = new URLSearchParams({ $top: String(Math.min(Math.max(pageSize, 1), 200)), $select: MESSAGE_SELECT })
  const words = search?.trim()
  // Graph refuses an order for a search, and sorts what it finds by date anyway.
  if (words) query.set('$search', `"${words.replaceAll('"', '""')}"`)
  else query.set('$orderby', 'receivedDateTime desc')
  const list = locationId === '@all' ? '/me/messages' : `/me/mailFolders/${encodeURIComponent(locationId)}/messages`
  return `${list}?${query}`
}
