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

/** Whom the thread is with: the name, or else the address. */
export function latestParty(threadId: string): string {
  return fromNewestMessage(`coalesce(${partyOf('name')}, ${partyOf('address')})`, threadId)
}

/**
 * Of a message: its sender's or, where that is the user, its first recipient's. Only then is the message's own row read: its
 * text lies there, too, and the sender stands in a narrow index.
 */
export function partyOf(part: 'name' | 'address'): string {
  return `iif(message.is_from_me, (
    SELECT iif(to_json = '[]', from_${part}, to_json ->> '$[0].${part}') FROM message AS own WHERE own.id = message.id
  ), message.from_${part})`
}
