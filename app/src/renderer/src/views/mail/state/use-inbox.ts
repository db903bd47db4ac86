import { useReducer, useState } from 'react'
import { useChatChanges } from '../../../window/chat-changes.ts'
import { readUpdateInbox } from '../../../window/updates/update-resume.ts'
import type { ViewPrefsAccess } from '../../../window/use-view-prefs.ts'
import { type MailboxChanges, useMailboxChanges } from '../changes/use-mailbox-changes.ts'
import type { InboxFilters } from '../header/filters.ts'
import type { InboxProps } from '../Inbox.tsx'
import { type InboxState, startState } from './inbox-state.ts'
import { filtered, type Transition, type Update } from './list-transitions.ts'
import { changedInChat } from './reader-transitions.ts'
import { type InboxReads, useInboxReads } from './use-inbox-reads.ts'
import { useRoute } from './use-route.ts'
import { useUpdateResume } from './use-update-resume.ts'

/** The screen's state, and what alters it. */
export interface InboxModel {
  readonly state: InboxState
  readonly update: Update
  readonly reads: InboxReads
  readonly changes: MailboxChanges
  readonly filter: (change: Partial<InboxFilters>) => void
}

export function useInbox(options: InboxProps, viewPrefs: ViewPrefsAccess): InboxModel {
  const { connection, initialDrafts = false, routeFocus, onRefresh } = options
  const [resume] = useState(readUpdateInbox)
  const [state, update] = useReducer(
    (last: InboxState, transition: Transition) => transition(last),
    { onDrafts: initialDrafts, route: routeFocus ?? viewPrefs.prefs?.mailRoute ?? '', resume },
    startState,
  )
  const { route } = state.filters
  const settleRoute = useRoute({ ...options, route, viewPrefs, isResumed: resume !== undefined }, update)
  useUpdateResume(state)

  const chatChanges = useChatChanges()
  const [heard, setHeard] = useState(chatChanges)
  if (heard !== chatChanges) {
    setHeard(chatChanges)
    update(changedInChat(chatChanges.hiddenThreadIds))
  }
  return {
    state,
    update,
    reads: useInboxReads(state, update, connection?.sync),
    changes: useMailboxChanges(state, update, onRefresh),
    filter(change) {
      update(filtered(change))
      if (change.route !== undefined) settleRoute(change.route)
    },
  }
}
