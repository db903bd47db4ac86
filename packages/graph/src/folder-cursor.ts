import type { KnownChanges } from './recent-changes.ts'

/** How far a folder was read, as the sync keeps it. */
export interface FolderCursor {
  /** Graph's own link, which is followed as it came. Empty: the folder's feed begins there. */
  readonly link: string
  /** The folder is being listed, and what the link leads to is still to come. */
  readonly isListing: boolean
  readonly known?: KnownChanges
  /** How many messages the folder held when its ids were read because its feed is stuck. */
  readonly held?: number
  /** Outlook refused to go on with the listing the last time. */
  readonly isRefused?: boolean
}

export function isListing(cursor: string | undefined): boolean {
  return readCursor(cursor)?.isListing ?? true
}

/** What we add stands behind the "#", which no link of Graph's has. */
export function writtenCursor({ link, isListing, known, held, isRefused }: FolderCursor): string {
  const notes = new URLSearchParams({
    ...(isListing && { listing: 'true' }),
    ...(known && { knownUntil: known.until }),
    ...(held !== undefined && { held: String(held) }),
    ...(isRefused && { refused: 'true' }),
  })
  for (const mark of known?.marks ?? []) notes.append('mark', mark)
  return notes.size > 0 ? `${link}#${notes}` : link
}

export function readCursor(cursor: string | undefined): FolderCursor | null {
  if (!cursor) return null
  const [link = '', notes] = cursor.split('#')
  const found = new URLSearchParams(notes)
  const until = found.get('knownUntil')
  return {
    link,
    isListing: found.has('listing'),
    known: until === null ? undefined : { until, marks: found.getAll('mark') },
    held: found.has('held') ? Number(found.get('held')) : undefined,
    isRefused: found.has('refused'),
  }
}
