import type { MessageInput } from '@tolvane/core/mail-source.ts'
import { ComposeRepo } from '@tolvane/core/repos/compose/compose.ts'
import { DraftRepo } from '@tolvane/core/repos/compose/drafts.ts'
import { ApiAdapter } from '@tolvane/providers/api-adapter.ts'
import { FakeAnthropic } from '@tolvane/testkit/models/fake-anthropic.ts'
import { threadMs } from '@tolvane/testkit/thread-time.ts'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Reviewer } from '../reviewer/reviewer.ts'
import { AgentMailbox } from '../testing/agent-mailbox.ts'
import { Drafter } from './drafter.ts'

// What becomes of the Drafter's reply when the user answers on their phone, or somebody else settles the matter.

beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-05T09:10:00Z') }))
afterEach(() => void vi.useRealTimers())

const ana = { name: 'Ana Keller', address: 'ana@kestrel.example' }
const ben = { name: 'Ben Roth', address: 'ben@heron.example' }

/** Ana has asked something at 9:00, and at 9:10 a reply to her waits in the composer. It is 9:30 now. */
async function draftedApp({ isAsked = false } = {}) {
  const mailbox = new AgentMailbox()
  const { db, journal } = mailbox
  const model = new FakeAnthropic()
  model.know('Rates', { should_draft: true, confidence: 0.9, body: 'The old rates hold.', subject: null })
  const drafter = new Drafter({ db, journal, provider: new ApiAdapter({ client: model.client }) })
  const [drafts, compose] = [new DraftRepo(db), new ComposeRepo(db)]
  const threadId = mailbox.receive('Rates', { from: ana, receivedAt: '2026-03-05T09:00:00Z' })
  const write = async () => {
    mailbox.judge(threadId)
    await (isAsked ? drafter.draftThread(threadId, '', true) : drafter.run())
    for (const draft of drafts.withoutCopy()) {
      compose.importLegacy({ ...draft, mode: 'reply', origin: 'drafter', subject: 'Re: Rates' } as never)
    }
    return compose.liveForThread(threadId)[0]
  }
  const reply = await write()
  vi.setSystemTime('2026-03-05T09:30:00Z')
  return {
    mailbox,
    drafts,
    compose,
    write,
    reply,
    /** A mail of the user's own comes in from Sent. */
    answer(sentAt: string, message: Partial<MessageInput> = {}): void {
      const receivedAt = `2026-03-05T${sentAt}:00Z`
      mailbox.receive('Rates', {
        id: 'own',
        isFromMe: true,
        to: [{ address: 'Ana@Kestrel.example' }],
        receivedAt,
        ...message,
      })
    },
    /** Ben writes as well, and the Reviewer judges the thread anew. */
    async judgeAnew(judgement: { readonly category: string; readonly confidence?: number }): Promise<void> {
      mailbox.receive('Rates', { from: ben, bodyText: 'I have told her.', receivedAt: '2026-03-05T09:20:00Z' })
      model.know('I have told her', { confidence: 0.9, ...judgement })
      await new Reviewer({ db, journal, provider: new ApiAdapter({ client: model.client }) }).run()
    },
    /** What the lists and the sidebar show, and whether the Drafter would write another. */
    state: () => ({
      copy: compose.byId(reply.id)?.state,
      stale: drafts.live().map(({ stale }) => stale),
      counted: compose.counts().live,
      toWrite: drafts.pendingCount(),
    }),
  }
}

type App = Awaited<ReturnType<typeof draftedApp>>

const WAITS = { copy: 'editing', stale: [false], counted: 1, toWrite: 0 }
const WITHDRAWN = { copy: 'discarded', stale: [], counted: 0, toWrite: 0 }

