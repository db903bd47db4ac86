import { mapBounded } from '@tolvane/core/bounded.ts'
import { failureText } from '@tolvane/core/failure-text.ts'
import type { MailboxRepo } from '@tolvane/core/repos/mailbox/mailbox.ts'
import type { MirroredConversations, ReadableSource } from './mirrored-conversations.ts'

const BATCH = 32
const CONCURRENCY = 4
/** The most that the mirror names at once. */
const MOST_PENDING = 200

export interface Reading {
  readonly mailbox: MailboxRepo
  readonly conversations: MirroredConversations
  readonly source: ReadableSource
}

/**
 * Reads every conversation that lacks the provider's lasting ids or some of its labels, the newest first. Returns how
 * many still do: a later run takes them up again.
 */
export async function readPending({ mailbox, conversations, source }: Reading, accountId: string): Promise<number> {
  const { provider } = source
  const isRead = async (threadId: string) => {
    const known = mailbox.conversation(threadId)
    if (!known) return false
    return conversations.refresh(source, known).then(
      () => true,
      () => false, // it stays pending
    )
  }
  // What can't be read stays pending, and is not asked for again in this run.
  const taken = new Set<string>()
  for (;;) {
    const pending = mailbox.pendingWriteThreads(accountId, provider, MOST_PENDING)
    const batch = pending.filter((threadId) => !taken.has(threadId)).slice(0, BATCH)
    const outcomes = await mapBounded(batch, CONCURRENCY, isRead)
    if (!outcomes.includes(true)) return mailbox.pendingWritePreparation(accountId, provider)
    for (const threadId of batch) taken.add(threadId)
  }
}

/** Shows how the conversations of an account stand whose change was cut off. The change itself is not made again. */
export async function refreshInterrupted(
  { mailbox, conversations, source }: Reading,
  accountId: string,
): Promise<void> {
  const interrupted = mailbox.unsettledOperations().filter((operation) => operation.accountId === accountId)
  for (const { id, before } of interrupted) {
    if (!before) continue
    try {
      mailbox.updateOperation(id, 'uncertain', {
        after: await conversations.refresh(source, before),
        error: 'Provider state was refreshed after an interrupted write. The write was not replayed.',
      })
    } catch (error) {
      mailbox.updateOperation(id, 'uncertain', { error: failureText(error) })
    }
  }
}
