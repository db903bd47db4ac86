import { dueText } from '@tolvane/core/days.ts'
import type { Db } from '@tolvane/core/db/store.ts'
import type { ClassificationRow } from '@tolvane/core/repos/agents/classification.ts'
import { TriageRepo } from '@tolvane/core/repos/agents/triage.ts'
import { DraftRepo } from '@tolvane/core/repos/compose/drafts.ts'
import { TaskRepo } from '@tolvane/core/repos/tasks/tasks.ts'
import { clipped } from '@tolvane/core/text/text-start.ts'
import { quotedLine } from '../thread/quoted-text.ts'
import { type RenderedThread, renderThread } from '../thread/render-thread.ts'
import { newestThreadMessages, type PromptMessage } from '../thread/thread-messages.ts'
import { type Bounded, boundRenderedThread } from './bounded-text.ts'

/** One thread as Vesk sees it. */
export interface ThreadChatContext {
  readonly rendered: RenderedThread
  /** Fewer messages are shown than the thread has. */
  readonly limited: boolean
  /** Null: the Reviewer hasn't judged it. */
  readonly facts: ClassificationRow | null
  readonly drafts: readonly string[]
  readonly tasks: readonly string[]
}

const VESK_THREAD_BUDGET_CHARS = 11_000

/** Null: the thread has no message any more. */
export function threadChatContext(db: Db, threadId: string): ThreadChatContext | null {
  const messages = newestThreadMessages(db, threadId)
  if (messages.length === 0) return null
  const count = db.prepare<[string], number>('SELECT count(*) FROM message WHERE thread_id = ? AND deleted_at IS NULL')
  const liveMessages = count.pluck().get(threadId) ?? 0
  const { content, limited } = fitting(messages, liveMessages)
  return {
    rendered: content,
    limited,
    facts: new TriageRepo(db).current(threadId),
    drafts: new DraftRepo(db)
      .liveOnThread(threadId)
      .map(
        ({ kind, state, intent, body_text }) => `${kind}, ${state}: ${quotedLine(clipped(intent ?? body_text, 100))}`,
      ),
    tasks: new TaskRepo(db)
      .forThread(threadId)
      .filter(({ status }) => status !== 'done')
      .map(({ title, owner, dueAt, details }) => {
        const due = dueAt ? `, due ${dueText(dueAt)}` : ', no date'
        const more = details ? `; details: ${clipped(details, 220)}` : ''
        return quotedLine(`${title} — ${owner ?? 'theirs'}${due}${more}`)
      }),
  }
}

/** The newest messages that there is room for. What only the others have said stays where these quote it. */
function fitting(messages: readonly PromptMessage[], liveMessages: number): Bounded<RenderedThread> {
  const thread = renderThread(messages)
  const bounded = boundRenderedThread(thread, liveMessages, VESK_THREAD_BUDGET_CHARS)
  const { length } = bounded.content.blocks
  if (length === messages.length) return bounded
  const { content, limited } = fitting(messages.slice(-length), liveMessages)
  return { content: { ...content, subject: thread.subject, searchText: thread.searchText }, limited }
}
