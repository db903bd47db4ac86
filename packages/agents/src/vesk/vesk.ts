import type { Db } from '@tolvane/core/db/store.ts'
import { failureText } from '@tolvane/core/failure-text.ts'
import type { Journal } from '@tolvane/core/journal.ts'
import { ChatRepo, type ChatTurn, type NewChatProposal } from '@tolvane/core/repos/agents/chat.ts'
import type { ChatProposal, SourceRevision } from '@tolvane/core/repos/agents/chat-proposal.ts'
import { MemoryRepo } from '@tolvane/core/repos/agents/memory.ts'
import type { Profile } from '@tolvane/core/repos/settings/profile.ts'
import { type TaskDetail, TaskRepo } from '@tolvane/core/repos/tasks/tasks.ts'
import { clipped } from '@tolvane/core/text/text-start.ts'
import type { CompletionResult, ProviderAdapter } from '@tolvane/providers/provider.ts'
import { LimitExhaustedError } from '@tolvane/providers/provider-errors.ts'
import { PROMPT_BUDGET_CHARS } from '../pass/agent-pass.ts'
import { trimmed } from '../pass/answer-fields.ts'
import { gatherContext, type PromptContext } from '../prompt/prompt-context.ts'
import {
  ThreadChangedDuringInferenceError,
  threadMessageRevision,
  threadMessageRevisionIsCurrent,
} from '../thread/thread-revision.ts'
import {
  boundedContext,
  boundedPlainText,
  CONTEXT_LIMIT_PROMPT_NOTE,
  SYSTEM_LIMIT_PROMPT_NOTE,
} from './bounded-text.ts'
import { CHAT_SCHEMA } from './chat-schema.ts'
import { type ParsedProposal, parseProposals } from './parse-proposals.ts'
import { NEEDS_TASK, NEEDS_THREAD } from './proposal-kinds.ts'
import { type ThreadChatContext, threadChatContext } from './thread-chat-context.ts'
import { buildVeskPrompt, type ChatContent, type ChatTask, renderForChat } from './vesk-prompt.ts'

export const VESK_ACTION_ANSWER = 'vesk.answer'
export const VESK_ACTION_RULE = 'vesk.rule'
export const VESK_ACTION_MEMORY = 'vesk.memory'

const HISTORY_TURNS = 20
const HISTORY_CHARS = 600
const QUESTION_CHARS = 8000
const VESK_SYSTEM_BUDGET_CHARS = 24_000
const SHOWN_NOTES = 5

const CONTEXT_LIMIT_REPLY_NOTE =
  'Scope note: some rules, memory, or source text was left out to keep this request bounded. No actions were offered from incomplete context; narrow the scope before relying on a complete extraction.'

export interface VeskOptions {
  readonly db: Db
  readonly journal: Journal
  readonly provider: ProviderAdapter
  readonly profile?: Profile
  readonly now?: () => Date
}

export interface AskInput {
  /** The thread that the conversation is about. A task brings its own. */
  readonly threadId: string | null
  readonly question: string
  /** Threads that the question mentions. */
  readonly refs?: readonly string[]
  readonly taskId?: string
}

export interface AskOutcome {
  /** The answer's, or that of the failure which stands in its place. */
  readonly turnId: string
  readonly userTurnId: string
  readonly actionId?: string
  readonly reply: string
  readonly proposals: readonly ChatProposal[]
  /** Kinds that were offered and can't be. */
  readonly dropped: readonly string[]
  readonly costCents: number | null
  readonly durationMs: number
  readonly error?: string
  readonly limitReached: boolean
}

export class TaskChangedDuringInferenceError extends Error {
  override readonly name = 'TaskChangedDuringInferenceError'
  readonly taskId: string

  constructor(taskId: string) {
    super(
      'This task changed while Vesk was working. No answer or actions were saved; run the command again against the current task.',
    )
    this.taskId = taskId
  }
}

/** What one question is about, as it was when it was asked. */
interface Scope {
  readonly threadId: string | null
  readonly task: TaskDetail | null
  readonly taskRevision: string | null
  readonly thread: ThreadChatContext | null
  readonly mentioned: readonly { readonly threadId: string; readonly context: ThreadChatContext }[]
  readonly sourceRevisions: readonly SourceRevision[]
}

interface Answer {
  readonly reply: string
  readonly proposals: readonly ParsedProposal[]
  readonly dropped: readonly string[]
  /** The model didn't see all there is. */
  readonly limited: boolean
  readonly result: CompletionResult
}

/** Answers what the user asks, and offers changes. Nothing is changed before the user accepts one. */
export class Vesk {
  readonly id = 'vesk'
  readonly #options: VeskOptions
  readonly #chat: ChatRepo
  readonly #tasks: TaskRepo

  constructor(options: VeskOptions) {
    this.#options = options
    this.#chat = new ChatRepo(options.db)
    this.#tasks = new TaskRepo(options.db)
  }

