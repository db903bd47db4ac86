export interface ListMeta {
  /** The list has been read once. */
  readonly loaded: boolean
  readonly total: number
  readonly drafts: boolean
}

/** The count beside the list's title. Scripts that drive the window from outside read "1 conversations", so the word has no singular. */
export function listMeta({ loaded, total, drafts }: ListMeta): string {
  const count = total.toLocaleString()
  if (!loaded) return 'Count unavailable'
  return drafts ? `${count} ${total === 1 ? 'draft' : 'drafts'} · written in TolvaneMail` : `${count} conversations`
}
