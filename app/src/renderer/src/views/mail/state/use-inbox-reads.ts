import { useCallback, useState } from 'react'
import type { SyncState } from '#shared/views/connection.ts'
import { usePolling } from '../../../hooks/use-polling.ts'
import { useReading } from '../../../hooks/use-reading.ts'
import { useChangesElsewhere } from '../../../window/changes-elsewhere.ts'
import { DRAFTS } from '../rail/locations.ts'
import { type InboxState, listedSet, listQuery } from './inbox-state.ts'
import {
  capabilitiesFailed,
  capabilitiesRead,
  listFailed,
  listRead,
  locationsFailed,
  locationsRead,
  totalRead,
  type Update,
} from './list-transitions.ts'

const PREPARATION_MS = 2000
/** The first pass over a mailbox takes minutes, and its mail shows as it comes. */
const ARRIVING_MS = 5000

export interface InboxReads {
  /** Each ends when what it has read shows. */
  readonly refreshList: () => Promise<void>
  readonly refreshMailbox: () => Promise<unknown>
}

/** Keeps the state at what the store says: of the mailbox, and of the list that is chosen in it. */
export function useInboxReads(state: InboxState, update: Update, sync: SyncState | undefined): InboxReads {
  const { locationId, capabilities, list, pane, revision } = state
  const isReading = pane === 'reader'

  const { refresh: refreshLocations } = useReading({
    subject: locationId,
    read: () => window.tolvane.mailLocations(),
    onRead: (locations) => update(locationsRead(locations)),
    onFailure: () => update(locationsFailed),
  })
  // Apart from the locations: the provider may have to be asked for this, and the list doesn't wait for that.
  const { refresh: refreshCapabilities } = useReading({
    subject: locationId,
    read: () => window.tolvane.mailboxCapabilities(),
    onRead: (capabilities) => update(capabilitiesRead(capabilities)),
    onFailure: () => update(capabilitiesFailed),
  })
  usePolling(capabilities?.writePreparation ? PREPARATION_MS : null, async () => {
    const news = await window.tolvane.mailboxCapabilities().catch(() => null) // the next turn asks again
    if (news) update(capabilitiesRead(news))
  })

  // Mail that comes while the user reads would change what "next" means.
  const syncedAt = useUnlessReading(sync?.lastSyncAt, isReading)
  const changesElsewhere = useUnlessReading(useChangesElsewhere().count, isReading)
  const draftChanges = useUnlessReading(state.draftChanges, isReading)

  const query = listQuery(state)
  const reading = JSON.stringify([listedSet(state), revision, syncedAt, changesElsewhere])
  const isChosen = locationId !== DRAFTS && (locationId !== '' || state.hasFailed.locations)
  const { refresh: refreshRows } = useReading({
    subject: isChosen ? JSON.stringify([query, reading]) : null,
    again: draftChanges,
    read: async () => {
      const readAt = new Date().toISOString()
      return { query, reading, readAt, rows: await window.tolvane.mailboxPage(query) }
    },
    onRead: (list) => update(listRead(list)),
    onFailure: (sentence) => update(listFailed(sentence)),
  })
  // Counting takes the store much longer than a page. It waits until that shows, and another page needs no other count.
  const { refresh: refreshTotal } = useReading({
    subject: list?.reading ?? null,
    read: () => window.tolvane.mailboxCount({ ...list?.query, offset: 0 }),
    onRead: (total) => update(totalRead(total)),
    onFailure: () => update(totalRead(null)),
  })
  const refreshList = useCallback(async () => {
    await refreshRows()
    await refreshTotal()
  }, [refreshRows, refreshTotal])
  usePolling(sync?.running && !isReading ? ARRIVING_MS : null, refreshList)
  return { refreshList, refreshMailbox: () => Promise.all([refreshLocations(), refreshCapabilities()]) }
}

/** What happens while the user reads waits for the list. */
function useUnlessReading<Value>(value: Value, isReading: boolean): Value {
  const [heard, setHeard] = useState(value)
  if (!isReading && heard !== value) setHeard(value)
  return isReading ? heard : value
}
