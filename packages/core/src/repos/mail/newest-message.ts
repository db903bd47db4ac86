/**
 * A value of the thread's newest message that is still in the mailbox, or null when there is none. `threadId` is the
 * column of the surrounding query that names the thread.
 */
export function fromNewestMessage(value: string, threadId: string): string {
  return `(
    SELECT ${value} FROM message
     WHERE message.thread_id = ${threadId} AND message.deleted_at IS NULL
     ORDER BY message.received_at DESC, message.rowid DESC
     LIMIT 1
  )`
}

/** Who wrote last on the thread: the name, or else the address. */
export function latestSender(threadId: string): string {
  return fromNewestMessage('coalesce(message.from_name, message.from_address)', threadId)
}
