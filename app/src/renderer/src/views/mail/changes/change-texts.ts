import { UNDO_SECONDS } from '#shared/undo-time.ts'
import type { ConversationActionView, MailMutationResultView } from '#shared/views/mailbox.ts'
import { type ChangeFailure, type InboxNotice, noticeOf } from '../state/inbox-state.ts'

/** What the provider has confirmed, with the way back. Undefined when there is nothing to tell. */
export function changeNotice(
  action: ConversationActionView,
  { succeeded, operationIds, cancelled = 0 }: Omit<MailMutationResultView, 'groupId' | 'requested'>,
): InboxNotice | undefined {
  const count = cancelled.toLocaleString()
  if (succeeded > 0) {
    const rest = cancelled > 0 ? ` ${count} unstarted changes were cancelled.` : ''
    return noticeOf(`${actionLabel(action)} confirmed by provider.${rest}`, UNDO_SECONDS, operationIds)
  }
  return cancelled > 0 ? noticeOf(`${count} unstarted conversation changes were cancelled.`, 5) : undefined
}

/** Undefined when all went well. */
export function changeFailure(
  { succeeded, failed }: Pick<MailMutationResultView, 'succeeded' | 'failed'>,
  isQuiet = false,
): ChangeFailure | undefined {
  const [first] = failed
  if (!first) return undefined
  const reason = first.notIn ? `This conversation is not in ${first.notIn}.` : withoutAddress(first.message)
  return { sentence: `${succeeded} changed; ${failed.length} failed. ${reason}`, isQuiet }
}

/** A provider's refusal names the address that was asked. It is long, and tells the user nothing. */
function withoutAddress(message: string): string {
  return message.replace(/ on https:\/\/\S+:/, ':')
}

function actionLabel(action: ConversationActionView): string {
  switch (action.kind) {
    case 'archive':
      return 'Archive'
    case 'move':
      return 'Move'
    case 'set-labels':
      return 'Labels'
    case 'set-read':
      return action.read ? 'Mark read' : 'Mark unread'
  }
}
