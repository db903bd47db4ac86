import { localDay } from '@tolvane/core/days.ts'
import type { TriageCategory } from '@tolvane/core/repos/agents/classification.ts'
import { snoozeDay } from '@tolvane/core/repos/agents/triage.ts'
import { parseMailRoute } from '@tolvane/core/repos/mail/mail-route.ts'
import type { ThreadCalls } from '#shared/bridge.ts'
import { judgeAction } from '../actions/feedback.ts'
import { completeThread, markThreadUnread, setThreadHidden, snoozeThread } from '../actions/thread-actions.ts'
import type { Services } from '../boot.ts'
import { asChoice, asId, asText, refuse } from './arguments.ts'
import { clampBoardOffsets, clampLimit } from './bounds.ts'
import type { Handlers } from './handlers.ts'
import { parseMailListOptions } from './mail-list-options.ts'
import { rowsToSend, toMailListItem, toThreadMessage, toTriageRow } from './thread-views.ts'

export function threadHandlers(services: Services): Handlers<ThreadCalls> {
  const { db, journal, mail, triage, board } = services
  const user = { db, journal, agent: 'system' } as const
  return {
    recentMail: (limit, options) =>
      mail.recentMessages(clampLimit(limit, 200), parseMailListOptions(options)).map(toMailListItem),
    recentMailCount: (options) => mail.recentMailCount(parseMailListOptions(options)),
    searchMail: (query, limit) => mail.search(asText(query) ?? '', clampLimit(limit, 50)),
    threadMessages: (threadId) => {
      const attachments = Map.groupBy(mail.threadAttachments(asId(threadId)), ({ message_id }) => message_id)
      return rowsToSend(mail.threadMessages(asId(threadId))).map((row) =>
        toThreadMessage(row, attachments.get(row.id) ?? []),
      )
    },
    threadMessage: (threadId, messageId) => {
      const row = mail.threadMessages(asId(threadId)).find(({ id }) => id === messageId)
      return row ? toThreadMessage(row, mail.messageAttachments(row.id)) : null
    },
    routeCounts: () => mail.routeCounts(),
    board: (limit, route, offsets) =>
      board.columns(new Date(), clampLimit(limit, 25), parseMailRoute(asText(route)), clampBoardOffsets(offsets)),

    triageQueue: (category, limit) =>
      triage.queue({ category: asQueue(category), limit: clampLimit(limit, 100) }).map(toTriageRow),
    triageCounts: () => triage.counts(),
    hiddenThreadCount: () => triage.hiddenCount(),
    restoreHiddenThreads: () => triage.restoreAllHidden(),

    completeThread: (threadId, newestShown) => completeThread(user, asId(threadId), asText(newestShown)),
    snoozeThread: (threadId, preset, newestShown) => {
      const until = snoozeDay(asChoice(preset, ['next-week']) ?? 'tomorrow', localDay(new Date()))
      return snoozeThread(user, asId(threadId), until, asText(newestShown))
    },
    setThreadHidden: (threadId, hidden) => setThreadHidden(user, asId(threadId), hidden === true),
    markThreadUnread: (threadId, unread) => markThreadUnread(user, asId(threadId), unread === true),
    recordFeedback: (actionId, verdict, note) => {
      const judged = asChoice(verdict, ['good', 'wrong']) ?? refuse('What an agent did is either good or wrong.')
      judgeAction(services, asId(actionId), judged, asText(note))
    },
  }
}

/** Undefined for all of them. A queue that doesn't exist is empty. */
function asQueue(category: unknown): TriageCategory | undefined {
  const name = asText(category) || 'all'
  return name === 'all' ? undefined : (name as TriageCategory)
}
