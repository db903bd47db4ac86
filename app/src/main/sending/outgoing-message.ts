import type {
  MailAddress,
  OutgoingAttachment,
  OutgoingMessage,
  ProviderConversationSnapshot,
} from '@tolvane/core/mail-source.ts'
import type { ComposeDraft } from '@tolvane/core/repos/compose/compose-draft.ts'
import { buildOutgoingBody } from '@tolvane/core/text/outgoing-html.ts'
import type { ComposeSourceRow } from './compose-source.ts'
import { outgoingQuote, ownText } from './quote.ts'

type SentFields = 'mode' | 'to' | 'cc' | 'bcc' | 'subject' | 'bodyText' | 'sendAttemptId' | 'providerMessageId'

export interface OutgoingMessageInput {
  readonly draft: Pick<ComposeDraft, SentFields>
  /** The mailbox's own address, which the composer shows. */
  readonly from: MailAddress
  /** What the draft answers or forwards. */
  readonly source: ComposeSourceRow | null
  /** The draft's thread as the mailbox has it. */
  readonly conversation: ProviderConversationSnapshot | null
  readonly signature: string
  readonly attachments: readonly OutgoingAttachment[]
}

/** One record for every provider. Outlook writes the quote of `replyToMessageId` itself, Gmail sends the body as it is. */
export function buildOutgoingMessage(input: OutgoingMessageInput): OutgoingMessage {
  const { draft, from, source, conversation, signature, attachments } = input
  const { mode, to, cc, bcc, subject, sendAttemptId, providerMessageId } = draft
  const answered = source && conversation?.messages.find(({ messageId }) => messageId === source.id)
  const quote = outgoingQuote(mode, source)
  const bodyText = ownText(mode, draft.bodyText, quote)
  return {
    mode,
    from,
    to,
    cc,
    bcc,
    subject,
    bodyText,
    body: buildOutgoingBody({ bodyText, signature, mode, quote }),
    attachments,
    ...(sendAttemptId && { attemptId: sendAttemptId }),
    ...(providerMessageId && { remoteDraft: providerMessageId }),
    ...(conversation && { threadId: conversation.remoteThreadId }),
    ...(answered && { replyToMessageId: answered.remoteId }),
    ...(answered?.internetMessageId && mode !== 'forward' && { inReplyTo: answered.internetMessageId }),
  }
}
