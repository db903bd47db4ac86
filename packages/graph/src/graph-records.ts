/** What Graph sends. Any field may be missing or null. */
type Sent<Record> = { readonly [Field in keyof Record]?: Record[Field] | null } & { readonly id: string }

export interface GraphRecipient {
  readonly emailAddress?: { readonly name?: string | null; readonly address?: string | null } | null
}

export interface GraphBody {
  readonly contentType?: string | null
  readonly content?: string | null
}

export type GraphMessage = Sent<{
  conversationId: string
  internetMessageId: string
  parentFolderId: string
  subject: string
  bodyPreview: string
  body: GraphBody
  from: GraphRecipient
  sender: GraphRecipient
  replyTo: readonly GraphRecipient[]
  toRecipients: readonly GraphRecipient[]
  ccRecipients: readonly GraphRecipient[]
  receivedDateTime: string
  lastModifiedDateTime: string
  isRead: boolean
  isDraft: boolean
  hasAttachments: boolean
  webLink: string
  /** Given only if asked for. What was sent from this mailbox has none. */
  internetMessageHeaders: readonly { readonly name?: string | null; readonly value?: string | null }[]
  /** Each change of the message gives it another one. */
  '@odata.etag': string
}>

export type GraphFolder = Sent<{
  displayName: string
  childFolderCount: number
  totalItemCount: number
  parentFolderId: string
}>

export type GraphAttachment = Sent<{
  name: string
  contentType: string
  size: number
  isInline: boolean
  /** Only files have one. */
  contentId: string
  '@odata.type': string
}>

export interface GraphPage<Item> {
  readonly value?: readonly Item[]
  readonly '@odata.nextLink'?: string
  readonly '@odata.deltaLink'?: string
}
