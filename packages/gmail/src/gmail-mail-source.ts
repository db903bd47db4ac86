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
import type { GmailClient } from './gmail-client.ts'
import type { GmailThread } from './gmail-records.ts'
import { changes, type Feed } from './history.ts'
import { createLocation, FOLDERS, listLocations } from './labels.ts'
import { attachmentContent, MessageReader } from './message-reader.ts'
import { findSentAttempt, send } from './sending.ts'

export interface GmailMailSourceOptions extends Partial<Pick<Feed, 'firstSyncLimit' | 'onProgress'>> {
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

  constructor(
    client: GmailClient,
    { canSend, canModify = async () => false, firstSyncLimit = 2000, onProgress }: GmailMailSourceOptions,
  ) {
    this.#client = client
    this.#reader = new MessageReader(client)
    this.#feed = { client, reader: this.#reader, firstSyncLimit, onProgress }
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

  send(message: OutgoingMessage): Promise<ProviderSendResult> {
    return send(this.#client, message)
  }

  /** The user's signature as Gmail keeps it: HTML from outside, for reading and never for showing. */
  async primarySignatureHtml(): Promise<string> {
    const settings = await this.#client.get<{ sendAs?: { isPrimary?: boolean; signature?: string }[] }>(
      '/settings/sendAs',
    )
    return settings?.sendAs?.find((identity) => identity.isPrimary)?.signature ?? ''
  }

  findSentAttempt(attemptId: string): Promise<ProviderSendResult | null> {
    return findSentAttempt(this.#client, attemptId)
  }

  async browsePage(request: BrowsePageRequest, context: SyncContext): Promise<BrowsePageResult> {
    const page = await this.#client.get<{ threads?: GmailThread[]; nextPageToken?: string }>('/threads', {
      maxResults: Math.min(Math.max(request.pageSize, 1), 200),
      pageToken: request.cursor,
      ...placeOf(request),
    })
    const threads = await mapBounded(page?.threads ?? [], 4, ({ id }) =>
      this.#client.get<GmailThread>(`/threads/${encodeURIComponent(id)}`, { format: 'full' }),
    )
    const messages = threads.flatMap((thread) => thread?.messages ?? [])
    const nextCursor = page?.nextPageToken
    return {
      messages: await this.#reader.messageInputs(messages, context, { includeArchived: true }),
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
    const content = await attachmentContent(this.#client, messageId, attachmentId)
    if (!content) throw new Error('Gmail did not return that attachment.')
    return content
  }

  async emailAddress(): Promise<string> {
    const profile = await this.#client.get<{ emailAddress?: string }>('/profile')
    if (!profile?.emailAddress) throw new Error('Gmail returned a profile with no address.')
    return profile.emailAddress
  }

  changes(scopes: readonly SyncScope[], context: SyncContext): AsyncGenerator<SyncPage> {
    return changes(this.#feed, scopes, context)
  }
}

const ARCHIVED = '-in:inbox -in:sent -in:drafts -in:spam -in:trash'

/** Names that begin with "@" are no labels of Gmail's. */
function placeOf({ locationId = '@all', search }: BrowsePageRequest): { labelIds?: string; q?: string } {
  const words = search?.trim()
  if (locationId === '@archive') return { q: words ? `(${words}) ${ARCHIVED}` : ARCHIVED }
  return { labelIds: locationId.startsWith('@') ? undefined : locationId, q: words || undefined }
}
