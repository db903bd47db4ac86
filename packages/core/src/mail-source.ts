import type { RichMessageBody } from './text/rich-message-types.ts'

/**
 * The one way to the connected mailbox. A source turns the provider's records into ours and keeps nothing between
 * calls: cursors and snapshots are handed to it, and it never touches the store.
 */
export interface MailSource {
  readonly provider: MailProvider
  /** One resume cursor for each folder, or one for the whole mailbox. */
  readonly cursorScope: 'folder' | 'account'
  /** Does not fail for a lost grant: it says "consent-required". Ask again before each use. */
  capabilities(): Promise<MailboxCapabilities>
  listFolders(): Promise<FolderInfo[]>
  listLocations?(): Promise<ProviderLocation[]>
  createLocation?(displayName: string): Promise<ProviderLocation>
  browsePage?(request: BrowsePageRequest, context: SyncContext): Promise<BrowsePageResult>
  /** The same conversation as the provider holds it now. */
  fetchConversation?(snapshot: ProviderConversationSnapshot): Promise<ProviderConversationSnapshot>
  /** What it tells as failed may have been done all the same: an answer can get lost, and `after` shows the truth. */
  applyConversationAction?(
    before: ProviderConversationSnapshot,
    action: ProviderConversationAction,
  ): Promise<ConversationActionResult>
  /** Puts the messages of `before` back, unless somebody has changed them since `expectedAfter`. */
  restoreConversationState?(
    before: ProviderConversationSnapshot,
    expectedAfter: ProviderConversationSnapshot,
  ): Promise<ConversationActionResult>
  /**
   * These messages as the provider has them now, wherever they lie. One that is missing is gone, or in Trash or Spam. For
   * mail that a full listing of its folder lacks: it may only have been filed elsewhere.
   */
  fetchMessages(ids: readonly string[], context: SyncContext): Promise<MessageInput[]>
  /** Null for a link to a file that lies elsewhere. */
  fetchAttachment?(messageId: string, attachmentId: string): Promise<Uint8Array | null>
  /**
   * Makes one delivering request. Whatever goes wrong before it is a `NotSentError`. A source that sends a draft of the
   * provider's names it first: keep that name, for `findSentAttempt` and for a new try, until it names another or none.
   */
  send?(message: OutgoingMessage, keepDraft?: (remoteDraft: string | null) => void): Promise<ProviderSendResult>
  /**
   * What became of an attempt to send whose answer got lost. Null: nobody knows, and the mail may have left all the same.
   */
  findSentAttempt?(attemptId: string, remoteDraft?: string): Promise<ProviderSendResult | NotSentResult | null>
  /**
   * Whether a first or renewed listing, or what a long history holds, has still to come to its end, as far as the cursor
   * tells. Without one the listing has yet to begin.
   */
  isListing(cursor?: string): boolean
  /** Commit each page before you take the next: a page's cursor covers all that came before it. */
  changes(scopes: readonly SyncScope[], context: SyncContext): AsyncIterable<SyncPage>
}

export type MailProvider = 'microsoft' | 'google'

export interface MailAddress {
  readonly name?: string
  readonly address?: string
}

/** One message as the provider has it. The ids are the provider's; the store gives its own. */
export interface MessageInput {
  readonly id: string
  readonly providerMessageId?: string
  readonly threadId: string
  readonly providerThreadId?: string
  readonly accountId: string
  readonly folderId?: string
  /** Every folder or label that holds the message now. Absent: only `folderId` is known. */
  readonly locationIds?: readonly string[]
  readonly internetMessageId?: string
  readonly from?: MailAddress
  readonly replyTo: readonly MailAddress[]
  readonly to: readonly MailAddress[]
  readonly cc: readonly MailAddress[]
  readonly subject?: string
  readonly preview?: string
  /** Absent: the body was not read, and the store keeps the text that it has. */
  readonly bodyText?: string
  readonly bodyRich?: RichMessageBody
  readonly receivedAt: string
  readonly isRead: boolean
  readonly isFromMe: boolean
  /** The user still works on it, so its text and files are not the last ones. Absent: it is no draft. */
  readonly isDraft?: boolean
  readonly hasAttachments: boolean
  readonly webLink?: string
  readonly attachmentText?: string
  /** Absent: the attachments were not listed, and the store keeps what it has. */
  readonly attachments?: readonly MessageAttachment[]
}

