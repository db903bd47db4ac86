import { isUnanswered } from '@tolvane/core/file-requests.ts'
import type {
  ConversationActionResult,
  ProviderConversationSnapshot,
  ProviderMessageState,
} from '@tolvane/core/mail-source.ts'
import { errorStatus } from './provider-failures.ts'

export interface ConversationWrite {
  readonly before: ProviderConversationSnapshot
  /** Asks the provider for it, once. */
  readonly make: () => Promise<ConversationActionResult>
  /** How the conversation stands now. */
  readonly read: () => Promise<ProviderConversationSnapshot>
  /** Whether the write leaves the message so. */
  readonly isDone: (message: ProviderMessageState) => boolean
}

/**
 * What became of a write. Its answer can get lost, or the look at the conversation after it, although the provider did as
 * asked. So a failure counts only when the conversation stands as before.
 */
export async function outcomeOf({ before, make, read, isDone }: ConversationWrite): Promise<ConversationActionResult> {
  try {
    return confirmed(await make(), isDone)
  } catch (error) {
    const wasAsked = isUnanswered(error) || errorStatus(error) !== null
    const after = wasAsked ? await read().catch(() => null) : null
    const targets = before.messages.filter((message) => !isDone(message))
    const failed = targets.map(({ messageId }) => ({ messageId, error }))
    const result = after && confirmed({ after, succeeded: [], failed }, isDone)
    if (!result || result.succeeded.length === 0) throw error
    return result
  }
}

/** Takes those out of the failures that are as they were to be. */
function confirmed(
  { after, succeeded, failed }: ConversationActionResult,
  isDone: ConversationWrite['isDone'],
): ConversationActionResult {
  const done = new Set(after.messages.filter(isDone).map(({ messageId }) => messageId))
  const made = failed.map(({ messageId }) => messageId).filter((messageId) => done.has(messageId))
  const undone = failed.filter(({ messageId }) => !done.has(messageId))
  return { after, succeeded: [...succeeded, ...made], failed: undone }
}
