/*
 * Answers the windows' calls about conversations with Vesk. A conversation belongs to a thread, to
 * a task or to neither, and the same pair of ids finds its history and tells whether a question is
 * out. The handlers narrow what was sent and turn stored rows into views, while asking and
 * applying are left to questions and proposals.
 */
import type { ChatCalls } from '#shared/bridge.ts'
import type { Services } from '../boot.ts'
import { asId, asText } from './arguments.ts'
import { toChatTurns } from './chat-views.ts'
import type { Handlers } from './handlers.ts'

/** Each thread that a question mentions takes its share of what one request can hold. */
const MAX_REFS = 5

export function chatHandlers(services: Services): Handlers<ChatCalls> {
  const { chat, proposals, questions, tasks } = services
  const historyOf = (threadId: string | null, taskId?: string) => {
    const turns = toChatTurns(services, chat.history(threadId, undefined, taskId))
    const newest = turns.at(-1)
    // A user's turn can also be last because its answer was lost when the application quit, so the
    // role alone doesn't show that one is on its way.
    const isOut = newest?.role === 'user' && questions.isAnswering(threadId, taskId)
    return isOut ? [...turns.slice(0, -1), { ...newest, isBeingAnswered: true }] : turns
  }
  return {
    chatHistory: (threadId, taskId) => {
      const aboutTask = asText(taskId)
      // Empty text counts as no task here, as it does in askVesk.
      if (!aboutTask) return historyOf(asText(threadId) ?? null)
      const task = tasks.byId(aboutTask)
      // The thread is taken from the stored task, not from what the window sent.
      return task ? historyOf(task.thread_id, task.id) : []
    },
    askVesk: async (threadId, question, refs, taskId) => {
      // References that are no text are dropped before the cut, so they take no place: of 7 and
      // five ids, all five ids stay.
      const { turnId, ...outcome } = await questions.ask({
        threadId: asText(threadId) ?? null,
        question: asText(question) ?? '',
        refs: Array.isArray(refs) ? refs.filter((ref) => typeof ref === 'string').slice(0, MAX_REFS) : [],
        taskId: asText(taskId) || undefined,
      })
      // A refused question has no turn, and its outcome goes back without one. Otherwise the turn
      // is read from the store, so its view is built just as in the history.
      const stored = turnId === undefined ? null : chat.turn(turnId)
      return stored ? { ...outcome, turn: toChatTurns(services, [stored])[0] } : outcome
    },
    applyProposal: (proposalId) => proposals.apply(asId(proposalId)),
    declineProposal: (proposalId) => proposals.decline(asId(proposalId)),
    chatConversations: () =>
      chat.conversations().map(({ threadId, taskId, subject, ...conversation }) => ({
        ...conversation,
        threadId: threadId ?? undefined,
        taskId: taskId ?? undefined,
        subject: subject ?? undefined,
      })),
  }
}
