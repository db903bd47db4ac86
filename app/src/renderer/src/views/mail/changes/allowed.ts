import type { MailboxCapabilitiesView, MailLocationView } from '#shared/views/mailbox.ts'
import { locationPath, sourceLocation } from '../rail/locations.ts'
import type { InboxState } from '../state/inbox-state.ts'

export type ChangeName = 'archive' | 'move' | 'setRead' | 'labels' | 'createLocation'

/** Whether the mailbox can be changed in that way now. */
export function allows(capabilities: MailboxCapabilitiesView | undefined, change: ChangeName): boolean {
  return capabilities !== undefined && !capabilities.writePreparation && capabilities[change] === 'available'
}

/** What the list's conversations can be taken out of. Undefined where there is no such place. */
export function sourceOf({ locationId, locations, capabilities }: InboxState): string | undefined {
  return sourceLocation(locationId, locations, capabilities?.locationModel)
}

/** Inbox and the like first, then all others by the path that is shown. */
export function destinationsFrom(source: string, locations: readonly MailLocationView[]): MailLocationView[] {
  const place = (location: MailLocationView) => (location.systemRole ? '' : locationPath(location, locations))
  return locations
    .filter(({ id, canMoveTo }) => canMoveTo && id !== source)
    .sort((a, b) => place(a).localeCompare(place(b)))
}
