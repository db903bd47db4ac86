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

/** Of a message: its sender's or, where that is the user, its first recipient's. */
export function partyOf(part: 'name' | 'address'): string {
  const recipient = `message.to_json ->> '$[0].${part}'`
  return `iif(message.is_from_me AND message.to_json <> '[]', ${recipient}, message.from_${part})`
}