export interface MessageAttachment {
  readonly id: string
  readonly filename: string
  readonly mimeType?: string
  readonly sizeBytes?: number
  readonly isInline: boolean
}

export interface FolderInfo {
  readonly id: string
  readonly displayName: string
  readonly wellKnown?: string
  readonly watched: boolean
}

export interface ProviderLocation {
  readonly remoteId: string
  readonly displayName: string
  readonly kind: 'folder' | 'label'
  readonly parentRemoteId?: string
  readonly systemRole?: string
  readonly watched: boolean
  readonly canMoveTo: boolean
}

export interface SyncScope {
  /** A folder's id, or `ACCOUNT_SCOPE`. */
  readonly scope: string
  readonly label: string
  readonly cursor?: string
  /** With the account's scope: the watched folders, which its one cursor cannot tell. */
  readonly folders?: readonly string[]
}

export interface SyncContext {
  readonly accountId: string
  readonly mailbox: string
  /** In lower case. Mail from one of them is the user's own. */
  readonly myAddresses: ReadonlySet<string>
  /** In lower case: those, and the one that the user mostly writes from. Others may write from it, too. */
  readonly usualAddresses?: () => ReadonlySet<string>
  /** The provider's id of Sent. Mail there is the user's own, too: they may have other addresses than they sign in with. */
  readonly sentFolderId?: string
  /**
   * Whether the mirror holds the message of that provider's id. Marks and labels of mail outside the watched folders
   * matter only if it does. For `changes` it holds removed mail too: that may come back from the Trash. For `browsePage` it
   * holds only what it shows in that place. Absent: it may hold it or not.
   */
  readonly isMirrored?: (providerMessageId: string) => boolean
  /** Whether the mirror shows the whole message in that folder, under the provider's id, and with that read mark. */
  readonly isMirroredAs?: (providerMessageId: string, folderId: string, isRead: boolean) => boolean
  /** Whether the mirror has the message's text and files, so that nobody reads them again. Those of a draft still change. */
  readonly hasText?: (providerMessageId: string) => boolean
  /** Whether the mirror has mail of the provider's conversation. What is new there belongs to it, wherever it lies. */
  readonly isKnownConversation?: (providerThreadId: string) => boolean
}

export interface SyncPage {
  readonly scope: string
  readonly label: string
  /** New mail of the watched folders, and whatever changed of mail that the mirror holds, also where it lies. */
  readonly upserts: readonly MessageInput[]
  readonly removed: readonly Removal[]
  /** Where the next pass goes on once this page is stored. It may be the middle of a long listing. */
  readonly cursor?: string
  readonly wasFullResync: boolean
  readonly snapshot?: readonly FolderSnapshot[]
  /** Messages that could not be read in pass after pass, wholly or in their files. They are asked for again later. */
  readonly unread?: readonly string[]
  /** Why the provider keeps back what else there is of the scope. Other scopes are read all the same. */
  readonly refusal?: Error
}

/** The message is gone, or in Trash or Spam. One that was only filed elsewhere is an upsert. */
export interface Removal {
  readonly id: string
}

/** What the provider lists of a folder. What else the mirror has there may be gone, or only have been filed elsewhere. */
export interface FolderSnapshot {
  readonly folderId: string
  readonly ids: readonly string[]
}

/** The provider can do it; it could if the user signed in again; it can't. */
export type CapabilityState = 'available' | 'consent-required' | 'unsupported'

export interface MailboxCapabilities {
  readonly send: CapabilityState
  readonly setRead: CapabilityState
  readonly archive: CapabilityState
  readonly move: CapabilityState
  readonly labels: CapabilityState
  readonly createLocation: CapabilityState
  readonly attachments: CapabilityState
  readonly remoteSearch: CapabilityState
  readonly locationModel: 'folders' | 'labels'
}

export interface BrowsePageRequest {
  /** Absent or "@all": the whole mailbox. "@archive": mail that is in no system location. */
  readonly locationId?: string
  readonly pageSize: number
  readonly cursor?: string
  readonly search?: string
}

