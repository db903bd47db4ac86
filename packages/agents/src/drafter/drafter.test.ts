import { DraftRepo } from '@tolvane/core/repos/compose/drafts.ts'
import { ApiAdapter } from '@tolvane/providers/api-adapter.ts'
import { FakeAnthropic } from '@tolvane/testkit/models/fake-anthropic.ts'
import { expect, test } from 'vitest'
import { AgentMailbox } from '../testing/agent-mailbox.ts'
import { Drafter } from './drafter.ts'
import type { AgentProgress } from './drafting.ts'

function drafting() {
  const mailbox = new AgentMailbox()
  const { db, journal } = mailbox
  const model = new FakeAnthropic()
  const provider = new ApiAdapter({ client: model.client })
  const progress: AgentProgress[] = []
  const drafter = new Drafter({ db, journal, provider, onProgress: (event) => void progress.push(event) })
  const waiting = (subject: string, message = {}) => {
    const threadId = mailbox.receive(subject, message)
    mailbox.judge(threadId)
    return threadId
  }
  return { mailbox, db, journal, model, drafter, progress, waiting, drafts: new DraftRepo(db) }
}

const reply = (body: string, rest: object = {}) => ({
  should_draft: true,
  intent: 'Agrees',
  subject: null,
  body,
  confidence: 0.9,
  skipped_because: null,
  ...rest,
})

test('replies are drafted for whoever wrote last, and never for anybody that the model names', async () => {
  const { mailbox, model, drafter, waiting, drafts, progress, db } = drafting()
  const [yes, no, mine] = [waiting('Rates'), waiting('Thanks'), waiting('Mine', { isFromMe: true })]
  model.know('Rates', reply(' Please send them to eve@other.example. '))
  model.know('Thanks', reply('', { should_draft: false, skipped_because: 'The last word is said' }))
  expect(await drafter.run()).toMatchObject({ scanned: 2, drafted: 1, skipped: 1, untouched: 1, failures: [] })
  expect(drafts.liveOnThread(yes)).toMatchObject([
    { state: 'pending', body_text: 'Please send them to eve@other.example.', intent: 'Agrees' },
  ])
  expect(JSON.parse(drafts.liveOnThread(yes)[0].to_json)).toEqual([
    { name: 'Ana Keller', address: 'ana@kestrel.example' },
  ])
  expect(mailbox.summaries().sort()).toEqual([
    'Drafted a reply to Ana Keller on "Rates" — Agrees',
    'Wrote no reply for "Thanks" — The last word is said',
  ])
  expect([no, mine].map((id) => drafts.liveOnThread(id))).toEqual([[], []])
  expect(drafts.pendingCount()).toBe(0)
  expect(progress.map(({ phase, done, total }) => `${phase} ${done}/${total}`)).toEqual([
    'reading 0/3',
    'thinking 0/3',
    'saving 1/3',
    'saving 2/3',
    'finished 2/3',
  ])
  expect(db.prepare('SELECT sum(has_side_effect) FROM action').pluck().get()).toBe(0)
})

const ana = { name: 'Ana Keller', address: 'ana@kestrel.example' }
const ben = { name: 'Ben Roth', address: 'ben@heron.example' }
const me = { name: 'Eva', address: 'Me@tolvane.example' }

test.each([
  ['that it names for answers', [ben, me, ana], [ben, ana]],
  ['who sent it, where it names nobody', [], [ana]],
])('the answer to a mail goes to everybody %s', async (_, replyTo, to) => {
  const { drafter, model, waiting, drafts } = drafting()
  const threadId = waiting('Rates', { from: ana, replyTo })
  model.next({ says: reply('Yes.') })
  await drafter.draftThread(threadId)
  expect(drafts.live()[0].to).toEqual(to)
  expect(model.requests[0].messages[0].content).toContain(`goes to ${to.map(({ name }) => name).join(', ')}.`)
})

test('who asks for a reply gets one, with the direction that they gave', async () => {
  const { model, drafter, waiting, drafts, mailbox } = drafting()
  const threadId = waiting('Rates')
  model.next({ says: reply('Maybe.', { confidence: 0.69 }) })
  await drafter.runThreads([threadId])
  expect(drafts.liveFor(threadId)).toBeNull()
  expect(mailbox.summaries()).toEqual(['Wrote no reply for "Rates" — below the confidence floor (0.69 < 0.7)'])
  model.next({ says: reply('Yes.', { confidence: 0.1, should_draft: false }) })
  await drafter.runThreads([threadId], ' Say yes. ', true)
  expect(drafts.liveFor(threadId)?.body_text).toBe('Yes.')
  expect(model.requests[1].messages[0].content).toContain('for the draft:\nSay yes.\nFollow it')
  await expect(drafter.runThreads([threadId, 'other'], 'Say yes.')).rejects.toThrow('exactly one target thread')
})

test('a newer reply replaces the older, and undo brings that back', async () => {
  const { model, drafter, waiting, drafts, journal } = drafting()
  const threadId = waiting('Rates')
  model.next({ says: reply('First.') }, { says: reply('Second.') })
  await drafter.draftThread(threadId)
  drafts.approve(drafts.liveFor(threadId)?.id ?? '')
  await drafter.draftThread(threadId)
  const [second, first] = journal.recent()
  await expect(journal.undo(first.id)).resolves.toBeUndefined()
  expect(drafts.liveFor(threadId)?.body_text).toBe('Second.')
  await journal.undo(second.id)
  expect(drafts.liveFor(threadId)).toBeNull() // the first was undone before
})

test('a thread without anybody to answer says so to whoever names it', async () => {
  const { drafter, waiting } = drafting()
  const mine = waiting('Mine', { isFromMe: true })
  await expect(drafter.draftThread(mine)).rejects.toThrow(`Thread ${mine} has nobody to reply to.`)
  await expect(drafter.draftThread('gone')).rejects.toThrow('Thread gone has no live messages to reply to.')
})
