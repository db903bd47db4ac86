import type { AddressView, IsoTime } from './values.ts'

export type ComposeModeView = 'new' | 'reply' | 'reply_all' | 'forward' | 'nudge'

/** "send_unknown": a send may have been delivered, so the user must look into Sent before another try. */
export type ComposeStateView = 'editing' | 'queued' | 'sending' | 'sent' | 'discarded' | 'send_unknown'

export interface ComposeDraftView {
  /** An agent's draft keeps its id in the composer. */
  readonly id: string
  readonly accountId: string
  readonly threadId: string | null
  readonly sourceMessageId: string | null
  readonly mode: ComposeModeView
  /** Who wrote it first. */
  readonly origin: 'human' | 'drafter' | 'chaser' | 'vesk'
  /** The user has changed it. */
  readonly revised: boolean
  readonly to: readonly AddressView[]
  readonly cc: readonly AddressView[]
  readonly bcc: readonly AddressView[]
  readonly subject: string
  /** The typed words alone. Signature and quote come with the send: see `ComposePreviewView`. */
  readonly bodyText: string
  readonly includeOriginalAttachments: boolean
  readonly state: ComposeStateView
  /** Grows with every stored change. A change names the revision it has seen, and is refused when there is a newer. */
  readonly revision: number
  /** While queued: the end of the time for Undo. */
  readonly sendNotBefore: IsoTime | null
  readonly lastError: string | null
  readonly sentAt: IsoTime | null
  readonly attachments: readonly ComposeAttachmentView[]
  readonly updatedAt: IsoTime
}

export interface ComposeAttachmentView {
  readonly id: string
  readonly source: 'local' | 'forwarded'
  readonly filename: string
  readonly mimeType: string | null
  readonly sizeBytes: number
  readonly ready: boolean
}

export interface CreateComposeDraftRequest {
  readonly mode: ComposeModeView
  readonly threadId?: string
  /** The message that the user acted on. */
  readonly sourceMessageId?: string
  /** Gives back the user's own unfinished draft of this mode on the thread, if there is one. */
  readonly reuse?: boolean
}

/** Absent fields stay as they are. */
export interface SaveComposeDraftRequest {
  readonly id: string
  readonly expectedRevision: number
  readonly to?: readonly AddressView[]
  readonly cc?: readonly AddressView[]
  readonly bcc?: readonly AddressView[]
  readonly subject?: string
  readonly bodyText?: string
  readonly includeOriginalAttachments?: boolean
}

/** What Send will put below the typed words. */
export interface ComposePreviewView {
  readonly signature: string
  readonly quoteHeader: string | null
  readonly quoteExcerpt: string | null
  /** The provider writes the quote itself, so ours only comes close to it. */
  readonly providerQuotes: boolean
}
