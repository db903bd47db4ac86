export interface ListMeta {
  /** The list has been read once. */
  readonly loaded: boolean
  readonly total: number
  readonly drafts: boolean
  /** The provider has more, so the total is only what is here. */
  readonly hasMore?: boolean
}

/** The count beside the list's title. Scripts that drive the window from outside read "1 conversations", so the word has no singular. */
export function listMeta({ loaded, total, drafts, hasMore = false }: ListMeta): string {
  const count = total.toLocaleString()
  if (!loaded) return 'Count unavailable'
  if (drafts) return `${count} ${total === 1 ? 'draft' : 'drafts'} · written in TolvaneMail`
  return `${hasMore && total > 0 ? 'About ' : ''}${count} conversations`
}
