import type { Db } from '@tolvane/core/db/store.ts'
import type { MailSource, MessageInput } from '@tolvane/core/mail-source.ts'
import { storePlaces } from '@tolvane/core/repos/mailbox/discovered-places.ts'
import { MailboxRepo } from '@tolvane/core/repos/mailbox/mailbox.ts'

/** Keeps the mirror's folders and labels as the mailbox has them. */
export class Discovery {
  readonly #db: Db
  readonly #mailbox: MailboxRepo
  /** Places that the provider doesn't list although mail lies in them, such as hidden folders. */
  readonly #unlisted = new Set<string>()

  constructor(db: Db) {
    this.#db = db
    this.#mailbox = new MailboxRepo(db)
  }

  async discover(source: MailSource, accountId: string): Promise<{ total: number; watched: number }> {
    const knownBefore = this.#mailbox.locations(accountId).map(({ id }) => id)
    const folders = await source.listFolders()
    const locations = await source.listLocations?.()
    storePlaces(this.#db, accountId, { folders, locations }, knownBefore)

    const watched = folders.filter((folder) => folder.watched).length
    if (watched === 0) {
      // No names: a folder's can tell as much as a subject.
      console.warn(
        `[sync] connected a mailbox with ${folders.length} folders but matched none worth watching. Nothing will sync until folders are picked in Connections. The full list is in Connections.`,
      )
    }
    return { total: folders.length, watched }
  }

  /** For mail that is about to be stored. It may lie in a folder that was made a moment ago. */
  async knowPlacesOf(messages: readonly MessageInput[], source: MailSource, accountId: string): Promise<void> {
    const unknown = () => {
      const known = new Set(this.#mailbox.locations(accountId).map(({ remoteId }) => remoteId))
      return messages.flatMap(({ locationIds = [] }) => locationIds).filter((id) => !known.has(id))
    }
    if (unknown().every((id) => this.#unlisted.has(id))) return
    await this.discover(source, accountId)
    for (const id of unknown()) this.#unlisted.add(id)
  }
}
