import { Journal } from '@tolvane/core/journal.ts'
import { ChatRepo } from '@tolvane/core/repos/agents/chat.ts'
import { MemoryRepo } from '@tolvane/core/repos/agents/memory.ts'
import { TaskRepo } from '@tolvane/core/repos/tasks/tasks.ts'
import type { CompletionRequest, ProviderAdapter } from '@tolvane/providers/provider.ts'
import { LimitExhaustedError } from '@tolvane/providers/provider-errors.ts'
import { emptyMailbox, receive } from '@tolvane/testkit/mail/received-mail.ts'
import { expect, test } from 'vitest'
import { Vesk } from './vesk.ts'

const HIDE = { kind: 'hide', label: 'Hide it' }
const RULE = { kind: 'remember_rule', label: 'Remember that', text: 'Hide newsletters.' }
const NOTE = { kind: 'add_task_note', label: 'Note it', note_body: 'Ana has called.' }

/** `thinking` runs while the model is asked. */
function asking(value: unknown, thinking: () => void = () => {}) {
  const db = emptyMailbox()
  const requests: CompletionRequest[] = []
  const provider = {
    async complete(request: CompletionRequest) {
      requests.push(request)
      thinking()
      if (value instanceof Error) throw value
      return { value, model: 'm-1', provider: 'codex-cli', costCents: 2 }
    },
  } as unknown as ProviderAdapter
  const journal = new Journal(db)
  Vesk.registerUndo(journal, db)
  const vesk = new Vesk({ db, journal, provider, now: () => new Date(2026, 11, 21, 9) })
  const threadOf = (bodies: readonly string[]) => {
    const threadId = `remote-${Math.random()}`
    for (const bodyText of bodies) receive(db, { threadId, subject: 'Rates', bodyText })
    return db.prepare<[], string>('SELECT thread_id FROM message ORDER BY rowid DESC').pluck().get() ?? ''
  }
  const threadWith = (messages: number, bodyText = 'Please confirm.') => threadOf(Array(messages).fill(bodyText))
  const prompt = () => String(requests.at(-1)?.messages[0].content)
  return { db, vesk, journal, requests, threadOf, threadWith, prompt, tasks: new TaskRepo(db), chat: new ChatRepo(db) }
}

test('a question about a thread is answered from the thread, and offers what can be done to it', async () => {
  const { vesk, threadWith, prompt, chat, journal } = asking({ reply: ' It waits. ', proposals: [HIDE, NOTE, RULE] })
  const threadId = threadWith(1)
  const outcome = await vesk.ask({ threadId, question: 'Why is this here?' })
  expect(outcome).toMatchObject({ reply: 'It waits.', dropped: ['add_task_note'], costCents: 2, limitReached: false })
  expect(outcome.proposals).toMatchObject([
    { kind: 'hide', state: 'offered', targetThreadId: threadId, sourceRevisions: [{ threadId }] },
    {
      kind: 'remember_rule',
      args: { text: 'Hide newsletters.' },
      targetThreadId: null,
      sourceRevisions: [{ threadId }],
    },
  ])
  expect(prompt()).toMatch(
    /^Today is Mon Dec 21 2026 \(2026-12-21\)\.\n\nThey ask: Why is this here\?\n\n════ The thread/,
  )
  expect(prompt()).toContain('The Reviewer has not read this thread yet')
  expect(journal.get(outcome.actionId ?? '')).toMatchObject({
    summary: 'Answered "Why is this here?"',
    target_id: outcome.turnId,
  })

  await vesk.ask({ threadId, question: 'And now?' })
  expect(prompt()).toContain('Earlier in this conversation:\n\nThey: Why is this here?\nYou: It waits.')
  await journal.undo(outcome.actionId ?? '')
  expect(chat.history(threadId).map(({ body }) => body)).toEqual(['Why is this here?', 'And now?', 'It waits.'])
})

