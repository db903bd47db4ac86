import type { TriageCategory } from '@tolvane/core/repos/agents/classification.ts'
import { TriageRepo } from '@tolvane/core/repos/agents/triage.ts'
import { MailRepo } from '@tolvane/core/repos/mail/mail.ts'
import {
  ACTION_COMPLETE_THREAD,
  ACTION_HIDE_THREAD,
  ACTION_MARK_UNREAD,
  ACTION_REFILE_THREAD,
  ACTION_SNOOZE_THREAD,
} from './action-types.ts'
import { type ActionDeps, recordAction, type UserAction } from './record-action.ts'

// What the user does to a thread. The mailbox is not touched. Each gives the id of the journal entry, or null when there
// was nothing to do. `newestShown` is the time of the newest message that the user was shown: when somebody else has written
// since, a thread that the user wants out of sight stays, or the agents would never judge the new mail.

export function completeThread(deps: ActionDeps, threadId: string, newestShown?: string): string | null {
  return changeThread(deps, threadId, (triage, subject) => {
    if (newestShown !== undefined && triage.isAnswered(threadId, newestShown)) return null
    const before = triage.complete(threadId)
    if (!before) return null
    const summary = `Closed ${subject}`
    return { type: ACTION_COMPLETE_THREAD, summary, payload: before, inverse: { threadId, ...before } }
  })
}

export function snoozeThread(deps: ActionDeps, threadId: string, until: string, newestShown?: string): string | null {
  return changeThread(deps, threadId, (triage, subject) => {
    if (newestShown !== undefined && triage.isAnswered(threadId, newestShown)) return null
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

/**
 * Corrects where the Reviewer has filed the thread. Its score, its deadline and whether it is a matter of safety stay as the
 * Reviewer found them. A held thread is filed nowhere yet: its category is only a guess.
 */
export function refileThread(
  deps: ActionDeps,
  threadId: string,
  { category, reason }: { readonly category: TriageCategory; readonly reason: string },
): string | null {
  const triage = new TriageRepo(deps.db)
  return deps.db.transaction(() => {
    const before = triage.current(threadId)
    if (!before) throw new Error('The Reviewer has not read this thread yet, so there is nothing to move.')
    if (before.category === category && before.held === 0) return null
    const { id: classificationId, supersededId } = triage.classify({
      threadId,
      agent: deps.agent,
      urgencyScore: before.urgency_score,
      category,
      confidence: 1,
      reasoning: reason,
      deadlineAt: before.deadline_at,
      safety: before.safety === 1,
    })
    const previously = before.category === category ? 'held' : spokenCategory(before.category)
    const actionId = record(deps, threadId, {
      type: ACTION_REFILE_THREAD,
      summary: `Filed ${quotedThread(deps, threadId)} as ${spokenCategory(category)}, was ${previously}`,
      payload: { from: before.category, to: category, reason },
      inverse: { classificationId, supersededId },
    })
    triage.setActionId(classificationId, actionId)
    return actionId
  })()
}

export function spokenCategory(category: TriageCategory): string {
  return category.replace('_', ' ')
}

function changeThread(
  deps: ActionDeps,
  threadId: string,
  change: (triage: TriageRepo, subject: string) => UserAction | null,
): string | null {
  return deps.db.transaction(() => {
    const action = change(new TriageRepo(deps.db), quotedThread(deps, threadId))
    return action && record(deps, threadId, action)
  })()
}

export function quotedThread({ db }: Pick<ActionDeps, 'db'>, threadId: string): string {
  return `"${new MailRepo(db).threadSubject(threadId) ?? threadId}"`
}

function record(deps: ActionDeps, threadId: string, action: UserAction): string {
  return recordAction(deps, { targetKind: 'thread', targetId: threadId }, action)
}
