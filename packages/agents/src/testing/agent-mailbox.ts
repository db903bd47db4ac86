import { Journal } from '@tolvane/core/journal.ts'
import type { MessageInput } from '@tolvane/core/mail-source.ts'
import type { TriageCategory } from '@tolvane/core/repos/agents/classification.ts'
import { TriageRepo } from '@tolvane/core/repos/agents/triage.ts'
import { emptyMailbox, receive } from '@tolvane/testkit/mail/received-mail.ts'
import { Chaser } from '../chaser/chaser.ts'
import { Drafter } from '../drafter/drafter.ts'
import { Reviewer } from '../reviewer/reviewer.ts'
import { Sorter } from '../sorter/sorter.ts'
import { Tasker } from '../tasker/tasker.ts'
import { Vesk } from '../vesk/vesk.ts'

/** A store in memory with recent mail, and the journal that the agents write to. */
export class AgentMailbox {
  readonly db = emptyMailbox()
  readonly journal = new Journal(this.db)

  constructor() {
    for (const agent of [Reviewer, Sorter, Tasker, Drafter, Chaser, Vesk]) agent.registerUndo(this.journal, this.db)
  }

  /** The next message of the conversation with that subject, or its first. Gives the conversation's id. */
  receive(subject: string, message: Partial<MessageInput> = {}): string {
    const count = this.db.prepare<[], number>('SELECT count(*) FROM message').pluck().get() ?? 0
    const receivedAt = new Date(Date.now() - 3_600_000 + 1000 * count).toISOString()
    receive(this.db, { threadId: subject, subject, bodyText: `About ${subject}.`, receivedAt, ...message })
    return this.db.prepare<[], string>('SELECT thread_id FROM message ORDER BY rowid DESC').pluck().get() ?? ''
  }

  judge(threadId: string, category: TriageCategory = 'needs_reply'): void {
    new TriageRepo(this.db).classify({ threadId, urgencyScore: 50, category, confidence: 0.9 })
  }

  /** What the journal tells of the agents' work, the oldest first. */
  summaries(): string[] {
    return this.journal
      .recent()
      .map(({ summary }) => summary)
      .reverse()
  }
}
