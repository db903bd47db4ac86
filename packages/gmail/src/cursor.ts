/** How far a mailbox was read. */
export interface Place {
  /** Everything up to this entry of the mailbox's history is known. */
  readonly historyId: string
  /** What the first listing still has to read, the newest first. */
  readonly waiting: readonly string[]
  /** How much of it was read. */
  readonly read: number
}

/** A listing of thousands takes many minutes, so it is kept itself: the next pass goes on where this one was cut off. */
export function writtenPlace(place: Place): string {
  return place.waiting.length === 0 ? place.historyId : JSON.stringify(place)
}

export function readPlace(cursor: string | undefined): Place | null {
  if (!cursor) return null
  return cursor.startsWith('{') ? JSON.parse(cursor) : { historyId: cursor, waiting: [], read: 0 }
}
