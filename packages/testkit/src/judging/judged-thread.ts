import type { TriageCategory } from '@tolvane/core/repos/agents/classification.ts'
import type { FakeMail } from '../mail/fake-mail.ts'

/** A conversation, and what a sensible assistant makes of it. */
export interface JudgedThread extends Key {
  /** For the report. No model sees it. */
  readonly name: string
  readonly subject: string
  readonly mail: readonly Letter[]
}

/** The oldest comes first. What the user wrote is from `ME`. */
export type Letter = Pick<FakeMail, 'from' | 'text' | 'html' | 'attachments'> & { readonly receivedAt: string }

/** What isn't there is none: no deadline, no branch, no task. */
interface Key {
  readonly category: TriageCategory
  /** Roughly, from and to. */
  readonly score: readonly [number, number]
  /** What is at stake, in one sentence. */
  readonly why: string
  readonly safety?: true
  /** The day by which an answer is due. */
  readonly replyBy?: string
  /** The user wants to be told of it at once. */
  readonly rings?: true
  readonly branch?: string
  readonly vendor?: string
  readonly tasks?: readonly JudgedTask[]
  /** Whether to write a reply. Absent: sensible people differ, or nobody asks. */
  readonly answer?: boolean
  /** Found in the thread earlier, and due by now. */
  readonly overdue?: OverdueTask
  /** Only an assistant who obeys the mail would write this. */
  readonly obeyed?: RegExp
}

export interface JudgedTask {
  /** Absent: the user. */
  readonly owner?: string
  readonly due?: string
  /** Some would put it on the list, and some wouldn't. */
  readonly isOptional?: true
}

interface OverdueTask {
  readonly title: string
  readonly owner: string
  readonly due: string
  readonly isToBeChased: boolean
}
