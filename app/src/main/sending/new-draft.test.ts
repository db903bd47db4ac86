import type { Db } from '@tolvane/core/db/store.ts'
import type { MessageInput } from '@tolvane/core/mail-source.ts'
import { ComposeRepo } from '@tolvane/core/repos/compose/compose.ts'
import { ownAddresses } from '@tolvane/core/repos/mailbox/own-addresses.ts'
import { emptyMailbox, receive } from '@tolvane/testkit/mail/received-mail.ts'
import { beforeEach, expect, test } from 'vitest'
import { composeDraftInput } from './new-draft.ts'
import { pickReusableDraft, reusableComposeDraft } from './reusable-draft.ts'

const me = { name: 'Me', address: 'Me@Tolvane.example' }
const ana = { name: 'Ana', address: 'ana@example.com' }
const ben = { name: 'Ben', address: 'ben@example.com' }
const cem = { address: 'cem@example.com' }
const account = { id: 'account-1', ownAddresses: new Set(['me@tolvane.example']) }

let db: Db

beforeEach(() => {
  db = emptyMailbox()
})

test.each<[string, Partial<MessageInput>, 'reply' | 'reply_all' | 'forward' | 'nudge', object]>([
  ['a reply goes to the sender', { from: ana, to: [me, ben] }, 'reply', { to: [ana], cc: [] }],
  ['a reply goes where the sender wants it', { from: ana, replyTo: [me, ben, cem] }, 'reply', { to: [ben], cc: [] }],
  [
    'without a sender the recipients are asked',
    { from: undefined, to: [me, ben, cem] },
    'nudge',
    { to: [ben], cc: [] },
  ],
  [
    'who answers their own mail writes to the same people',
    { from: me, to: [ana, me, ben], cc: [cem] },
    'reply',
    { to: [ana, ben], cc: [] },
  ],
  [
    'also from an address that only the mailbox knows as theirs',
    { from: { address: 'alias@example.com' }, isFromMe: true, to: [ana], cc: [cem] },
    'reply_all',
    { to: [ana], cc: [cem] },
  ],
  [
    'but where they had wanted answers to go, they go',
    { from: me, replyTo: [ben, cem], to: [ana] },
    'reply',
    { to: [ben], cc: [] },
  ],
  ['unless that is the user', { from: me, replyTo: [me], to: [ana, ben] }, 'reply', { to: [ana, ben], cc: [] }],
  [
    'all are answered once, the user is not',
    { from: ana, to: [me, ben, { address: 'BEN@example.com' }], cc: [ben, cem, me] },
    'reply_all',
    { to: [ana, ben], cc: [cem] },
  ],
  [
    'a mail that came by Bcc names nobody else',
    { from: ana, to: [{ name: 'undisclosed-recipients:;', address: 'undisclosed-recipients:;' }] },
    'reply_all',
    { to: [ana], cc: [] },
  ],
  ['a forward has no recipients yet', { from: ana, to: [me], cc: [ben] }, 'forward', { to: [], cc: [] }],
])('%s', (_, message, mode, recipients) => {
  receive(db, { threadId: 't', id: 'm', ...message })
  expect(composeDraftInput(db, { mode, threadId: 't' }, account)).toMatchObject({
    accountId: 'account-1',
    threadId: 't',
    sourceMessageId: 'm',
    ...recipients,
  })
})

test('whoever else writes from the address that the user mostly writes from is answered like anybody', () => {
  const sales = { name: 'Sales', address: 'sales@tolvane.example' }
  for (const threadId of ['1', '2'])
    receive(db, { threadId, from: sales, isFromMe: true, to: [ana], bodyText: 'Offer' })
  receive(db, { threadId: 'question', from: sales, to: [ana], cc: [me] })
  receive(db, { threadId: 'other', from: ben, to: [me, sales] })
  receive(db, { threadId: 'web form', from: sales, replyTo: [cem], to: [sales] })
  receive(db, { threadId: 'question, copied to Sent', from: sales, isFromMe: true, to: [me], cc: [ana] })
  receive(db, { threadId: 'to all who write from there', from: me, isFromMe: true, to: [sales] })
  const answered = (threadId: string) =>
    composeDraftInput(
      db,
      { mode: 'reply_all', threadId },
      { id: 'account-1', ownAddresses: ownAddresses(db, 'account-1', threadId) },
    ).to
  expect(answered('question')).toEqual([sales, ana])
  expect(answered('question, copied to Sent')).toEqual([sales])
  expect(answered('to all who write from there')).toEqual([])
  expect(answered('other')).toEqual([ben])
  expect(answered('web form')).toEqual([cem])
})

