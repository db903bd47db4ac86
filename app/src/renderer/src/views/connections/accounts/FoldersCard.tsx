/*
 * Splits the folders into those watched when the card was mounted and a foldable list of the rest.
 * The split stays fixed while the rows draw from the current props, so a folder that was just
 * stopped shows its new state in its old place.
 */
import { useState } from 'react'
import type { ConnectedFolder } from '#shared/views/connection.ts'
import { SettingsCard } from '../parts/SettingsCard.tsx'
import { FolderRow, type FolderRowProps } from './FolderRow.tsx'
import './FoldersCard.css'

export interface FoldersCardProps extends Pick<FolderRowProps, 'attempt' | 'onRefresh'> {
  readonly folders: readonly ConnectedFolder[]
}

/** Which folders the sync follows. */
export function FoldersCard({ folders, attempt, onRefresh }: FoldersCardProps) {
  // As they were when the user came: a folder that moved at once would leave another one under the pointer.
  const [watched] = useState(() => new Set(folders.filter((folder) => folder.watched).map(({ id }) => id)))
  // Sorted into a new array, as the prop is readonly, and before the split, so both lists come out
  // in order.
  const sorted = folders.toSorted((one, other) => one.displayName.localeCompare(other.displayName))
  // A folder that first turns up after mounting is not in the set and lands here, even if it is
  // watched.
  const others = sorted.filter(({ id }) => !watched.has(id))
  const list = (shown: readonly ConnectedFolder[]) => (
    <ul className="folder-list">
      {shown.map((folder) => (
        <FolderRow key={folder.id} folder={folder} attempt={attempt} onRefresh={onRefresh} />
      ))}
    </ul>
  )
  return (
    <SettingsCard
      title="Folders watched"
      about="Sent matters as much as Inbox — it is what the agents learn your voice and your past commitments from."
    >
      {list(sorted.filter(({ id }) => watched.has(id)))}
      {others.length > 0 && (
        <details className="folders-card__others" open={watched.size === 0}>
          <summary>
            {others.length} more {others.length === 1 ? 'folder' : 'folders'}
          </summary>
          {list(others)}
        </details>
      )}
    </SettingsCard>
  )
}
