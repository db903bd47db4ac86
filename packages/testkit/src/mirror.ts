import {
  ACCOUNT_SCOPE,
  type MailSource,
  type MessageInput,
  type SyncContext,
  type SyncPage,
} from '@tolvane/core/mail-source.ts'

/** What a reader of the change stream keeps: the mail, and each scope's cursor from its last page. */
export class Mirror {
  readonly messages = new Map<string, MessageInput>()
  readonly cursors = new Map<string, string>()
  /** Also those that were removed. */
  readonly #known = new Set<string>()
  /** What could not be read yet. */
  readonly #unread = new Set<string>()
  /** The watched folders, for a source with one cursor for the whole mailbox. */
  folders?: readonly string[]
  readonly #source: MailSource
  readonly #context: SyncContext

  constructor(source: MailSource, context: SyncContext) {
    this.#source = source
    const isKnown = (id: string) => this.#known.has(id)
    this.#context = { ...context, isMirrored: isKnown, hasText: isKnown }
  }

  async sync(...names: string[]): Promise<SyncPage[]> {
    const { cursors, folders } = this
    const scopes = names.map((scope) => ({ scope, label: scope, cursor: cursors.get(scope), folders }))
    const pages: SyncPage[] = []
    for await (const page of this.#source.changes(scopes, this.#context)) {
      pages.push(page)
      this.#store(page.upserts)
      for (const { id } of page.removed) this.messages.delete(id)
      await this.#recheckUnlisted(page)
      for (const id of page.unread ?? []) this.#unread.add(id)
      if (page.cursor) cursors.set(page.scope, page.cursor)
    }
    for (const id of this.#unread) await this.#recheckUnread(id)
    const refused = pages.find(({ refusal }) => refusal)
    if (refused) throw refused.refusal
    return pages
  }

  async #recheckUnread(id: string): Promise<void> {
    const found = await this.#source.fetchMessages([id], { ...this.#context, hasText: undefined }).catch(() => null)
    if (!found) return
    this.#unread.delete(id)
    this.messages.delete(id)
    this.#store(found)
  }

  /** What a listing lacks may be gone, or only have been filed elsewhere. */
  async #recheckUnlisted({ scope, snapshot }: SyncPage): Promise<void> {
    if (!snapshot) return
    const listed = new Set(snapshot.flatMap(({ ids }) => ids))
    const isInDoubt = ({ id, folderId }: MessageInput) =>
      !listed.has(id) && (scope === ACCOUNT_SCOPE || snapshot.some((folder) => folder.folderId === folderId))
    const unlisted = [...this.messages.values()].filter(isInDoubt).map(({ id }) => id)
    const found = await this.#source.fetchMessages(unlisted, this.#context)
    for (const id of unlisted) this.messages.delete(id)
    this.#store(found)
  }

  #store(messages: readonly MessageInput[]): void {
    for (const message of messages) {
      this.messages.set(message.id, message)
      this.#known.add(message.id)
    }
  }

  state() {
    return [...this.messages.values()].map(({ id, folderId, isRead }) => [id, folderId, isRead]).sort()
  }
}
