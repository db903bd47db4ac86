import { useEffect } from 'react'
import { consumeUpdateInbox, rememberUpdateInbox } from '../../../window/updates/update-resume.ts'
import { type InboxState, listQuery } from './inbox-state.ts'

/** An update that restarts the application brings the user back to this place, once. */
export function useUpdateResume(state: InboxState): void {
  const query = JSON.stringify(listQuery(state))
  const threadId = state.pane === 'reader' ? state.opened?.threadId : undefined
  useEffect(consumeUpdateInbox, [])
  useEffect(() => rememberUpdateInbox({ query: JSON.parse(query), threadId }), [query, threadId])
}
