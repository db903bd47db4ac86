import { TriageRepo } from '@tolvane/core/repos/agents/triage.ts'
import { MailRepo } from '@tolvane/core/repos/mail/mail.ts'
import { ACTION_COMPLETE_THREAD, ACTION_HIDE_THREAD, ACTION_MARK_UNREAD, ACTION_SNOOZE_THREAD } from './action-types.ts'
import { type ActionDeps, recordAction, type UserAction } from './record-action.ts'

// What the user does to a thread. The mailbox is not touched. Each gives the id of the journal entry, or null when there
// was nothing to do.

export function completeThread(deps: ActionDeps, threadId: string): string | null {
  return changeThread(deps, threadId, (triage, subject) => {
    const before = triage.complete(threadId)
    if (!before) return null
    const summary = `Closed ${subject}`
    return { type: ACTION_COMPLETE_THREAD, summary, payload: before, inverse: { threadId, ...before } }
  })
}

export function snoozeThread(deps: ActionDeps, threadId: string, until: string): string | null {
  return changeThread(deps, threadId, (triage, subject) => {
    const before = triage.snooze(threadId, until)
    if (!before) return null
    const summary = `Snoozed ${subject} until ${until}`
    return { type: ACTION_SNOOZE_THREAD, summary, payload: { until, ...before }, inverse: { threadId, ...before } }
  })
}

export function setThreadHidden(deps: ActionDeps, threadId: string, hidden: boolean): string | null {
  return changeThread(deps, threadId, (triage, subject) => {
    const before = triage.hide(threadId, hidden ? new Date().toISOString() : null)
    if (!before) return null
    const summary = hidden ? `Hid ${subject}` : `Put ${subject} back in the list`
    return { type: ACTION_HIDE_THREAD, summary, payload: { hidden, ...before }, inverse: { threadId, ...before } }
  })
}

export function markThreadUnread(deps: ActionDeps, threadId: string, unread: boolean): string | null {
  return changeThread(deps, threadId, (triage, subject) => {
    const before = triage.markUnread(threadId, unread ? new Date().toISOString() : null)
    if (!before) return null
    const summary = unread ? `Marked ${subject} unread here` : `Cleared the unread mark on ${subject}`
    return { type: ACTION_MARK_UNREAD, summary, payload: { unread, ...before }, inverse: { threadId, ...before } }
  })
}

function changeThread(
  deps: ActionDeps,
  threadId: string,
  change: (triage: TriageRepo, subject: string) => UserAction | null,
): string | null {
  return deps.db.transaction(() => {
    const subject = new MailRepo(deps.db).threadSubject(threadId) ?? threadId
    const action = change(new TriageRepo(deps.db), `"${subject}"`)
    return action && recordAction(deps, { targetKind: 'thread', targetId: threadId }, action)
  })()
}
