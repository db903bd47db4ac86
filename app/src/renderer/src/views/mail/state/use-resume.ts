import { useEffect } from 'react'
import { consumeUpdateInbox, rememberUpdateInbox } from '../../../window/resume.ts'
import { type InboxState, listQuery } from './inbox-state.ts'

/** Whoever had to leave in the middle of something comes back to this place, once, also after an update's restart. */
export function useResume(state: InboxState): void {
  const { composer } = state
  const query = JSON.stringify(listQuery(state))
  const threadId = state.pane === 'reader' ? state.opened?.threadId : undefined
  useEffect(consumeUpdateInbox, [])
  useEffect(() => rememberUpdateInbox({ query: JSON.parse(query), threadId, composer }), [query, threadId, composer])
}
