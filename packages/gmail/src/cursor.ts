/** How far a mailbox was read. */
export interface Place {
  /** Everything up to this entry of the mailbox's history is known. */
  readonly historyId: string
  /** When nothing was missing, by this machine's clock. Older versions didn't write it down. */
  readonly knownUntil?: string
  /** What has been listed and is still to be read, in that order. */
  readonly waiting: readonly string[]
  /** How much of it was read. */
  readonly read: number
  /** What is to be listed once nothing is waiting. Filed mail is what filters have kept out of the watched labels. */
  readonly toList?: 'all' | 'all anew' | 'filed mail'
  /** What was listed though the mirror held it. It may have changed, such as its marks, and nobody waits for that. */
  readonly toRenew?: readonly string[]
}

/** A listing of thousands takes many minutes, so it is kept itself: the next pass goes on where this one was cut off. */
export function writtenCursor(place: Place): string {
  return JSON.stringify(place)
}

export function readCursor(cursor: string | undefined): Place | null {
  if (!cursor) return null
  return cursor.startsWith('{') ? JSON.parse(cursor) : { historyId: cursor, waiting: [], read: 0 }
}

export function isListing(cursor: string | undefined): boolean {
  const place = readCursor(cursor)
  return !place || !isCurrent(place)
}

/** Nothing is missing but what happens from now on. */
export function isCurrent({ waiting, toList }: Place): boolean {
  return waiting.length === 0 && toList === undefined
}