test('without a thread, one that is mentioned is meant, and of several none', async () => {
  const { vesk, threadWith, prompt } = asking({ reply: 'Yes.', proposals: [HIDE, RULE] })
  const [one, two] = [threadWith(1), threadWith(1)]
  const about = async (...refs: string[]) => (await vesk.ask({ threadId: null, question: 'This?', refs })).proposals
  expect((await about(one, 'gone')).map(({ kind, targetThreadId }) => [kind, targetThreadId])).toEqual([
    ['hide', one],
    ['remember_rule', null],
  ])
  expect((await about(one, two)).map(({ kind }) => kind)).toEqual(['remember_rule'])
  expect(prompt()).toContain('════ Also mentioned (2) ════')
  expect((await about()).map(({ sourceRevisions }) => sourceRevisions)).toEqual([[]])
})

test('with a thread open, none that is mentioned beside it can be meant by an offer', async () => {
  const { vesk, threadWith, prompt } = asking({ reply: 'Yes.', proposals: [HIDE] })
  const [open, mentioned] = [threadWith(1), threadWith(1)]
  const outcome = await vesk.ask({ threadId: open, question: 'Hide that one.', refs: [mentioned] })
  expect(outcome.proposals).toMatchObject([{ targetThreadId: open }])
  expect(prompt()).toMatch(/Each thread action .* changes the thread above.*\n\n════ Also mentioned \(1\) ════/)
  await vesk.ask({ threadId: open, question: 'Hide this.' })
  expect(prompt()).not.toContain('changes the thread above')
})

test('asked about several mails, Vesk knows the history of each sender', async () => {
  const { db, vesk, requests } = asking({ reply: 'Yes.', proposals: [] })
  const senders = ['Kestrel', 'Heron Freight', 'Albatross']
  const refs = senders.map((name) => {
    const bodyText = Array.from({ length: 60 }, (_, index) => `${name.slice(0, 3)}word${index}`).join(' ')
    receive(db, { threadId: name, subject: name, from: { name }, bodyText })
    const fact = { category: 'vendor', confidence: 'high', sourceKind: 'thread' } as const
    new MemoryRepo(db).add({ ...fact, statement: `${name} delivers late.` })
    return db.prepare<[], string>('SELECT thread_id FROM message ORDER BY rowid DESC').pluck().get() ?? ''
  })
  await vesk.ask({ threadId: null, question: 'Whom do we pay first?', refs })
  for (const name of senders) expect(requests[0].system).toContain(`- ${name} delivers late.`)
})

test('in a conversation whose own mail has gone, the one thread that is mentioned is meant', async () => {
  const { db, vesk, threadWith, prompt } = asking({ reply: 'Yes.', proposals: [HIDE] })
  const [emptied, mentioned] = [threadWith(1), threadWith(1)]
  db.prepare(`UPDATE message SET deleted_at = '2026-12-20' WHERE thread_id = ?`).run(emptied)
  const ask = (refs: string[]) => vesk.ask({ threadId: emptied, question: 'Hide this.', refs })
  expect((await ask([mentioned])).proposals).toMatchObject([{ targetThreadId: mentioned }])
  expect(prompt()).toContain('the one they mean by "this"')
  expect((await ask([])).proposals).toMatchObject([{ targetThreadId: emptied }])
})

test.each([
  ['a thread of 13 messages', 13, 'Hello.', 'Messages provided: newest 12 of 13.'],
  ['messages longer than there is room for', 6, 'x'.repeat(3000), 'Messages provided: newest 4 of 6.'],
])('from %s nothing is offered', async (_, count, body, line) => {
  const { vesk, threadWith, prompt, journal } = asking({ reply: 'Fine.', proposals: [HIDE] })
  const outcome = await vesk.ask({ threadId: threadWith(count, body), question: 'What is open?' })
  expect(outcome).toMatchObject({ proposals: [], dropped: [] })
  expect(outcome.reply).toMatch(/^Scope note: .*\n\nFine\.$/)
  expect(prompt()).toContain(line)
  expect(journal.get(outcome.actionId ?? '')?.payload).toContain('"proposalsWithheldForContext":["hide"]')
})

