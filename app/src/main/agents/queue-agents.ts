import { Chaser } from '@tolvane/agents/chaser/chaser.ts'
import type { ChasedTask } from '@tolvane/agents/chaser/chasing.ts'
import { Drafter } from '@tolvane/agents/drafter/drafter.ts'
import type { DraftedThread } from '@tolvane/agents/drafter/drafting.ts'
import type { AgentOptions } from '@tolvane/agents/pass/agent-options.ts'
import type { AgentPassResult } from '@tolvane/agents/pass/agent-pass.ts'
import { type ReviewedThread, Reviewer } from '@tolvane/agents/reviewer/reviewer.ts'
import { type SortedThread, Sorter } from '@tolvane/agents/sorter/sorter.ts'
import { type TaskedThread, Tasker } from '@tolvane/agents/tasker/tasker.ts'
import type { Db } from '@tolvane/core/db/store.ts'
import { DraftRepo } from '@tolvane/core/repos/compose/drafts.ts'
import { MailRepo } from '@tolvane/core/repos/mail/mail.ts'
import { SettingsRepo } from '@tolvane/core/repos/settings/settings.ts'
import { TaskRepo } from '@tolvane/core/repos/tasks/tasks.ts'
import type { Stage } from '@tolvane/providers/provider.ts'
import type { JevConnection } from './jev-connection.ts'
import type { AgentProgress } from './live-runs.ts'

/**
 * What an agent that works through a queue says of itself. `AgentRunner` runs them all alike, the drains take them in the
 * order of `QUEUE_AGENTS`, and incidents with their retries need nothing more. To add one:
 *
 * 1. Name the type of its outcomes in `Outcomes`, and write its entry in `QUEUE_AGENTS`.
 * 2. Name its class in `openJournal` (`boot.ts`).
 * 3. Answer its calls in `ipc/agent-runs.ts`.
 */
export interface QueueAgent<Outcome> {
  /** As sentences for the user name it. */
  readonly name: string
  readonly stage: Stage
  /** The most items that one pass takes from the queue. */
  readonly passSize: number
  /** The head of its queue. A negative limit gives all of it. */
  readonly queue: (db: Db, limit: number) => readonly { readonly id: string }[]
  /** What of it is worth a call though the user hasn't asked, for the drains. Absent: all of it. */
  readonly unaskedQueue?: (db: Db, limit: number) => readonly { readonly id: string }[]
  readonly queueSize: (db: Db) => number
  /** The item is no reason for a drain, but one that comes anyway takes it up. */
  readonly canWait?: (db: Db, id: string) => boolean
  /** Builds the agent and takes it through the items. */
  readonly pass: (options: PassOptions, ids: readonly string[], order: PassOrder) => Promise<AgentPassResult<Outcome>>
  readonly idOf: (outcome: Outcome) => string
  /** How many labels, tasks, drafts or nudges came of the item, and how much of it the agent chose not to act on. */
  readonly made: (outcome: Outcome) => number
  readonly held: (outcome: Outcome) => number
  /** The log's words for one pass. */
  readonly passed: (counts: Counts) => string
  /** The log's words for all passes of a drain. Absent: a drain makes a single one, and the next goes on from there. */
  readonly drained?: (counts: Counts) => string
  /** What it writes waits in the composer for the user. */
  readonly writesDrafts?: true
  /** Where it differs from what the runner makes of the name. */
  readonly busy?: string
  readonly turnedOff?: string
}

/** So many items from the head of the agent's queue, or the ids of the items to work on. */
export type Work = number | readonly string[]

export interface PassOptions extends AgentOptions {
  /** For the agents that can let it decide. */
  readonly jev?: JevConnection
  /** For an agent that tells of each batch before it begins, and so can't say how much is finished. */
  readonly onProgress: (batch: { readonly done: number; readonly total: number }) => void
}

/** What only some agents listen to. */
export interface PassOrder {
  /** The user has asked for these very items. */
  readonly isAsked: boolean
  /** What the reply is to say. For one named thread only. */
  readonly instructions?: string
  /** Write a reply also where the agent would not. For named threads only. */
  readonly forceDraft: boolean
  /** In place of `onProgress`, for an agent that counts what is finished. */
  readonly report: (progress: AgentProgress) => void
}

export interface Counts {
  readonly read: number
  readonly made: number
  readonly held: number
}

interface Outcomes {
  reviewer: ReviewedThread
  sorter: SortedThread
  tasker: TaskedThread
  drafter: DraftedThread
  chaser: ChasedTask
}

export type AgentName = keyof Outcomes
export type OutcomeOf<Name extends AgentName> = Outcomes[Name]

/**
 * The order has its reasons: only what the Reviewer has judged is searched for tasks or answered, the Chaser follows up on
 * what the Tasker has found, and when usage runs out, judgements and tasks are worth more than drafts.
 */
