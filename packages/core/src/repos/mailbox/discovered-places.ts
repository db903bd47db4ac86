import type { Db } from '../../db/store.ts'
import type { FolderInfo, ProviderLocation } from '../../mail-source.ts'
import { AccountRepo } from './accounts.ts'
import { MailboxRepo } from './mailbox.ts'

export interface DiscoveredPlaces {
  readonly folders: readonly FolderInfo[]
  /** All that the mailbox has. Absent: the source can't list them. */
  readonly locations?: readonly ProviderLocation[]
}

/**
 * Stores the mailbox's folders and labels as the provider lists them. What the user chose to watch stays. `knownBefore`
 * are our ids from before the provider was asked: one that it doesn't list is gone, but one made since can't be listed.
 */
export function storePlaces(
  db: Db,
  accountId: string,
  { folders, locations }: DiscoveredPlaces,
  knownBefore: readonly string[],
): void {
  const mailbox = new MailboxRepo(db)
  db.transaction(() => {
    new AccountRepo(db).upsertFolders(accountId, folders)
    if (!locations) return
    // A parent may be listed after its children, and can be named only once it is stored.
    for (const location of locations) mailbox.upsertLocation({ ...location, accountId, parentRemoteId: undefined })
    for (const location of locations) mailbox.upsertLocation({ ...location, accountId })

    const listed = JSON.stringify(locations.map(({ remoteId }) => remoteId))
    const gone = `account_id = @accountId AND id IN (SELECT value FROM json_each(@knownBefore))
      AND remote_id NOT IN (SELECT value FROM json_each(@listed))`
    const values = { accountId, listed, knownBefore: JSON.stringify(knownBefore) }
    // Mail outlives its label, but not its folder. So the folder stays, among the deleted ones, until its mail has left.
    db.prepare(`DELETE FROM mail_location WHERE kind = 'label' AND ${gone}`).run(values)
    db.prepare(`
      UPDATE mail_location SET system_role = 'deleteditems', parent_id = NULL, watched = 0, can_move_to = 0 WHERE ${gone}
    `).run(values)
    const deletedFolder = `account_id = @accountId AND id NOT IN (SELECT value FROM json_each(@listedFolders))
      AND id IN (SELECT remote_id FROM mail_location WHERE system_role = 'deleteditems')`
    const folderValues = { accountId, listedFolders: JSON.stringify(folders.map(({ id }) => id)) }
    // Without its role it counts as new when it returns, and is then watched again if it should be.
    db.prepare(`
      UPDATE folder SET watched = 0, well_known = NULL, delta_link = NULL WHERE ${deletedFolder}
    `).run(folderValues)
    db.prepare(`
      DELETE FROM folder WHERE ${deletedFolder} AND NOT EXISTS (SELECT 1 FROM message WHERE folder_id = folder.id)
    `).run(folderValues)
  })()
}