  static registerUndo(journal: Journal, db: Db): void {
    journal.register(VESK_ACTION_ANSWER, (_, inverse) => {
      const { messageId } = inverse as { messageId?: unknown }
      if (typeof messageId === 'string') new ChatRepo(db).deleteTurn(messageId)
    })
  }

  /** The question is stored before anything can go wrong. What does is stored as the answer's failure. */
  async ask({ threadId, question, refs = [], taskId }: AskInput): Promise<AskOutcome> {
    const startedAt = performance.now()
    const task = taskId === undefined ? null : this.#tasks.detail(taskId)
    const about = { threadId: task ? task.threadId : threadId, taskId: task?.id ?? null }
    const turns = this.#chat.history(about.threadId, HISTORY_TURNS, about.taskId)
    // The application may have ended before this very question had its answer. It then keeps its place.
    const [unanswered] = turns.slice(-1).filter((newest) => isQuestion(newest, question, refs))
    const userTurnId = unanswered?.id ?? this.#chat.append({ ...about, role: 'user', body: question, refs })
    const history = earlierTurns(turns.filter((turn) => turn !== unanswered))
    const scope = this.#scope(about.threadId, task, refs)
    const context = this.#promptContext(question, scope)
    const durationMs = () => Math.round(performance.now() - startedAt)
    try {
      const answer = await this.#answer(question, history, scope, context)
      const answeredAfter = durationMs()
      new MemoryRepo(this.#options.db).markUsed(context.memory.map(({ id }) => id))
      const stored = this.#commit(question, scope, context, answer)
      const { costCents } = answer.result
      return { ...stored, userTurnId, costCents, durationMs: answeredAfter, limitReached: false }
    } catch (error) {
      // The application has quit, or the task has gone and its conversation with it: nothing can stand in it any more.
      if (!this.#options.db.open || !this.#chat.turn(userTurnId)) throw error
      const message = failureText(error)
      return {
        turnId: this.#chat.append({ ...about, role: 'agent', body: '', error: message }),
        userTurnId,
        reply: '',
        proposals: [],
        dropped: [],
        costCents: null,
        durationMs: durationMs(),
        error: message,
        limitReached: error instanceof LimitExhaustedError,
      }
    }
  }

  #scope(threadId: string | null, task: TaskDetail | null, refs: readonly string[]): Scope {
    const { db } = this.#options
    const mentioned = refs.flatMap((ref) => {
      const context = threadChatContext(db, ref)
      return context ? [{ threadId: ref, context }] : []
    })
    const sources = new Set([...(threadId === null ? [] : [threadId]), ...mentioned.map((each) => each.threadId)])
    return {
      threadId,
      task,
      taskRevision: task && this.#tasks.revision(task.id),
      thread: threadId === null ? null : threadChatContext(db, threadId),
      mentioned,
      sourceRevisions: [...sources].map((id) => ({ threadId: id, revision: threadMessageRevision(db, id) })),
    }
  }

  #promptContext(question: string, { task, thread, mentioned }: Scope): PromptContext {
    const aboutTask = task ? [task.title, task.details ?? '', ...task.notes.map(({ body }) => body)] : []
    const threads = [...(thread ? [thread] : []), ...mentioned.map(({ context }) => context)]
    const matters = [[question, ...aboutTask].join(' '), ...threads.map(({ rendered }) => rendered.searchText)]
    return { ...gatherContext(this.#options.db, ...matters), profile: this.#options.profile }
  }

  async #answer(
    question: string,
    history: ChatContent['history'],
    { task, thread, mentioned }: Scope,
    context: PromptContext,
  ): Promise<Answer> {
    const system = boundedPlainText(buildVeskPrompt(context), VESK_SYSTEM_BUDGET_CHARS, SYSTEM_LIMIT_PROMPT_NOTE)
    const shownTask = task && clippedTask(task)
    const shown = {
      now: this.#options.now?.() ?? new Date(),
      history,
      question: clipped(question, QUESTION_CHARS),
      task: shownTask?.task ?? null,
      thread,
      mentioned: mentioned.map((each) => each.context),
    }
    const isLimited =
      system.limited ||
      question.length > QUESTION_CHARS ||
      shownTask?.limited === true ||
      [thread, ...shown.mentioned].some((each) => each?.limited)
    const content = renderForChat(shown) + (isLimited ? `\n\n${CONTEXT_LIMIT_PROMPT_NOTE}` : '')
    const bounded = boundedContext(content, PROMPT_BUDGET_CHARS - system.content.length)
    const result = await this.#options.provider.complete({
      system: system.content,
      messages: [{ role: 'user', content: bounded.content }],
      schema: CHAT_SCHEMA,
      schemaName: 'answer',
      maxTokens: 2200,
      cachePrefix: true,
    })
    const value = (result.value ?? {}) as { readonly reply?: unknown; readonly proposals?: unknown }
    const reply = trimmed(value.reply)
    if (reply === '') throw new Error('Vesk returned no answer.')
    return { reply, ...parseProposals(value.proposals), limited: isLimited || bounded.limited, result }
  }

  #commit(question: string, scope: Scope, { memory }: PromptContext, answer: Answer) {
    const { db, journal } = this.#options
    const { threadId, task } = scope
    const reply = answer.limited ? `${CONTEXT_LIMIT_REPLY_NOTE}\n\n${answer.reply}` : answer.reply
    const offered = answer.limited ? [] : answer.proposals.flatMap((proposal) => this.#offer(proposal, scope) ?? [])
    const kept = new Set(offered.map(({ kind }) => kind))
    const refused = answer.limited ? [] : answer.proposals.filter(({ kind }) => !kept.has(kind))
    const dropped = [...answer.dropped, ...refused.map(({ kind }) => kind)]
    const { turnId, actionId } = db.transaction(() => {
      this.#mustBeCurrent(scope)
      const turnId = this.#chat.append({ threadId, taskId: task?.id ?? null, role: 'agent', body: reply })
      if (offered.length > 0) this.#chat.attachProposals(turnId, offered)
      const actionId = journal.record({
        agent: this.id,
        type: VESK_ACTION_ANSWER,
        targetKind: 'chat',
        targetId: turnId,
        summary: summaryOf(question, scope),
        payload: {
          threadId,
          taskId: task?.id ?? null,
          proposals: offered.map(({ kind }) => kind),
          dropped,
          memoryUsed: memory.map(({ id }) => id),
          model: answer.result.model,
          provider: answer.result.provider,
          contextLimited: answer.limited,
          proposalsWithheldForContext: answer.limited ? answer.proposals.map(({ kind }) => kind) : [],
        },
        inverse: { messageId: turnId },
      })
      this.#chat.setTurnAction(turnId, actionId)
      return { turnId, actionId }
    })()
    const proposals = this.#chat.turn(turnId)?.proposals ?? []
    return { turnId, actionId, reply, proposals, dropped }
  }

  /** An answer about mail or a task that has changed since would be wrong, and its offers worse. */
  #mustBeCurrent({ sourceRevisions, task, taskRevision }: Scope): void {
    for (const { threadId, revision } of sourceRevisions) {
      const isCurrent = threadMessageRevisionIsCurrent(this.#options.db, threadId, revision)
      if (!isCurrent) throw new ThreadChangedDuringInferenceError(threadId)
    }
    if (!task) return
    const isCurrent = taskRevision !== null && this.#tasks.revisionIsCurrent(task.id, taskRevision)
    if (!isCurrent) throw new TaskChangedDuringInferenceError(task.id)
  }

  /** With what we know ourselves of the thing to change. Null: the conversation has no such thing. */
  #offer({ kind, label, args }: ParsedProposal, scope: Scope): NewChatProposal | null {
    const { sourceRevisions, taskRevision } = scope
    const target = targetThread(scope)
    if (NEEDS_THREAD.has(kind) && target === null) return null
    if (NEEDS_TASK.has(kind) && taskRevision === null) return null
    return {
      kind,
      label,
      args,
      targetThreadId: NEEDS_THREAD.has(kind) ? (target ?? undefined) : undefined,
      sourceRevisions: sourceRevisions.length > 0 ? sourceRevisions : undefined,
      taskRevision: NEEDS_TASK.has(kind) ? (taskRevision ?? undefined) : undefined,
    }
  }
}

