/*
 * Holds one table with everything that a shared test needs to put each queue agent through the
 * same steps. `fill` puts three items into the agent's queue, `run` works through it with a model
 * that answers from `knows`, and `found` boils the stored result down to one string to hold
 * against `expected`. The ids from `fill` are what `found` takes, and they are threads for all
 * agents but the chaser, whose items are tasks.
 */
import { dueDay } from '@tolvane/core/days.ts'
import type { Db } from '@tolvane/core/db/store.ts'
import { TriageRepo } from '@tolvane/core/repos/agents/triage.ts'
import { DraftRepo } from '@tolvane/core/repos/compose/drafts.ts'
import { MailRepo } from '@tolvane/core/repos/mail/mail.ts'
import { TaskRepo } from '@tolvane/core/repos/tasks/tasks.ts'
import type { Knowledge } from '@tolvane/testkit/models/made-up-answer.ts'
import { Chaser } from '../chaser/chaser.ts'
import { Drafter } from '../drafter/drafter.ts'
import type { AgentOptions } from '../pass/agent-options.ts'
import type { QueueAgentId } from '../pass/agent-pass.ts'
import { Reviewer } from '../reviewer/reviewer.ts'
import { Sorter } from '../sorter/sorter.ts'
import { Tasker } from '../tasker/tasker.ts'
import type { AgentMailbox } from './agent-mailbox.ts'

/** Three conversations, and what each is about. */
export const SUBJECTS = ['Ladder 12', 'Invoice 4711', 'Freight 808'] as const
/**
 * The literal subjects, so that `knows` and `expected` don't compile if one of them is left out.
 */
type Subject = (typeof SUBJECTS)[number]

/** An agent with a queue, for tests that put all of them through the same. */
export interface AgentAtWork {
  /** Puts an item about each subject into its queue. Gives their ids. */
  readonly fill: (mailbox: AgentMailbox) => string[]
  /**
   * The options have to carry the store of the mailbox that was filled, or the agent finds an
   * empty queue.
   */
  readonly run: (options: AgentOptions) => Promise<unknown>
  readonly queue: (db: Db) => readonly { readonly id: string }[]
  /** What a good model answers about each subject. */
  readonly knows: Readonly<Record<Subject, Knowledge['answers']>>
  /** What the store has of the agent's work on an item, with dates in brackets. Empty: nothing. */
  readonly found: (db: Db, id: string) => string
  /** The same when the agent has done as the model said. */
  readonly expected: Readonly<Record<Subject, string>>
}

/**
 * Gives the thread ids in the order of `SUBJECTS`, which the chaser's `fill` relies on.
 */
const receiveAll = (mailbox: AgentMailbox) => SUBJECTS.map((subject) => mailbox.receive(subject))

/**
 * For agents that work on threads already judged. The reviewer mustn't use it, since its own queue
 * holds the unclassified ones.
 */
const receiveJudged = (mailbox: AgentMailbox) => {
  const ids = receiveAll(mailbox)
  for (const id of ids) mailbox.judge(id)
  return ids
}

/**
 * High enough that no answer is turned away for want of confidence.
 */
const SURE = { confidence: 0.9 }

/**
 * Keyed by `QueueAgentId`, so a new queue agent doesn't compile until it has an entry here.
 */