export interface BrowsePageResult {
  /** Without those that `isMirrored` knows, unless they came anyway. */
  readonly messages: readonly MessageInput[]
  /** The ids of all that the page lists, the newest first. Absent: `messages` are all. */
  readonly listed?: readonly string[]
  /** As in `SyncPage`. */
  readonly unread?: readonly string[]
  readonly nextCursor?: string
  readonly metadataComplete: boolean
}

/** Stored with every mailbox operation, so that it can be undone after a restart. */
export interface ProviderConversationSnapshot {
  readonly threadId: string
  readonly remoteThreadId: string
  readonly accountId: string
  readonly localMarkedUnread: boolean
  readonly messages: readonly ProviderMessageState[]
}

export interface ProviderMessageState {
  /** The local id, or the provider's for a message that the mirror doesn't know. */
  readonly messageId: string
  readonly remoteId: string
  readonly isRead: boolean
  readonly isFromMe: boolean
  readonly locations: readonly string[]
  readonly internetMessageId: string | null
  /** Only the provider tells it, not the mirror. */
  readonly receivedAt?: string
}

/** A change of a conversation in the provider's own location ids. */
export type ProviderConversationAction =
  | { readonly kind: 'set-read'; readonly read: boolean }
  | { readonly kind: 'archive'; readonly sourceRemoteId: string }
  | { readonly kind: 'move'; readonly sourceRemoteId: string; readonly destinationRemoteId: string }
  | { readonly kind: 'set-labels'; readonly add: readonly string[]; readonly remove: readonly string[] }

/** The same change as the user asks for it, in local location ids. */
export type LocalConversationAction =
  | { readonly kind: 'set-read'; readonly read: boolean }
  | { readonly kind: 'archive'; readonly sourceLocationId: string }
  | { readonly kind: 'move'; readonly sourceLocationId: string; readonly destinationLocationId: string }
  | { readonly kind: 'set-labels'; readonly add: readonly string[]; readonly remove: readonly string[] }

export interface ConversationActionResult {
  readonly after: ProviderConversationSnapshot
  readonly succeeded: readonly string[]
  readonly failed: readonly { readonly messageId: string; readonly error: unknown }[]
}

export type ComposeMode = 'new' | 'reply' | 'reply_all' | 'forward' | 'nudge'

export interface OutgoingMessage {
  readonly mode?: ComposeMode
  /** The address that the composer shows as the sender's. */
  readonly from?: MailAddress
  readonly to: readonly MailAddress[]
  readonly cc?: readonly MailAddress[]
  readonly bcc?: readonly MailAddress[]
  readonly subject: string
  /** The user's own words, without signature or quote. */
  readonly bodyText: string
  readonly body?: OutgoingBody
  readonly attachments?: readonly OutgoingAttachment[]
  /** Marks the sent message, so that a send that may have failed can be found again. */
  readonly attemptId?: string
  /** The provider's draft of an earlier try, which is sent in place of a new one. */
  readonly remoteDraft?: string
  readonly threadId?: string
  readonly replyToMessageId?: string
  readonly inReplyTo?: string
}

export interface OutgoingBody {
  /** The user's words and signature, without any quote. */
  readonly ownHtml: string
  /** The pictures of a forwarded message stand in it as data URLs. */
  readonly html: string
  readonly text: string
}

export interface OutgoingAttachment {
  readonly filename: string
  readonly mimeType?: string
  readonly content: Uint8Array
}

export interface ProviderSendResult {
  readonly status: 'sent'
  readonly remoteMessageId: string
  /** The provider's copy under Sent already has that id. Absent: it has still to be looked for. */
  readonly isFiled?: boolean
  /** That attempt had delivered its mail after all, so nothing was sent now. */
  readonly earlierAttemptId?: string
}

/** The provider still holds the mail, so it can't have left. */
export interface NotSentResult {
  readonly status: 'not sent'
}

/** The scope of a cursor that serves the whole mailbox. */
export const ACCOUNT_SCOPE = '@account'

const MIME_TYPE = /^[A-Za-z0-9!#$&^_.+-]+\/[A-Za-z0-9!#$&^_.+-]+$/

/** A declared type goes into a header of sent mail, so only a plain type passes. */
export function sentContentType(declared: string | undefined): string {
  const type = /[\r\n]/.test(declared ?? '') ? '' : (declared ?? '').split(';', 1)[0].trim()
  return MIME_TYPE.test(type) ? type : 'application/octet-stream'
}
