import path from 'node:path'
import { ApiAdapter } from '@tolvane/providers/api-adapter.ts'
import { CliAdapter } from '@tolvane/providers/cli-adapter.ts'
import { CLAUDE_SPEC, CODEX_SPEC } from '@tolvane/providers/cli-spec.ts'
import type { ProviderAdapter } from '@tolvane/providers/provider.ts'
import { ANSWER_FORMS, type AnswerForm } from '@tolvane/testkit/models/answer-forms.ts'
import { CommandLineAgents } from '@tolvane/testkit/models/command-line-agents.ts'
import { FakeAnthropic } from '@tolvane/testkit/models/fake-anthropic.ts'
import { expect, onTestFinished, test } from 'vitest'
import type { QueueAgentId } from './pass/agent-pass.ts'
import { AgentMailbox } from './testing/agent-mailbox.ts'
import { AGENTS_AT_WORK, SUBJECTS } from './testing/agents-at-work.ts'

/*
 * Models know the right answer and spoil its form. Whatever comes, each item gets what the model said about it, or nothing
 * happens and it stays in the queue.
 */

const FORMS = Object.keys(ANSWER_FORMS) as AnswerForm[]

const ALL_DONE = Object.fromEntries(FORMS.map((form) => [form, 'done']))
const CUT_OFF = { 'cut off in the middle': 'queued' }
/** With the API the answer is a tool's input. What comes as prose is none. */
const NO_PROSE = { 'in a code fence': 'queued', 'after a friendly sentence': 'queued' }
/** To the Reviewer a score in quotes is none, so the thread waits for the next pass. */
const NO_QUOTED_SCORES = { 'with numbers as text': 'queued' }

test.each<[QueueAgentId, object]>([
  ['reviewer', { ...ALL_DONE, ...CUT_OFF, ...NO_PROSE, ...NO_QUOTED_SCORES }],
  ['sorter', { ...ALL_DONE, ...CUT_OFF, ...NO_PROSE }],
  ['tasker', { ...ALL_DONE, ...CUT_OFF, ...NO_PROSE }],
  ['drafter', { ...ALL_DONE, ...CUT_OFF, ...NO_PROSE }],
  ['chaser', { ...ALL_DONE, ...CUT_OFF, ...NO_PROSE }],
])('the %s bears what the API answers', async (agent, expected) => {
  const outcomes = await outcomesOf(agent, (form) => {
    const model = new FakeAnthropic()
    for (const subject of SUBJECTS) model.know(subject, AGENTS_AT_WORK[agent].knows[subject])
    model.answersAs = form
    return new ApiAdapter({ client: model.client })
  })
  expect(outcomes).toEqual(expected)
})

test.each([
  ['codex', CODEX_SPEC],
  ['claude', CLAUDE_SPEC],
] as const)('the Reviewer bears what %s answers', async (command, spec) => {
  const outcomes = await outcomesOf('reviewer', (form) => {
    const commands = new CommandLineAgents()
    onTestFinished(() => commands.remove())
    for (const subject of SUBJECTS) commands[command].know(subject, AGENTS_AT_WORK.reviewer.knows[subject])
    commands[command].change({ answersAs: form })
    return new CliAdapter(command, { ...spec, command: path.join(commands.folder, 'bin', command), retryDelayMs: 0 })
  })
  expect(outcomes).toEqual({ ...ALL_DONE, ...CUT_OFF, ...NO_QUOTED_SCORES })
})

/** What comes of a pass for each form of the answers. */
async function outcomesOf(agent: QueueAgentId, modelWith: (form: AnswerForm) => ProviderAdapter): Promise<object> {
  const outcomes = FORMS.map(async (form) => [form, await outcomeOf(agent, form, modelWith(form))])
  return Object.fromEntries(await Promise.all(outcomes))
}

async function outcomeOf(agent: QueueAgentId, form: AnswerForm, provider: ProviderAdapter): Promise<string> {
  const { fill, run, queue, found, expected } = AGENTS_AT_WORK[agent]
  const mailbox = new AgentMailbox()
  const ids = fill(mailbox)
  await run({ db: mailbox.db, journal: mailbox.journal, provider })
  const queued = queue(mailbox.db).map(({ id }) => id)
  const outcomes = SUBJECTS.map((subject, index) => {
    const work = found(mailbox.db, ids[index])
    const isQueued = queued.includes(ids[index])
    // A date that is none reads as no date.
    const right =
      form === 'with "next Friday" for a date' ? expected[subject].replace(/ \(.*\)/, '') : expected[subject]
    if (work === (isQueued ? '' : right)) return isQueued ? 'queued' : 'done'
    return `${subject}: “${work}”${isQueued ? ', but still queued' : ''}`
  })
  return [...new Set(outcomes)].join(', ')
}