export const AGENTS_AT_WORK: Readonly<Record<QueueAgentId, AgentAtWork>> = {
  reviewer: {
    fill: receiveAll,
    run: (options) => new Reviewer(options).run(),
    queue: (db) => new MailRepo(db).unclassifiedThreads(),
    knows: {
      'Ladder 12': { ...SURE, category: 'needs_decision', urgency_score: 72, reply_by: '2026-03-09', safety: true },
      'Invoice 4711': { ...SURE, category: 'fyi', urgency_score: 5, reply_by: null },
      'Freight 808': { ...SURE, category: 'needs_reply', urgency_score: 30, reply_by: null },
    },
    // A judgement without a deadline has no brackets, as in "fyi 5". A thread that hasn't been
    // judged gives an empty string.
    found(db, id) {
      const judged = new TriageRepo(db).current(id)
      return judged ? `${judged.category} ${judged.urgency_score}${dated(judged.deadline_at)}` : ''
    },
    expected: {
      'Ladder 12': 'needs_decision 72 (2026-03-09)',
      'Invoice 4711': 'fyi 5',
      'Freight 808': 'needs_reply 30',
    },
  },
  sorter: {
    fill: receiveAll,
    run: (options) => new Sorter(options).run(),
    queue: (db) => new MailRepo(db).unroutedThreads(),
    knows: {
      'Ladder 12': { ...SURE, branch: 'North Yard', vendor: null },
      'Invoice 4711': { ...SURE, branch: null, vendor: 'Kestrel' },
      'Freight 808': { ...SURE, branch: null, vendor: null },
    },
    // `raw` gives the row as an array, branch first. Nulls are dropped, so a branch alone reads
    // "North Yard", and "Freight 808", with neither, reads as empty.
    found(db, id) {
      const labels = db.prepare<[string], (string | null)[]>('SELECT branch, vendor FROM thread WHERE id = ?').raw()
      return (labels.get(id) ?? []).filter(Boolean).join(' ')
    },
    expected: { 'Ladder 12': 'North Yard', 'Invoice 4711': 'Kestrel', 'Freight 808': '' },
  },
  tasker: {
    fill: receiveJudged,
    run: (options) => new Tasker(options).run(),
    queue: (db) => new TaskRepo(db).pendingThreads(),
    knows: {
      'Ladder 12': { tasks: [{ ...SURE, title: 'Sign the report', due_at: '2026-03-09', owner: null }] },
      'Invoice 4711': { tasks: [] },
      'Freight 808': { tasks: [{ ...SURE, title: 'Book the lorry', due_at: null, owner: 'Ana' }] },
    },
    // A task without an owner is the user's own and reads "You". Several tasks would be joined by
    // commas, so a task too many shows up as a difference.
    found: (db, id) =>
      new TaskRepo(db)
        .forThread(id)
        .map(({ title, owner, dueAt }) => `${owner ?? 'You'}: ${title}${dated(dueAt)}`)
        .join(),
    expected: {
      'Ladder 12': 'You: Sign the report (2026-03-09)',
      'Invoice 4711': '',
      'Freight 808': 'Ana: Book the lorry',
    },
  },
  drafter: {
    fill: receiveJudged,
    run: (options) => new Drafter(options).run(),
    queue: (db) => new DraftRepo(db).pendingThreads(),
    knows: {
      'Ladder 12': { ...SURE, should_draft: true, body: 'Please lock it away.', subject: null },
      'Invoice 4711': { ...SURE, should_draft: false, body: '', subject: null },
      'Freight 808': { ...SURE, should_draft: true, body: 'Friday suits us.', subject: null },
    },
    // No live draft reads as empty, which is what "Invoice 4711" expects, as its answer has
    // `should_draft` false.
    found: (db, id) => new DraftRepo(db).liveFor(id)?.body_text ?? '',
    expected: { 'Ladder 12': 'Please lock it away.', 'Invoice 4711': '', 'Freight 808': 'Friday suits us.' },
  },
  chaser: {
    // The chaser works on tasks, so each thread gets one, with an owner and a due date, and the
    // ids given back are those of the tasks. The index picks the subject, as both lists have the
    // same order.
    fill: (mailbox) =>
      receiveJudged(mailbox).map((threadId, index) =>
        new TaskRepo(mailbox.db).create({
          title: `Report on ${SUBJECTS[index]}`,
          threadId,
          owner: 'Ana',
          dueAt: '2026-03-02',
        }),
      ),
    run: (options) => new Chaser(options).run(),
    queue: (db) => new TaskRepo(db).chaseable(),
    knows: {
      'Ladder 12': { ...SURE, should_nudge: true, body: 'May I have the ladder report?' },
      'Invoice 4711': { ...SURE, should_nudge: true, body: 'Is the invoice paid?' },
      'Freight 808': { ...SURE, should_nudge: true, body: 'Which lorry is it?' },
    },
    // The id is a task's, while drafts hang on threads, so the way leads through the task to its
    // thread. Asking for the "nudge" kind keeps other drafts on that thread out.
    found: (db, id) => new DraftRepo(db).liveFor(new TaskRepo(db).byId(id)?.thread_id ?? '', 'nudge')?.body_text ?? '',
    expected: {
      'Ladder 12': 'May I have the ladder report?',
      'Invoice 4711': 'Is the invoice paid?',
      'Freight 808': 'Which lorry is it?',
    },
  },
}

/**
 * Starts with a space so that it can be put straight behind a title or a score: " (2026-03-09)". A
 * null date gives an empty string, and nothing is added.
 */
function dated(due: string | null): string {
  const day = dueDay(due ?? '')
  return day ? ` (${day})` : ''
}
