import { senderLabel } from '#shared/text/people-labels.ts'
import type { ThreadMessageView } from '#shared/views/mail.ts'

export function messageAuthor(message: ThreadMessageView): string {
  return message.isFromMe ? 'You' : senderLabel(message)
}
