/*
 * Turns the scope of a conversation into the words that introduce it and into the key under which
 * its state is kept. Both functions look at the task first and at the thread second, so a task
 * with mail counts as a task throughout. The texts are constants, built once when the module
 * loads, and callers share the same objects.
 */
import { MAX_CHAT_REFS } from './mentions.ts'

/** What a conversation is about: a task with its mail, if it has one, else a mail, else neither. */
export interface ChatScope {
  /**
   * Null when no mail is involved, which is the case for a personal task and for the general
   * conversation.
   */
  readonly threadId: string | null
  /**
   * Left out unless the conversation is about a task. It is compared with `undefined`, so null
   * would count as a task.
   */
  readonly taskId?: string
}

/** What the user is told of a conversation before the first question. */
export interface ChatScopeCopy {
  readonly reads: string
  readonly actions: string
  readonly returns: string
  /** First questions, for those who don't know what to ask. */
  readonly suggestions: readonly string[]
}

/**
 * Ends without a full stop because TASK_WITH_MAIL goes on with ", plus propose actions on the
 * linked email".
 */
const TASK_ACTIONS = 'replace working details, append a progress note, change owner or due date, and complete or reopen'
const TASK_RETURNS =
  'a grounded answer, extracted values, exact write previews, ordered actions, and durable results with Undo'

const TASK_WITH_MAIL: ChatScopeCopy = {
  reads: 'task details, owner, due date, recent notes, linked email, drafts, and recent chat',
  actions: `${TASK_ACTIONS}, plus propose actions on the linked email`,
  returns: TASK_RETURNS,
  suggestions: [
    'Add the answer or result as a progress note',
    'Update the task details with your recommendation',
    'Set the owner and due date from the source',
    'Is this ready to mark done?',
  ],
}

const PERSONAL_TASK: ChatScopeCopy = {
  reads: 'task details, owner, due date, recent notes, and recent task chat; this personal task has no linked email',
  actions: TASK_ACTIONS,
  returns: TASK_RETURNS,
  suggestions: [
    'Turn my notes into the next concrete action',
    'Update the task details with your recommendation',
    'Add this decision as a progress note',
    'Is this ready to mark done?',
  ],
}

const MAIL: ChatScopeCopy = {
  reads:
    'the newest messages, attachments, review score and reason, open tasks, drafts, recent chat, memory, and rules',
  actions:
    'draft a reply, extract tasks, refile, snooze, mark done or unread, hide locally, and remember a fact or rule',
  returns:
    'a grounded answer, commitments and deadlines, reviewable actions, draft status, and durable results with Undo',
  suggestions: [
    'What needs my attention here?',
    'Draft a reply for me to review',
    'Find every commitment and deadline',
    'Should I file, snooze, or complete this?',
  ],
}

/**
 * The limit comes from the constant, so the text follows when that changes.
 */
const GENERAL: ChatScopeCopy = {
  reads: `your question, recent chat, memory, rules, and up to ${MAX_CHAT_REFS} email threads you add with @`,
  actions: 'remember facts or rules; one attached thread can also receive the same safe email actions',
  returns: 'answers and comparisons grounded only in the visible attached sources, plus reviewable actions',
  suggestions: [
    'Explain what you can read and change',
    'Help me turn a preference into a mailbox rule',
    'Compare the email threads I add with @',
  ],
}

export function chatScope({ threadId, taskId }: ChatScope): ChatScopeCopy {
  // The task decides before the thread does. Were the thread looked at first, a task with mail
  // would get the words for plain mail.
  if (taskId !== undefined) return threadId === null ? PERSONAL_TASK : TASK_WITH_MAIL
  return threadId === null ? GENERAL : MAIL
}

/** Names what the window keeps of a conversation, in its own memory and in its storage. */
export function conversationKey({ threadId, taskId }: ChatScope): string {
  // Task "7" with thread "a" gives `task:7`, and the thread is left out: the task's conversation
  // shares no draft or queue with the one about the mail itself. Thread "a" alone gives
  // `thread:a`.
  const about = taskId !== undefined ? `task:${taskId}` : threadId !== null ? `thread:${threadId}` : 'focused'
  // Queues in `localStorage` are found again by this exact text. With another prefix, those stored
  // earlier would no longer be read.
  return `tolvane-chat-queue:${about}`
}
