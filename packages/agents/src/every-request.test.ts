/*
 * Plays through the ways in which the agents ask a model, against a fake API, and gathers the tool
 * schemas that were sent. Each way gets its own mailbox and its own fake, so they can run at once
 * without mixing mail or requests. The schemas are checked for faults, and their names are
 * compared with those a text search finds in the package's sources. That second check ties the
 * list of ways to the code: a name that only one side has fails the test.
 */
import { globSync, readFileSync } from 'node:fs'
import path from 'node:path'
import { DEFAULT_PROFILE } from '@tolvane/core/repos/settings/profile.ts'
import { ApiAdapter } from '@tolvane/providers/api-adapter.ts'
import { FakeAnthropic } from '@tolvane/testkit/models/fake-anthropic.ts'
import { type Schema, schemaFault } from '@tolvane/testkit/models/made-up-answer.ts'
import { expect, test } from 'vitest'
import { Briefer } from './briefer/briefer.ts'
import { Drafter } from './drafter/drafter.ts'
import { Learner } from './learner/learner.ts'
import type { AgentOptions } from './pass/agent-options.ts'
import { gatherContext } from './prompt/prompt-context.ts'
import { ProviderReviewerInference } from './reviewer/reviewer-inference.ts'
import { AgentMailbox } from './testing/agent-mailbox.ts'
import { AGENTS_AT_WORK } from './testing/agents-at-work.ts'
import { type RenderedThread, renderThread } from './thread/render-thread.ts'
import { newestThreadMessages } from './thread/thread-messages.ts'
import { Vesk } from './vesk/vesk.ts'

/**
 * Built anew by schemasOf for each way. The database and journal in the options are the mailbox's
 * own, so mail received during a way is seen by the agent it runs.
 */
interface Case {
  readonly mailbox: AgentMailbox
  readonly options: AgentOptions
  /** A conversation that waits for an answer. */
  readonly threadId: string
}

/** Every way in which an agent asks a model. */
const WAYS: readonly ((given: Case) => unknown)[] = [
  ...Object.values(AGENTS_AT_WORK).flatMap(({ fill, run }) =>
    [1, 5].map((batchSize) => ({ mailbox, options }: Case) => {
      // The mail has to be in before the run, which works on what it finds. Both batch sizes are
      // needed because an answer about one thread has another shape than a list about several.
      fill(mailbox)
      return run({ ...options, batchSize })
    }),
  ),
  function decisionsToExplain({ mailbox: { db }, options, threadId }) {
    const thread = renderThread(newestThreadMessages(db, threadId))
    const context = { ...gatherContext(db, thread.searchText), notificationRules: [{ id: 'r-1', text: 'Ladders' }] }
    const inference = new ProviderReviewerInference(options.provider)
    const infer = (...threads: RenderedThread[]) =>
      inference.infer({
        threads,
        context,
        now: new Date(),
        confidenceFloor: 0.7,
        single: threads.length === 1,
        decisions: threads.map(() => null),
      })
    // Once alone and once as a pair, since `single` follows from the number of threads. The same
    // thread twice is enough here: only the schemas matter.
    return Promise.all([infer(thread), infer(thread, thread)])
  },
  function replyAsTold({ options, threadId }) {
    return new Drafter(options).runThreads([threadId], 'Say that Friday suits us.', true)
  },
  function brief({ options }) {
    return new Briefer({ ...options, profile: () => DEFAULT_PROFILE }).generate()
  },
  async function sentMail({ mailbox, options }) {
    mailbox.receive('Lease', { isFromMe: true })
    const learner = new Learner({ ...options, profile: () => DEFAULT_PROFILE })
    // Both steps are awaited, because schemasOf reads the requests as soon as the way settles.
    await learner.start()
    await learner.poll()
  },
  function question({ options, threadId }) {
    return new Vesk(options).ask({ threadId, question: 'What is this about?' })
  },
]

test('a strict model takes every request that the agents can make', async () => {
  const asked = (await Promise.all(WAYS.map(schemasOf))).flat()
  // A sound schema adds nothing to the list, so a failure shows the faults alone.
  expect(asked.flatMap(({ name, schema }) => schemaFault(schema, name) ?? [])).toEqual([])
  // Whoever writes a new request finds it missing here.
  expect([...new Set(asked.map(({ name }) => name))].sort()).toEqual(namesInSources())
})

async function schemasOf(way: (given: Case) => unknown): Promise<{ name: string; schema: Schema }[]> {
  const mailbox = new AgentMailbox()
  const threadId = mailbox.receive('Lease')
  mailbox.judge(threadId)
  const model = new FakeAnthropic()
  const provider = new ApiAdapter({ client: model.client })
  await way({ mailbox, threadId, options: { db: mailbox.db, journal: mailbox.journal, provider } })
  // A way that asked nothing would add no schema and pass unnoticed. The message is the way's
  // source text.
  expect(model.requests, `${way}`).not.toEqual([])
  // Requests without tools, and tools without a schema of their own, count for nothing.
  return model.requests.flatMap(({ tools = [] }) =>
    tools.flatMap((tool) => ('input_schema' in tool ? { name: tool.name, schema: tool.input_schema as Schema } : [])),
  )
}

/**
 * Reads the names from the source text: first the rest of a line after `schemaName: `, then each
 * word in single quotes on it. `schemaName: one ? 'a' : 'b'` gives both a and b. A name on the
 * next line, in double quotes or behind a constant isn't found.
 */
function namesInSources(): string[] {
  const files = globSync('**/*.ts', { cwd: import.meta.dirname, exclude: ['**/*.test.ts'] })
  const names = files.flatMap((file) => {
    const lines = readFileSync(path.join(import.meta.dirname, file), 'utf8').match(/schemaName: .*/g) ?? []
    return lines.flatMap((line) => line.match(/(?<=')\w+(?=')/g) ?? [])
  })
  return [...new Set(names)].sort()
}