function isQuestion({ role, body, refs }: ChatTurn, question: string, threadIds: readonly string[]): boolean {
  return role === 'user' && body === question && refs.join() === threadIds.join()
}

function earlierTurns(turns: readonly ChatTurn[]): ChatContent['history'] {
  const answered = turns.filter(({ error }) => error === null)
  return answered.map(({ role, body }) => ({ role, body: clipped(body, HISTORY_CHARS) }))
}

/** The one that the model was told is "this". */
function targetThread({ threadId, thread, mentioned }: Scope): string | null {
  return !thread && mentioned.length === 1 ? mentioned[0].threadId : threadId
}

/** As much of a task as a question carries. How many of its notes are shown says nothing of the task itself. */
function clippedTask(task: TaskDetail): { task: ChatTask; limited: boolean } {
  const notes = task.notes.slice(-SHOWN_NOTES)
  return {
    task: {
      ...task,
      title: clipped(task.title, 1000),
      details: task.details && clipped(task.details, 4000),
      notes: notes.map(({ createdAt, body }) => ({ createdAt, body: clipped(body, 800) })),
    },
    limited:
      task.title.length > 1000 || (task.details?.length ?? 0) > 4000 || notes.some(({ body }) => body.length > 800),
  }
}

/** Names the question, not the answer. */
function summaryOf(question: string, { task, mentioned }: Scope): string {
  if (task) return `Helped with "${clipped(task.title, 70)}"`
  if (mentioned.length === 0) return `Answered "${clipped(question, 70)}"`
  const subjects = mentioned.map(({ context }) => clipped(context.rendered.subject || '(no subject)', 40))
  return `Answered "${clipped(question, 55)}" about ${subjects.join(', ')}`
}