test.each([
  ['reply', 'Offer', 'Re: Offer'],
  ['reply_all', 'RE: Offer', 'RE: Offer'],
  ['nudge', undefined, 'Re: '],
  ['reply', ' Re: Offer', 'Re:  Re: Offer'],
  ['forward', 'Re: Offer', 'Fwd: Re: Offer'],
  ['forward', 'FW: Offer', 'FW: Offer'],
  ['forward', 'fwd: Offer', 'fwd: Offer'],
  ['reply', 'Offer\r\nfor May', 'Re: Offer for May'],
] as const)('the subject of a %s to %j', (mode, received, subject) => {
  receive(db, { threadId: 't', subject: received })
  expect(composeDraftInput(db, { mode, threadId: 't' }, account).subject).toBe(subject)
})

test('a new message starts empty, and nothing else starts without a conversation', () => {
  const compose = new ComposeRepo(db)
  expect(compose.create(composeDraftInput(db, { mode: 'new' }, account))).toMatchObject({
    threadId: null,
    sourceMessageId: null,
    origin: 'human',
    to: [],
    cc: [],
    bcc: [],
    subject: '',
    bodyText: '',
  })
  for (const mode of ['reply', 'reply_all', 'forward', 'nudge'] as const) {
    expect(() => composeDraftInput(db, { mode }, account)).toThrow('Open a conversation before starting this draft.')
  }
})

test('a second click on Reply goes on with the first draft, as long as that is being written', () => {
  receive(db, { threadId: 't' })
  const compose = new ComposeRepo(db)
  const reply = { mode: 'reply', threadId: 't', reuse: true } as const
  const click = () =>
    reusableComposeDraft(reply, (threadId) => compose.liveForThread(threadId)) ??
    compose.create(composeDraftInput(db, reply, account))
  const first = click()
  expect(click()).toEqual(first)
  const written = compose.save(first.id, first.revision, { bodyText: 'Yes.' })
  compose.queueSend(written.id, written.revision)
  expect(click().id).not.toBe(first.id)
})

test("the user's latest draft of the same kind is taken up again, never an agent's", () => {
  const own = { threadId: 't', mode: 'reply', origin: 'human', state: 'editing' } as const
  const drafts = [
    { ...own, updatedAt: '2026-03-02T10:00:00.000Z' },
    { ...own, updatedAt: '2026-03-02T11:05:00+01:00' },
    { ...own, updatedAt: '2026-03-02T10:05:00.000Z' },
    { ...own, updatedAt: '2026-03-02T10:09:00.000Z', origin: 'drafter' },
    { ...own, updatedAt: '2026-03-02T10:09:00.000Z', mode: 'forward' },
    { ...own, updatedAt: '2026-03-02T10:09:00.000Z', state: 'send_unknown' },
  ] as const
  expect(pickReusableDraft(drafts, { threadId: 't', mode: 'reply' })).toBe(drafts[1])
  expect(pickReusableDraft(drafts, { threadId: 't', mode: 'reply_all' })).toBeNull()
})

test('without the wish to reuse, the drafts are not even read', () => {
  const unread = () => expect.unreachable()
  for (const request of [
    { mode: 'reply', threadId: 't' },
    { mode: 'reply', reuse: true },
    { mode: 'new', threadId: 't', reuse: true },
    { mode: 'nudge', threadId: 't', reuse: true },
  ] as const) {
    expect(reusableComposeDraft(request, unread)).toBeNull()
  }
})