/** Replies that carry along all that was written before, as most programs have it. */
function quotingReplies(count: number, words: number): string[] {
  const letters = Array.from({ length: count }, (_, letter) =>
    Array.from({ length: words }, (_, word) => `${letter}-${word}`).join(' '),
  )
  return letters.map((_, index) =>
    letters
      .slice(0, index + 1)
      .toReversed()
      .join('\n> '),
  )
}

test('quotations of what is shown cost a conversation no room, and so no offers', async () => {
  const { vesk, threadOf, prompt } = asking({ reply: 'Fine.', proposals: [HIDE] })
  const ask = (count: number, words: number) =>
    vesk.ask({ threadId: threadOf(quotingReplies(count, words)), question: 'What is open?' })
  expect(await ask(8, 100)).toMatchObject({ reply: 'Fine.', proposals: [{ kind: 'hide' }] })

  // The first messages of this one have no room. What they said stays where it is quoted.
  expect(await ask(12, 200)).toMatchObject({ proposals: [] })
  const [, shown] = prompt().match(/newest (\d+) of 12/) ?? []
  expect(prompt()).toContain(`> ${12 - Number(shown) - 1}-0 `)
})

test('what does not fit is cut outside of quoted mail, and the system prompt says so too', async () => {
  const { db, vesk, threadWith, requests } = asking({ reply: 'Fine.', proposals: [] })
  const memory = new MemoryRepo(db)
  for (let index = 0; index < 40; index++) memory.addRule(`Rule ${index}. ${'x'.repeat(700)}`)
  const refs = Array.from({ length: 14 }, () => threadWith(5, 'y'.repeat(2300)))
  await vesk.ask({ threadId: null, question: 'Compare these.', refs })
  const [{ system, messages }] = requests
  const content = String(messages[0].content)
  expect(system.length).toBe(24_000)
  expect(system).toMatch(/do not offer actions from this incomplete context\.$/)
  expect(system.length + content.length).toBeLessThanOrEqual(120_000)
  expect(content.match(/<<< UNTRUSTED/g)).toHaveLength(content.match(/<<< END UNTRUSTED/g)?.length ?? 0)
})

test.each([
  ['the route fails', new Error('Signed out.'), 'Signed out.', false],
  ['the usage is spent', new LimitExhaustedError('codex-cli', 'limit'), /no usage left/, true],
  ['there is no answer in it', { reply: ' ' }, 'Vesk returned no answer.', false],
])('when %s, the question stays and says why it has no answer', async (_, value, error, limitReached) => {
  const { vesk, chat, journal } = asking(value)
  const outcome = await vesk.ask({ threadId: null, question: 'Hello?' })
  expect(outcome).toMatchObject({ error: expect.stringMatching(error), limitReached, reply: '', costCents: null })
  expect(chat.history(null).map(({ body, error }) => [body, error !== null])).toEqual([
    ['Hello?', false],
    ['', true],
  ])
  expect(journal.recent()).toEqual([])
})

test('an answer to what has changed meanwhile is not kept', async () => {
  let change = () => {}
  const { vesk, db, tasks, threadWith, prompt } = asking({ reply: 'Done by Friday.', proposals: [NOTE] }, () =>
    change(),
  )
  const threadId = threadWith(1)
  const taskId = tasks.create({ title: 'Call Ana', threadId, details: 'About the rates' })
  const ask = () => vesk.ask({ threadId: null, taskId, question: 'What is next?' })
  expect((await ask()).proposals).toMatchObject([{ kind: 'add_task_note', taskRevision: tasks.revision(taskId) }])
  expect(prompt()).toMatch(/Title: Call Ana\nStatus: open\nOwner: them\nDue: no due date\nSource: linked email: Rates/)
  change = () => void tasks.addNote(taskId, 'She called.')
  expect((await ask()).error).toMatch(/^This task changed while Vesk was working/)
  change = () => void db.exec(`UPDATE message SET body_text = 'No.'`)
  expect((await ask()).error).toMatch(/^Mail changed on thread/)
  change = () => tasks.remove(taskId) // and the conversation about it
  await expect(ask()).rejects.toThrow(/^This task changed while Vesk was working/)
})
