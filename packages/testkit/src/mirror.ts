import type { MailSource, MessageInput, SyncContext, SyncPage } from '@tolvane/core/mail-source.ts'

/** What a reader of the change stream keeps: the mail, and each scope's cursor from its last page. */
export class Mirror {
  readonly messages = new Map<string, MessageInput>()
  readonly cursors = new Map<string, string>()
  /** The watched folders, for a source with one cursor for the whole mailbox. */
  folders?: readonly string[]
  readonly #source: MailSource
  readonly #context: SyncContext

  constructor(source: MailSource, context: SyncContext) {
    this.#source = source
    this.#context = context
  }

  async sync(...names: string[]): Promise<SyncPage[]> {
    const { cursors, folders } = this
    const scopes = names.map((scope) => ({ scope, label: scope, cursor: cursors.get(scope), folders }))
    const pages: SyncPage[] = []
    for await (const page of this.#source.changes(scopes, this.#context)) {
      pages.push(page)
      for (const message of page.upserts) this.messages.set(message.id, message)
      for (const { id, folderId } of page.removed) this.#bury(folderId, id)
      for (const { folderId, ids } of page.snapshot ?? []) {
        for (const id of this.messages.keys()) if (!ids.includes(id)) this.#bury(folderId, id)
      }
      if (page.cursor) cursors.set(page.scope, page.cursor)
    }
    return pages
  }

  /** Without a folder the message has left the mailbox. */
  #bury(folderId: string | undefined, id: string): void {
    if (folderId === undefined || this.messages.get(id)?.folderId === folderId) this.messages.delete(id)
  }

  state() {
    return [...this.messages.values()].map(({ id, folderId, isRead }) => [id, folderId, isRead]).sort()
  }
}
