import type { RichMessageBodyView } from './rich-message.ts'
import type { IsoTime } from './values.ts'

/** What the All mail list and its count cover. */
export interface MailListOptions {
  readonly includeHidden?: boolean
  /** "branch:" or "vendor:" and a name as the Sorter wrote it. */
  readonly route?: string
}

export interface MailListItem {
  readonly id: string
  readonly threadId: string
  readonly fromName?: string
  readonly fromAddress?: string
  readonly subject?: string
  readonly preview?: string
  readonly receivedAt: IsoTime
  readonly isRead: boolean
  /** An agent has picked up the thread. */
  readonly tracked: boolean
  readonly threadStatus: ThreadStatus
  readonly hidden: boolean
  /** The user marked the thread unread here, whatever the mailbox says. */
  readonly markedUnread: boolean
  /** The thread's newest live draft of an agent. */
  readonly draftKind: 'reply' | 'nudge' | null
  readonly draftState: 'pending' | 'editing' | 'approved' | null
  /** The other side wrote after the draft was last touched. */
  readonly draftStale: boolean
  readonly branch: string | null
  readonly vendor: string | null
}

export type ThreadStatus = 'active' | 'awaiting_me' | 'waiting' | 'completed'

export interface SearchHitView {
  readonly messageId: string
  readonly threadId: string
  readonly subject: string | null
  readonly fromName: string | null
  readonly fromAddress: string | null
  readonly receivedAt: IsoTime
  /** The text around the match, with "…" where it was cut. */
  readonly snippet: string
}

export interface ThreadMessageView {
  readonly id: string
  readonly fromName: string | null
  readonly fromAddress: string | null
  readonly subject: string | null
  readonly bodyText: string | null
  readonly bodyRich: RichMessageBodyView | null
  /** The end is missing, as the message says itself. */
  readonly isCut?: true
  /** Only the beginning of the text is here. `threadMessage` gives the whole message. */
  readonly isBeginning?: true
  readonly preview: string | null
  readonly receivedAt: IsoTime
  readonly isFromMe: boolean
  readonly isUnread: boolean
  readonly hasAttachments: boolean
  readonly attachmentText: string | null
  /** The message's page at the provider. */
  readonly webLink: string | null
  readonly attachments: readonly IncomingAttachmentView[]
}

/** The bytes stay at the provider until the user saves them. */
export interface IncomingAttachmentView {
  readonly id: string
  readonly filename: string
  readonly mimeType: string | null
  readonly sizeBytes: number | null
  readonly isInline: boolean
}
