import type { KnownChanges } from './recent-changes.ts'

/** How far a folder was read, as the sync keeps it. */
export interface FolderCursor {
  /** Graph's own link, which is followed as it came. */
  readonly link: string
  /** The link leads on through a listing of the whole folder, whose earlier pages are stored. */
  readonly isListing: boolean
  readonly known?: KnownChanges
}

/** What we add stands behind the "#", which no link of Graph's has. */
export function writtenCursor({ link, isListing, known }: FolderCursor): string {
  const notes = new URLSearchParams({
    ...(isListing && { listing: 'true' }),
    ...(known && { knownUntil: known.until }),
  })
  for (const mark of known?.marks ?? []) notes.append('mark', mark)
  return notes.size > 0 ? `${link}#${notes}` : link
}

export function readCursor(cursor: string | undefined): FolderCursor | null {
  if (!cursor) return null
  const [link = '', notes] = cursor.split('#')
  const found = new URLSearchParams(notes)
  const until = found.get('knownUntil')
  const known = until === null ? undefined : { until, marks: found.getAll('mark') }
  return { link, isListing: found.has('listing'), known }
}