export const QUEUE_AGENTS: { readonly [Name in AgentName]: QueueAgent<Outcomes[Name]> } = {
  reviewer: {
    name: 'The Reviewer',
    stage: 'review',
    passSize: 25,
    queue: (db, limit) => new MailRepo(db).unclassifiedThreads(limit),
    queueSize: (db) => new MailRepo(db).unclassifiedCount(),
    pass: (options, ids) => {
      const notificationRules = new SettingsRepo(options.db).notificationRules()
      const reviewer = new Reviewer({ ...options, inference: options.jev?.reviewer(), notificationRules })
      return outcomesOf(reviewer.runThreads(ids))
    },
    idOf: ({ threadId }) => threadId,
    made: ({ held }) => (held ? 0 : 1),
    held: ({ held }) => (held ? 1 : 0),
    passed: ({ read, held }) => `reviewed ${read}, held ${held}`,
    drained: ({ read, held }) => `${read} reviewed, ${held} held`,
    busy: 'A review is already running. It will pick this up.',
    turnedOff:
      'The Reviewer is turned off in the local store. Nothing in the app turns it off, so this is a hand-edited setting — set agent.enabled back to 1 to use it.',
  },
  sorter: {
    name: 'The Sorter',
    stage: 'sort',
    passSize: 50,
    queue: (db, limit) => new MailRepo(db).unroutedThreads(limit),
    queueSize: (db) => new MailRepo(db).unroutedCount(),
    pass: (options, ids) => outcomesOf(new Sorter({ ...options, inference: options.jev?.sorter() }).runThreads(ids)),
    idOf: ({ threadId }) => threadId,
    made: ({ branch, vendor }) => (branch || vendor ? 1 : 0),
    held: ({ branch, vendor }) => (branch || vendor ? 0 : 1),
    passed: ({ read, made, held }) => `read ${read}, filed ${made}, left ${held} unlabelled`,
    drained: ({ read, made, held }) => `${read} read, ${made} filed, ${held} unlabelled`,
  },
  tasker: {
    name: 'The Tasker',
    stage: 'task',
    passSize: 24,
    queue: (db, limit) => new TaskRepo(db).pendingThreads(limit),
    queueSize: (db) => new TaskRepo(db).pendingCount(),
    pass: (options, ids, { isAsked }) => outcomesOf(new Tasker({ ...options, isAsked }).runThreads(ids)),
    idOf: ({ threadId }) => threadId,
    made: ({ created }) => created,
    held: ({ declined }) => declined,
    passed: ({ read, made, held }) => `read ${read}, created ${made}, declined ${held}`,
    drained: ({ read, made, held }) => `${read} read, ${made} created, ${held} declined`,
  },
  drafter: {
    name: 'The Drafter',
    stage: 'draft',
    passSize: 24,
    queue: (db, limit) => new DraftRepo(db).pendingThreads(limit),
    queueSize: (db) => new DraftRepo(db).pendingCount(),
    canWait: (db, id) => new DraftRepo(db).isReplyUnwanted(id),
    pass: (options, ids, { instructions, forceDraft, report }) =>
      outcomesOf(new Drafter({ ...options, onProgress: report }).runThreads(ids, instructions, forceDraft)),
    idOf: ({ threadId }) => threadId,
    made: ({ drafted }) => (drafted ? 1 : 0),
    held: ({ drafted }) => (drafted ? 0 : 1),
    passed: ({ read, made, held }) => `read ${read}, drafted ${made}, skipped ${held}`,
    drained: ({ read, made, held }) => `${read} read, ${made} drafted, ${held} skipped`,
    writesDrafts: true,
  },
  chaser: {
    name: 'The Chaser',
    stage: 'chase',
    passSize: 24,
    queue: (db, limit) => new TaskRepo(db).chaseable(new Date(), limit),
    unaskedQueue: (db, limit) => new TaskRepo(db).chaseableUnasked(new Date(), limit),
    queueSize: (db) => new TaskRepo(db).chaseableCount(),
    pass: async (options, ids) => {
      const { tasks, ...result } = await new Chaser(options).runTasks(ids)
      return { ...result, outcomes: tasks }
    },
    idOf: ({ taskId }) => taskId,
    made: ({ nudged }) => (nudged ? 1 : 0),
    held: ({ nudged }) => (nudged ? 0 : 1),
    passed: ({ read, made, held }) => `read ${read}, queued ${made}, skipped ${held}`,
    writesDrafts: true,
  },
}

export const AGENT_NAMES = Object.keys(QUEUE_AGENTS) as AgentName[]

interface ThreadPassResult<Outcome> extends Omit<AgentPassResult<Outcome>, 'outcomes'> {
  readonly threads: readonly Outcome[]
}

async function outcomesOf<Outcome>(pass: Promise<ThreadPassResult<Outcome>>): Promise<AgentPassResult<Outcome>> {
  const { threads, ...result } = await pass
  return { ...result, outcomes: threads }
}
