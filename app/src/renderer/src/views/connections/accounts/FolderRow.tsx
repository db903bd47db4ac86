/*
 * Draws one mail folder with its watch state and the button that flips it. Each row has an action
 * state of its own, so a change in one leaves the buttons of the others usable. The row never sets
 * the new state itself: it arrives as a new folder prop once the parent has refreshed.
 */
import { color } from '@tolvane/ui/color.ts'
import type { ConnectedFolder } from '#shared/views/connection.ts'
import { Button } from '../../../components/Button.tsx'
import { Dot } from '../../../components/Dot.tsx'
import { firstClick } from '../../../components/first-click.ts'
import { formatWhen } from '../../../components/format-when.ts'
import type { Attempt } from '../../../hooks/use-problem.ts'
import { useMailboxAction } from './use-mailbox-action.ts'
import './FolderRow.css'

export interface FolderRowProps {
  readonly folder: ConnectedFolder
  readonly attempt: Attempt
  readonly onRefresh: () => Promise<void>
}

export function FolderRow({ folder, attempt, onRefresh }: FolderRowProps) {
  const { id, displayName, watched } = folder
  const { running, act } = useMailboxAction<'watch'>(attempt, onRefresh)
  return (
    <li className="folder-row" data-watched={watched}>
      <Dot color={watched ? color.ok : color.borderStrong} />
      <span className="folder-row__name">{displayName}</span>
      <span className="folder-row__state">{stateOf(folder)}</span>
      <Button
        aria-label={`${watched ? 'Stop' : 'Watch'} ${displayName}`}
        disabled={running !== null}
        focusableWhenDisabled
        onClick={firstClick(() => act('watch', () => window.tolvane.setFolderWatched(id, !watched)))}
      >
        {watched ? 'Stop' : 'Watch'}
      </Button>
    </li>
  )
}

function stateOf({ watched, syncedAt, hasDeltaToken }: ConnectedFolder): string {
  // Comes first, so a folder that was synced once and then stopped reads "not watched" and not its
  // old sync time.
  if (!watched) return 'not watched'
  if (syncedAt) return `synced ${formatWhen(syncedAt)}`
  // Without a time, a delta token is still taken as a sign of an earlier sync.
  return hasDeltaToken ? 'synced earlier' : 'never synced'
}
