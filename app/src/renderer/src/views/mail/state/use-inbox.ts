/*
 * Holds the mail screen's state in one reducer whose actions are themselves functions from state
 * to state, and gives that state and its `update` to the hooks that read the mailbox, change it,
 * follow the route and remember the place. What they learn comes back as transitions through the
 * same `update`. A new navigation number and changes made elsewhere in the window become
 * transitions during render.
 */
import { useReducer, useState } from 'react'
import type { ConnectionStatus } from '#shared/views/connection.ts'
import { useChangesElsewhere } from '../../../window/changes-elsewhere.ts'
import { readUpdateInbox } from '../../../window/resume.ts'
import type { ViewPrefsAccess } from '../../../window/use-view-prefs.ts'
import { type MailboxChanges, useMailboxChanges } from '../changes/use-mailbox-changes.ts'
import type { InboxFilters } from '../header/filters.ts'
import { type InboxState, startState } from './inbox-state.ts'
import { filtered, type Transition, type Update } from './list-transitions.ts'
import { changedElsewhere, readerLeft } from './reader-transitions.ts'
import { type InboxReads, useInboxReads } from './use-inbox-reads.ts'
import { useResume } from './use-resume.ts'
import { type RouteAccess, useRoute } from './use-route.ts'

export interface InboxOptions extends RouteAccess {
  readonly connection: ConnectionStatus | undefined
  /** Opens on the application's own drafts. */
  readonly initialDrafts?: boolean
  readonly onRefresh?: () => void
  /** Another number with each navigation: whoever asks for the mail again wants to see the list. */
  readonly navigation?: number
}

/** The screen's state, and what alters it. */
export interface InboxModel {
  readonly state: InboxState
  readonly update: Update
  readonly reads: InboxReads
  readonly changes: MailboxChanges
  readonly filter: (change: Partial<InboxFilters>) => void
}

export function useInbox(options: InboxOptions, viewPrefs: ViewPrefsAccess): InboxModel {
  const { connection, initialDrafts = false, routeFocus, onRefresh, navigation } = options
  // Read on the first render, before the effect in `useResume` runs `consumeUpdateInbox`. Later
  // renders keep this value.
  const [resume] = useState(readUpdateInbox)
  // `??` lets '' through, so a `routeFocus` on all mail isn't replaced by the stored route.
  const [state, update] = useReducer(
    (last: InboxState, transition: Transition) => transition(last),
    { onDrafts: initialDrafts, route: routeFocus ?? viewPrefs.prefs?.mailRoute ?? '', resume },
    startState,
  )
  const { route } = state.filters
  const settleRoute = useRoute({ ...options, route, viewPrefs, isResumed: resume !== undefined }, update)
  useResume(state)

  const [followed, setFollowed] = useState(navigation)
  // Recording the number first keeps the render that follows from doing this again. The number at
  // mount counts as followed already.
  if (followed !== navigation) {
    setFollowed(navigation)
    update(readerLeft)
  }

  const elsewhere = useChangesElsewhere()
  const [heard, setHeard] = useState(elsewhere)
  // Compared by identity, so another object with the same threads in it is applied again.
  if (heard !== elsewhere) {
    setHeard(elsewhere)
    update(changedElsewhere(elsewhere.hiddenThreadIds))
  }
  const reads = useInboxReads(state, update, connection?.sync)
  return {
    state,
    update,
    reads,
    changes: useMailboxChanges(state, update, reads.refreshList, onRefresh),
    filter(change) {
      update(filtered(change))
      // '' is a route too, so the test is for undefined: going back to all mail must also reach
      // the preferences and the sidebar.
      if (change.route !== undefined) settleRoute(change.route)
    },
  }
}