test.each<[string, (app: App) => void, object]>([
  ['an answer withdraws it', ({ answer }) => answer('09:20'), WITHDRAWN],
  ['so does one that was sent before, and comes in only now', ({ answer }) => answer('09:05'), WITHDRAWN],
  ['a forward to somebody else does not', ({ answer }) => answer('09:20', { to: [ben], cc: [ana] }), WAITS],
  ['nor an answer to an earlier mail, found only now', ({ answer }) => answer('08:20'), WAITS],
  [
    'nor what the user has only begun to write on the phone, until it is sent',
    ({ answer, state }) => {
      answer('09:20', { isDraft: true })
      expect(state()).toEqual(WAITS)
      answer('09:21')
    },
    WITHDRAWN,
  ],
  [
    'what the user has changed stays',
    ({ answer, compose, reply }) => {
      compose.save(reply.id, reply.revision, { bodyText: 'My own words' })
      answer('09:20')
    },
    WAITS,
  ],
  [
    'so does what is on its way out',
    ({ answer, compose, reply }) => {
      compose.queueSend(reply.id, reply.revision)
      answer('09:20')
    },
    { ...WAITS, copy: 'queued' },
  ],
  [
    'and what the user has sent, though it could not leave',
    ({ answer, compose, reply }) => {
      compose.queueSend(reply.id, reply.revision)
      compose.recoverInterrupted() // the application was closed at once
      answer('09:20')
    },
    WAITS,
  ],
  [
    'a nudge that the user has sent from here answers nothing',
    ({ answer, compose, reply }) => {
      const { accountId, threadId, to } = reply
      const nudge = compose.create({ accountId, threadId: threadId ?? '', to, mode: 'nudge', bodyText: 'The list?' })
      compose.queueSend(nudge.id, nudge.revision, 0)
      const { sendAttemptId } = compose.claimSend(nudge.id)
      compose.markSent(nudge.id, sendAttemptId, 'sent-nudge')
      answer('09:20', { providerMessageId: 'sent-nudge' })
      expect(compose.byId(nudge.id)?.state).toBe('sent')
    },
    WAITS,
  ],
])("of the Drafter's reply: %s", async (_, happens, expected) => {
  const app = await draftedApp()
  happens(app)
  expect(app.state()).toEqual(expected)
})

test('a reply that the user has asked for stands beside what they had sent by then', async () => {
  const { answer, state } = await draftedApp({ isAsked: true })
  answer('09:05')
  expect(state()).toEqual(WAITS)
  answer('09:20', { id: 'later' })
  expect(state()).toEqual(WITHDRAWN)
})

test.each([
  ['goes when a colleague has answered', false, { category: 'fyi' }, WITHDRAWN],
  ['stays for as long as an answer is wanted', false, { category: 'needs_decision' }, { ...WAITS, stale: [true] }],
  ['stays while nobody is sure', false, { category: 'fyi', confidence: 0.3 }, { ...WAITS, stale: [true] }],
  ['stays if the user has asked for it', true, { category: 'fyi' }, { ...WAITS, stale: [true] }],
])('a reply that nobody has touched %s', async (_, isAsked, judgement, expected) => {
  const { judgeAnew, state } = await draftedApp({ isAsked })
  await judgeAnew(judgement)
  expect(state()).toEqual(expected)
})

test('thousands of own mails on a thread, all come late, hold nobody up', async () => {
  const { answer, mailbox, reply, state } = await draftedApp()
  const insert = mailbox.db.prepare(`
    INSERT INTO message (id, thread_id, account_id, is_from_me, to_json, received_at, ingested_at)
    SELECT value, ?, 'account-1', 1, '[]', '2026-03-05T09:05:00Z', '2026-03-05T09:20:00Z' FROM json_each(?)
  `)
  insert.run(reply.threadId, JSON.stringify(Array.from({ length: 10_000 }, (_, index) => `own ${index}`)))
  expect(threadMs(() => answer('09:05', { to: [ben] }))).toBeLessThan(1000)
  expect(state()).toEqual(WAITS)
})

test('after other mail the Drafter writes anew, and that reply stands beside the earlier answer', async () => {
  const { answer, mailbox, write, drafts } = await draftedApp()
  answer('09:20')
  mailbox.receive('Rates', { from: ana, receivedAt: '2026-03-05T09:25:00Z' })
  const next = await write()
  vi.setSystemTime('2026-03-05T09:40:00Z')
  answer('09:20', { isRead: true }) // the mailbox tells of it once more
  expect(drafts.live()).toMatchObject([{ id: next.id, stale: false }])
})

test('mail of somebody else’s that passed for an answer, since a copy lies under Sent, is answered anew', async () => {
  const { answer, mailbox, write, drafts, state } = await draftedApp()
  const copied = { from: ben, to: [{ address: 'me@tolvane.example' }, ana], internetMessageId: '<1@heron.example>' }
  answer('09:20', copied)
  expect(state()).toEqual(WITHDRAWN)
  mailbox.receive('Rates', { ...copied, receivedAt: '2026-03-05T09:20:00Z' })
  await write()
  expect(drafts.live()).toMatchObject([{ to: [ben], stale: false }])
})

test('whoever is writing in a reply while it is withdrawn takes it up again, and loses no word', async () => {
  const { answer, compose, reply, state } = await draftedApp()
  answer('09:20')
  expect(() => compose.queueSend(reply.id, reply.revision)).toThrow('This draft was withdrawn')
  answer('09:20', { isRead: true })
  compose.save(reply.id, reply.revision, { bodyText: 'And one thing more.' })
  answer('09:20')
  expect(state()).toEqual(WAITS)
})
