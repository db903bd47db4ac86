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
  isRead: boolean
  hasAttachments: boolean
  webLink: string
  internetMessageHeaders: readonly { readonly name?: string; readonly value?: string }[]
}>

export type GraphFolder = Sent<{
  displayName: string
  childFolderCount: number
  wellKnownName: string
}>

export type GraphAttachment = Sent<{
  name: string
  contentType: string
  size: number
  isInline: boolean
  contentId: string
  /** In base64. */
  contentBytes: string
}>

export interface GraphPage<Item> {
  readonly value?: readonly Item[]
  readonly '@odata.nextLink'?: string
  readonly '@odata.deltaLink'?: string
}

/** The bytes, or null when Graph sent none. An empty file has some: none of them, but sent. */
export function contentOf(attachment: GraphAttachment | null | undefined): Uint8Array | null {
  return typeof attachment?.contentBytes === 'string' ? Buffer.from(attachment.contentBytes, 'base64') : null
}
