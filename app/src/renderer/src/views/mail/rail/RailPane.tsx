/*
 * Connects the rail to the inbox state and owns the dialog for a new location. Choosing a location
 * is a state transition, while a drop becomes a move through `changes`, from the current source to
 * the row dropped on. After the dialog, whether it made something or was closed, the mailbox is
 * read again so that the rail shows what is there.
 */
import { useState } from 'react'
import { providerLabel } from '#shared/text/mailbox-labels.ts'
import type { MailProvider } from '#shared/views/connection.ts'
import type { MailLocationView } from '#shared/views/mailbox.ts'
import { allows, sourceOf } from '../changes/allowed.ts'
import { topLevelLocationNames } from '../locations/location-names.ts'
import { NewLocationDialog } from '../locations/NewLocationDialog.tsx'
import { noticeShown } from '../state/change-transitions.ts'
import { noticeOf, threadsOf } from '../state/inbox-state.ts'
import { locationChosen } from '../state/list-transitions.ts'
import type { InboxModel } from '../state/use-inbox.ts'
import { LocationRail } from './LocationRail.tsx'
import type { RailToggle } from './use-rail-toggle.ts'

export interface RailPaneProps {
  readonly inbox: InboxModel
  readonly provider: MailProvider | undefined
  readonly toggle: RailToggle
}

/** The rail with what it changes in the mailbox: conversations are dropped on it, and it gets new locations. */
export function RailPane({ inbox: { state, update, reads, changes }, provider, toggle }: RailPaneProps) {
  const { locations, locationId, capabilities } = state
  const [isCreating, setIsCreating] = useState(false)
  // Any model other than labels counts as folders, also while the capabilities aren't known yet.
  const noun = capabilities?.locationModel === 'labels' ? 'label' : 'folder'
  const providerName = providerLabel(provider)
  // Undefined if moving isn't allowed or there is nowhere to move from. The rail then makes no row
  // a drop target.
  const source = allows(capabilities, 'move') ? sourceOf(state) : undefined

  const move = (destinationLocationId: string, threadIds: readonly string[]) => {
    // A drop can carry no ids, and that must not start an empty change.
    if (!source || threadIds.length === 0) return
    // Moves the dragged ids, which needn't be the conversations selected in the state.
    changes.changeSelection(threadsOf(threadIds), { kind: 'move', sourceLocationId: source, destinationLocationId })
  }
  // The notice confirms the new location at once; its row appears only when the reread locations
  // reach the state.
  const showCreated = ({ displayName }: MailLocationView) => {
    setIsCreating(false)
    update(noticeShown(noticeOf(`Created ${noun} “${displayName}” in ${providerName}.`, 6)))
    reads.refreshMailbox()
  }
  // For `canCreate`, unsupported becomes undefined, which removes the plus button. Support that
  // isn't allowed at the moment gives false and leaves the button visible but disabled.
  return (
    <>
      <LocationRail
        locations={locations}
        current={locationId}
        noun={noun}
        source={source}
        onChoose={(id) => update(locationChosen(id))}
        onDropThreads={move}
        canCreate={capabilities?.createLocation === 'unsupported' ? undefined : allows(capabilities, 'createLocation')}
        onCreate={() => setIsCreating(true)}
        onHide={toggle.hide}
        hideRef={toggle.hideRef}
      />
      {isCreating && capabilities && (
        <NewLocationDialog
          model={capabilities.locationModel}
          providerName={providerName}
          existingNames={topLevelLocationNames(locations)}
          onClose={() => {
            setIsCreating(false)
            reads.refreshMailbox() // one that could not be made may have turned out to exist
          }}
          onCreated={showCreated}
        />
      )}
    </>
  )
}
