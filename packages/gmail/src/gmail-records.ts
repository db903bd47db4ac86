/** What Gmail sends. It leaves out whatever is empty. */
export interface GmailMessage {
  readonly id: string
  readonly threadId?: string
  readonly labelIds?: readonly string[]
  readonly snippet?: string
  /** When Gmail got the message: milliseconds, as digits. */
  readonly internalDate?: string
  /** The root of the MIME tree. It carries the message's own headers. */
  readonly payload?: GmailPart
}

export interface GmailPart {
  /** Its place in the tree, such as "1.0". The root's is empty. */
  readonly partId?: string
  readonly mimeType?: string
  /** Empty for a part that is no file. */
  readonly filename?: string
  readonly headers?: readonly GmailHeader[]
  readonly body?: GmailPartBody
  readonly parts?: readonly GmailPart[]
}

export interface GmailHeader {
  readonly name: string
  readonly value: string
}

/** Short content comes along. The rest is fetched by its id, which ends after a while. */
export interface GmailPartBody {
  readonly size?: number
  /** In base64url. */
  readonly data?: string
  readonly attachmentId?: string
}

export interface GmailDraft {
  readonly id: string
  readonly message?: GmailMessage
}

export interface GmailThread {
  readonly id: string
  readonly messages?: readonly GmailMessage[]
}

export interface GmailLabel {
  readonly id: string
  readonly name: string
  /** "user" or "system". */
  readonly type?: string
}

export interface GmailMessageList {
  /** With no more than the ids of the messages and of their threads, the newest first. */
  readonly messages?: readonly GmailMessage[]
  readonly nextPageToken?: string
}

export interface GmailHistoryPage {
  readonly history?: readonly GmailHistoryRecord[]
  readonly historyId?: string
  readonly nextPageToken?: string
}

export interface GmailHistoryRecord {
  readonly id: string
  readonly messagesAdded?: readonly GmailMessageChange[]
  readonly messagesDeleted?: readonly GmailMessageChange[]
  readonly labelsAdded?: readonly GmailLabelChange[]
  readonly labelsRemoved?: readonly GmailLabelChange[]
}

export interface GmailMessageChange {
  readonly message: { readonly id: string }
}

export interface GmailLabelChange extends GmailMessageChange {
  readonly labelIds: readonly string[]
}
