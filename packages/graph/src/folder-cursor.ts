/** How far a folder was read, as the sync keeps it. */
export interface FolderCursor {
  /** Graph's own link, which is followed as it came. */
  readonly link: string
  /** The link leads on through a listing of the whole folder, whose earlier pages are stored. */
  readonly isListing: boolean
  /** All that changed anywhere in the mailbox up to then is known. */
  readonly knownUntil?: string
}

/** What we add stands behind the "#", which no link of Graph's has. */
export function writtenCursor({ link, isListing, knownUntil }: FolderCursor): string {
  const notes = new URLSearchParams({ ...(isListing && { listing: 'true' }), ...(knownUntil && { knownUntil }) })
  return notes.size > 0 ? `${link}#${notes}` : link
}

export function readCursor(cursor: string | undefined): FolderCursor | null {
  if (!cursor) return null
  const [link = '', notes] = cursor.split('#')
  const found = new URLSearchParams(notes)
  return { link, isListing: found.has('listing'), knownUntil: found.get('knownUntil') ?? undefined }
}
