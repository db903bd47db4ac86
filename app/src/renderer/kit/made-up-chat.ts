/*
 * Holds made-up talks in memory and answers calls about chat, tasks, the triage queue and mail
 * search. Turns enter `talks` through `say`, which runs at load to fill two threads and again for
 * the questions that `askVesk` accepts. Queue and search work on the subjects of the sample
 * threads, where a subject serves as the thread's id as well.
 */
import type { Answers } from '@tolvane/testkit/page/fake-bridge.ts'
import threads from 'everyday-threads'
import type { ChatOutcome, ChatSummaryView, ChatTurnView } from '#shared/views/chat.ts'
import type { TaskDetailView } from '#shared/views/tasks.ts'

const THINKING_MS = 2500
const MONDAY = '2026-03-02T08:00:00.000Z'

export const RACKS = 'Re: Racks for hall 2'
export const LONG_TALK = 'A talk of 60 turns'

export const TASK: TaskDetailView = {
  id: 'date for the racks',
  title: 'Confirm the date for the racks',
  threadId: RACKS,
  threadSubject: RACKS,
  sourceMessageId: null,
  sourcePreview: null,
  sourceReceivedAt: null,
  from: 'Tomás Riedl',
  owner: null,
  dueAt: '2026-03-06',
  status: 'needs_decision',
  createdAt: MONDAY,
  completedAt: null,
  actionId: null,
  safety: false,
  details: 'Tomás needs a date by Thursday. Hall 2 is free from the 23rd on.',
  notes: [{ id: 'n1', body: 'Ana agrees.', createdAt: MONDAY }],
}

/**
 * The turn counts are written by hand and have to match what is said below: 2 for the racks, and
 * 30 rounds of two for the long talk. The third entry is kept under its task id, where nothing has
 * been said at load, hence 0.
 */
export const CONVERSATIONS: readonly ChatSummaryView[] = [
  { threadId: RACKS, subject: RACKS, turns: 2, lastAt: MONDAY, offered: 2 },
  { threadId: LONG_TALK, subject: LONG_TALK, turns: 60, lastAt: MONDAY, offered: 0 },
  { threadId: RACKS, taskId: TASK.id, subject: TASK.title, turns: 0, lastAt: MONDAY, offered: 0 },
]

const ANSWER = `They wait for **your date**, and for nothing else.

### What is open

1. A date for hall 2: the 23rd suits everyone who has answered.
2. Who signs for the delivery.

- Tomás asked twice, last on Monday.
- The offer holds until Friday: https://kestrel.example/offers/2026-0311/racks-hall-2

> Could you start on the 23rd?

\`\`\`text
hall 2   23 March   4 levels   11 bays   1,120 kg per bay, measured at the lowest beam
\`\`\``

/** What was said, by task or thread. It lasts as long as the page. */
const talks = new Map<string, readonly ChatTurnView[]>()

function say(about: string, turn: Pick<ChatTurnView, 'role' | 'body'> & Partial<ChatTurnView>): ChatTurnView {
  const createdAt = new Date().toISOString()
  // `turn` is spread last, so a caller can replace the defaults, as `askVesk` does with `refs`, or
  // add an `error`.
  const said = { id: crypto.randomUUID(), refs: [], referenceThreads: [], createdAt, proposals: [], ...turn }
  talks.set(about, [...(talks.get(about) ?? []), said])
  return said
}

say(RACKS, { role: 'user', body: 'What do they wait for?' })
say(RACKS, { role: 'agent', body: ANSWER })
// Thirty rounds make 60 turns, just as many as `chatHistory` returns. After one more question and
// its answer, the first round drops out of what it gives.
for (let round = 1; round <= 30; round++) {
  say(LONG_TALK, { role: 'user', body: `Question ${round}?` })
  say(LONG_TALK, { role: 'agent', body: `Answer ${round}.\n\n${ANSWER}\n\n${ANSWER}` })
}

/** A question with "fail" in it has no answer, and one with "refuse" never reaches Vesk. */
export const chatAnswers = {
  // The task id goes before the thread id, as in `askVesk`, so a talk about a task stays apart
  // from the talk about its thread. Without any turns the result is an empty list.
  chatHistory: (threadId, taskId) => (talks.get(taskId ?? threadId ?? '') ?? []).slice(-60),
  async askVesk(threadId, body, refs = [], taskId): Promise<ChatOutcome> {
    const outcome = { dropped: [], costCents: 1, durationMs: THINKING_MS, limitReached: false }
    // Returns before the wait and before `say`, so a refused question leaves no turn behind. It
    // also wins over "fail" when both words are in the body.
    if (/refuse/i.test(body)) return { ...outcome, error: 'Vesk is turned off — see Agents.' }
    const about = taskId ?? threadId ?? ''
    await new Promise((resolve) => setTimeout(resolve, THINKING_MS))
    // The question is stored only after the wait. Until then `chatHistory` does not have it.
    say(about, { role: 'user', body, refs, referenceThreads: refs.map((ref) => ({ threadId: ref, subject: ref })) })
    if (!/fail/i.test(body)) return { ...outcome, turn: say(about, { role: 'agent', body: ANSWER }) }
    const error = 'Codex has used up what your plan includes. It resets at 14:00.'
    // A failed answer is stored as a turn too, with an empty body and the error, so it is still
    // there when the history is read again.
    return { ...outcome, error, turn: say(about, { role: 'agent', body: '', error }) }
  },
  taskDetail: (id) => (id === TASK.id ? TASK : null),
  triageQueue: () =>
    subjects.map((subject) => ({
      threadId: subject,
      subject,
      messageCount: 1,
      urgencyScore: 50,
      category: 'needs_reply',
      confidence: 0.9,
      held: false,
      safety: false,
      classificationId: subject,
    })),
  searchMail: (query) =>
    subjects
      .filter((subject) => subject.toLowerCase().includes(query.toLowerCase()))
      .map((subject) => ({
        messageId: subject,
        threadId: subject,
        subject,
        fromName: null,
        fromAddress: null,
        receivedAt: MONDAY,
        snippet: '',
      })),
} satisfies Answers

/**
 * The last message names the thread, and `||` replaces an empty subject as well as a missing one.
 */
const subjects = threads.map((messages) => messages.at(-1)?.subject || '(no subject)')
