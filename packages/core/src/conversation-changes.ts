import { isUnanswered } from './file-requests.ts'
import type { ConversationActionResult, ProviderConversationSnapshot, ProviderMessageState } from './mail-source.ts'
import type { ProviderRefusal } from './provider-requests.ts'

/** How a change of a conversation has altered one of its messages. */
export interface MessageChange {
  readonly before: ProviderMessageState
  readonly after: ProviderMessageState
}

/**
 * What an undo has to turn back. Null when somebody else has changed the conversation since. One that still reads as before
 * is unchanged, too: what a provider lists of it can be some seconds behind. Mail that the change did not cover has no say.
 */
export function changesToUndo(
  before: ProviderConversationSnapshot,
  after: ProviderConversationSnapshot,
  now: ProviderConversationSnapshot,
): MessageChange[] | null {
  const covered = before.messages.flatMap((message) => {
    const changed = sameMessage(after, message)
    return changed ? { before: message, after: changed, now: sameMessage(now, changed) } : []
  })
  const standsAs = (time: 'before' | 'after') =>
    covered.every((message) => message.now !== undefined && isAlike(message.now, message[time]))
  return standsAs('after') || standsAs('before') ? covered : null
}

/**
 * How the provider lists the conversation after some writes, or `known` if it refuses: what it has answered to them holds.
 * Fails when a write got no answer, for then only the list can tell what became of it.
 */
export async function listedAfterWrites(
  known: ProviderConversationSnapshot,
  failed: ConversationActionResult['failed'],
  list: (known: ProviderConversationSnapshot) => Promise<ProviderConversationSnapshot>,
): Promise<ProviderConversationSnapshot> {
  try {
    return await list(known)
  } catch (error) {
    if (failed.some((write) => isInDoubt(write.error))) throw error
    return known
  }
}

/** What was refused for its rate got no answer either, but nothing was done. */
function isInDoubt(error: unknown): boolean {
  return isUnanswered(error) && (error as Partial<ProviderRefusal>).isRateLimit !== true
}

/** Whether both are read or both unread, and in the same places. */
export function isAlike(a: ProviderMessageState, b: ProviderMessageState): boolean {
  return a.isRead === b.isRead && new Set(a.locations).symmetricDifference(new Set(b.locations)).size === 0
}

/** A mail that the user also got a copy of lies in two folders under one id of ours. */
function sameMessage(
  { messages }: ProviderConversationSnapshot,
  { remoteId, messageId }: ProviderMessageState,
): ProviderMessageState | undefined {
  return (
    messages.find((message) => message.remoteId === remoteId) ??
    messages.find((message) => message.messageId === messageId)
  )
}
