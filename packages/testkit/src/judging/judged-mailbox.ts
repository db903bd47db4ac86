import { AgentMailbox } from '@tolvane/agents/testing/agent-mailbox.ts'
import type { MessageInput } from '@tolvane/core/mail-source.ts'
import { MemoryRepo } from '@tolvane/core/repos/agents/memory.ts'
import { TriageRepo } from '@tolvane/core/repos/agents/triage.ts'
import { MailRepo } from '@tolvane/core/repos/mail/mail.ts'
import { MailMirror } from '@tolvane/core/repos/mail/mail-mirror.ts'
import { TaskRepo } from '@tolvane/core/repos/tasks/tasks.ts'
import { deliveredMail } from '../mail/delivered-mail.ts'
import { EVERYDAY_THREADS } from './everyday-threads.ts'
import { HARD_THREADS } from './hard-threads.ts'
import type { JudgedThread } from './judged-thread.ts'
import { KNOWN_LABELS, ME, MEMORY, RULES } from './office.ts'
import { THREADS_WITH_ORDERS } from './threads-with-orders.ts'

export const JUDGED_THREADS: readonly JudgedThread[] = [...EVERYDAY_THREADS, ...HARD_THREADS, ...THREADS_WITH_ORDERS]

/** All of their mail, as the sync gets it. */
export function judgedMail(): Promise<MessageInput[]> {
  return deliveredMail(
    JUDGED_THREADS.flatMap(({ name, subject, mail }) =>
      mail.map((letter) => ({
        ...letter,
        subject,
        conversationId: name,
        folder: letter.from === ME ? 'sentitems' : 'inbox',
      })),
    ),
  )
}

/**
 * The user's mailbox and all that is known about it. What the Reviewer and the Tasker leave to the agents after them is
 * there as the key has it, so that each agent is judged by its own answers.
 */
export class JudgedMailbox extends AgentMailbox {
  /** By their ids. */
  readonly threads: ReadonlyMap<string, JudgedThread>
  /** The overdue tasks, by their ids. */
  readonly tasks: ReadonlyMap<string, JudgedThread>

  constructor(mail: readonly MessageInput[], { isReviewed }: { readonly isReviewed: boolean }) {
    super()
    for (const labels of KNOWN_LABELS) {
      const id = this.receive(`Filed under ${Object.values(labels)}`, { receivedAt: '2026-09-01T09:00:00Z' })
      new MailRepo(this.db).setRoute(id, labels)
    }
    const memory = new MemoryRepo(this.db)
    for (const entry of MEMORY) memory.add({ ...entry, confidence: 'high' })
    for (const rule of RULES) memory.addRule(rule)

    new MailMirror(this.db).upsertMessages(mail)
    const idOf = this.db.prepare<[string], string>('SELECT id FROM thread WHERE subject = ?').pluck()
    this.threads = new Map(JUDGED_THREADS.map((thread) => [idOf.get(thread.subject) ?? '', thread]))
    if (isReviewed) for (const [id, thread] of this.threads) this.#review(id, thread)
    const tasks = new TaskRepo(this.db)
    this.tasks = new Map(
      [...this.threads].flatMap(([threadId, thread]) => {
        if (!thread.overdue) return []
        const { title, owner, due: dueAt } = thread.overdue
        return [[tasks.create({ title, owner, dueAt, threadId, status: 'assigned' }), thread] as const]
      }),
    )
  }

  /** Null for a conversation about none. */
  idOf(name: string | undefined): string | null {
    return [...this.threads].find(([, thread]) => thread.name === name)?.[0] ?? null
  }

  #review(threadId: string, { category, score: [least, most], why, replyBy, safety }: JudgedThread): void {
    const urgencyScore = Math.round((least + most) / 2)
    const judgement = {
      threadId,
      category,
      urgencyScore,
      confidence: 0.9,
      reasoning: why,
      deadlineAt: replyBy,
      safety: safety === true,
    }
    new TriageRepo(this.db).classify(judgement)
  }
}
