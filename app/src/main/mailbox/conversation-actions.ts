import { quotedSubject } from '@tolvane/agents/pass/summary-text.ts'
import { isAlike } from '@tolvane/core/conversation-changes.ts'
import type {
  LocalConversationAction,
  MailboxCapabilities,
  ProviderConversationAction,
  ProviderConversationSnapshot,
  ProviderMessageState,
} from '@tolvane/core/mail-source.ts'
import type { MailboxRepo } from '@tolvane/core/repos/mailbox/mailbox.ts'

const CAPABILITY_OF = { 'set-read': 'setRead', 'set-labels': 'labels', archive: 'archive', move: 'move' } as const

/** Refuses what the mailbox can't do, or not yet. */
export function requireCapability(capabilities: MailboxCapabilities, { kind }: LocalConversationAction): void {
  const state = capabilities[CAPABILITY_OF[kind]]
  if (state === 'consent-required') throw new Error('Reconnect the mailbox to grant management access.')
  if (state !== 'available') throw new Error('That action is not supported by the connected mailbox.')
}

/** The action in the provider's ids. */
export function toProviderAction(action: LocalConversationAction, mailbox: MailboxRepo): ProviderConversationAction {
  const remoteId = (locationId: string) => {
    const found = mailbox.locationRemoteId(locationId)
    if (!found) throw new Error('That mailbox destination no longer exists. Refresh folders and try again.')
    return found
  }
  switch (action.kind) {
    case 'set-read':
      return action
    case 'archive':
      return { kind: 'archive', sourceRemoteId: remoteId(action.sourceLocationId) }
    case 'move':
      return {
        kind: 'move',
        sourceRemoteId: remoteId(action.sourceLocationId),
        destinationRemoteId: remoteId(action.destinationLocationId),
      }
    case 'set-labels':
      return { kind: 'set-labels', add: action.add.map(remoteId), remove: action.remove.map(remoteId) }
  }
}

/** Whether the message is as the action leaves it. One that isn't where the action takes messages from stays as it is. */
export function isDone(action: ProviderConversationAction, { isRead, locations }: ProviderMessageState): boolean {
  switch (action.kind) {
    case 'set-read':
      return isRead === action.read
    case 'archive':
      return !locations.includes(action.sourceRemoteId)
    case 'move':
      return locations.includes(action.destinationRemoteId) || !locations.includes(action.sourceRemoteId)
    case 'set-labels':
      return action.add.every((id) => locations.includes(id)) && !action.remove.some((id) => locations.includes(id))
  }
}

/** Whether any of the conversation lies where the action takes mail from. */
export function isInSource(action: ProviderConversationAction, { messages }: ProviderConversationSnapshot): boolean {
  return !('sourceRemoteId' in action) || messages.some(({ locations }) => locations.includes(action.sourceRemoteId))
}

/** Whether the message is as it was. */
export function isRestored(before: ProviderConversationSnapshot, now: ProviderMessageState): boolean {
  const then = before.messages.find(({ messageId }) => messageId === now.messageId)
  return then !== undefined && isAlike(then, now)
}

/**
 * What a change covers: the conversation but for unread mail that came after the newest that the user was shown. All of it if
 * nobody says what that was.
 */
export function withoutUnseen(
  conversation: ProviderConversationSnapshot,
  newestShown: string | undefined,
): ProviderConversationSnapshot {
  const shownUntil = Date.parse(newestShown ?? '')
  const isUnseen = ({ isRead, receivedAt = '' }: ProviderMessageState) => !isRead && Date.parse(receivedAt) > shownUntil
  return { ...conversation, messages: conversation.messages.filter((message) => !isUnseen(message)) }
}

/** For the Activity log: what came of the action, with the messages that it changed and those that the provider refused. */
export function summaryFor(
  action: LocalConversationAction,
  subject: string | null,
  { changed, refused }: { readonly changed: number; readonly refused: number },
): string {
  const thread = quotedSubject(subject, 60)
  if (changed + refused === 0) return `Changed nothing on ${thread} in the mailbox`
  const [done, attempt, place] = wordsFor(action)
  if (changed === 0) return `Could not ${attempt} ${thread}${place}`
  return `${done} ${refused === 0 ? thread : `${changed} of ${changed + refused} messages on ${thread}`}${place}`
}

/** What stands before the thread, done or only attempted, and behind it. */
function wordsFor(action: LocalConversationAction): readonly [done: string, attempt: string, place: string] {
  switch (action.kind) {
    case 'set-read':
      return ['Marked', 'mark', ` ${action.read ? 'read' : 'unread'} in the mailbox`]
    case 'archive':
      return ['Archived', 'archive', ' in the mailbox']
    case 'move':
      return ['Moved', 'move', ' in the mailbox']
    case 'set-labels':
      return ['Changed Gmail labels on', 'change Gmail labels on', '']
  }
}
