import { Journal } from '@tolvane/core/journal.ts'
import { END_IS_MISSING } from '@tolvane/core/text/long-mail.ts'
import type { RichMessageBlock } from '@tolvane/core/text/rich-message-types.ts'
import { receive } from '@tolvane/testkit/mail/received-mail.ts'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ThreadCalls } from '#shared/bridge.ts'
import { completeThread } from '../actions/thread-actions.ts'
import { type OpenApp, openApp } from './testing/open-app.ts'

const EARLIER = '2026-03-02T08:00:00.000Z'

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-11T12:00') }) // a Wednesday
})
afterEach(() => {
  vi.useRealTimers()
})

/** The offer is snoozed and marked as unread, the invoice hidden, the contract closed, and the plan untouched. */
function appWithMail(): OpenApp {
  const app = openApp()
  const { db, accounts, triage } = app.services
  const accountId = accounts.connect({ email: 'me@tolvane.example' }).id
  receive(db, { accountId, threadId: 'offer', subject: 'Offer', isRead: true })
  receive(db, { accountId, threadId: 'invoice', subject: 'Invoice' })
  receive(db, { accountId, threadId: 'contract', subject: 'Contract' })
  receive(db, { accountId, threadId: 'plan', subject: ' ' })
  triage.reopen('offer', 'waiting')
  triage.setSnooze('offer', '2026-03-20')
  triage.setMarkedUnread('offer', EARLIER)
  triage.setHidden('invoice', EARLIER)
  triage.reopen('contract', 'completed')
  return app
}

const threads = ({ services }: OpenApp) => services.db.prepare('SELECT * FROM thread ORDER BY id').all()
const journal = ({ services }: OpenApp) => services.journal.recent().map(({ summary }) => summary)

type Change = (tolvane: ThreadCalls) => Promise<string | null>

test.each<[string, Change]>([
  ['Closed "Offer"', (tolvane) => tolvane.completeThread('offer')],
  ['Hid "Offer"', (tolvane) => tolvane.setThreadHidden('offer', true)],
  ['Put "Invoice" back in the list', (tolvane) => tolvane.setThreadHidden('invoice', false)],
  ['Marked "plan" unread here', (tolvane) => tolvane.markThreadUnread('plan', true)],
  ['Cleared the unread mark on "Offer"', (tolvane) => tolvane.markThreadUnread('offer', false)],
  ['Snoozed "Offer" until 2026-03-12', (tolvane) => tolvane.snoozeThread('offer', 'tomorrow')],
])('%s: a later process can undo it', async (summary, change) => {
  const app = appWithMail()
  const before = threads(app)
  const actionId = await change(app.tolvane)
  expect(threads(app)).not.toEqual(before)
  expect(journal(app)).toEqual([summary])

  const later = await app.restart()
  await later.tolvane.undoAction(actionId ?? '')
  expect(threads(later)).toEqual(before)
})

test.each<[string, Change]>([
  ['hidden', (tolvane) => tolvane.setThreadHidden('invoice', true)],
  ['shown', (tolvane) => tolvane.setThreadHidden('offer', false)],
  ['marked', (tolvane) => tolvane.markThreadUnread('offer', true)],
  ['not marked', (tolvane) => tolvane.markThreadUnread('plan', false)],
  ['closed', (tolvane) => tolvane.completeThread('contract')],
  ['gone', (tolvane) => tolvane.snoozeThread('gone', 'tomorrow')],
  ['not named by a text', (tolvane) => tolvane.completeThread(['offer'] as never)],
])('nothing happens to a thread that is %s already', async (_state, change) => {
  const app = appWithMail()
  const before = threads(app)
  expect(await change(app.tolvane)).toBeNull()
  expect(threads(app)).toEqual(before)
  expect(journal(app)).toEqual([])
})

test('a thread that somebody wrote on after the user last saw it is neither closed nor snoozed', async () => {
  const { tolvane, services } = appWithMail()
  const state = () => services.db.prepare(`SELECT status, snoozed_until FROM thread WHERE id = 'plan'`).get()
  const shown = '2026-03-02T08:30:00.000Z'
  const accountId = services.mail.accountIdForThread('plan') ?? ''
  const write = (receivedAt: string, isFromMe: boolean) =>
    receive(services.db, { accountId, threadId: 'plan', receivedAt, isFromMe })

  write('2026-03-11T10:00:00.000Z', false)
  const before = state()
  expect(await tolvane.completeThread('plan', shown)).toBeNull()
  expect(await tolvane.snoozeThread('plan', 'tomorrow', shown)).toBeNull()
  expect(state()).toEqual(before)

  write('2026-03-11T11:00:00.000Z', true)
  expect(await tolvane.snoozeThread('plan', 'tomorrow', '2026-03-11T10:00:00.000Z')).not.toBeNull()
  expect(await tolvane.completeThread('plan', '2026-03-11T10:00:00.000Z')).not.toBeNull()
})

test('each snooze is undone by itself, down to the first', async () => {
  const app = appWithMail()
  const { tolvane, services } = app
  const snoozedUntil = () => services.db.prepare(`SELECT snoozed_until FROM thread WHERE id = 'plan'`).pluck().get()
  const days = []
  const actions = []
  for (const preset of ['next-week', 'tomorrow', 'later']) {
    actions.push((await tolvane.snoozeThread('plan', preset as 'tomorrow')) ?? '')
    days.push(snoozedUntil())
  }
  expect(days).toEqual(['2026-03-16', '2026-03-12', '2026-03-12'])
  for (const action of actions.reverse()) {
    await tolvane.undoAction(action)
    days.push(snoozedUntil())
  }
  expect(days.slice(3)).toEqual(['2026-03-12', '2026-03-16', null])
})

test('all hidden threads come back at once, and no undo hides them again', async () => {
  const { tolvane, ...app } = appWithMail()
  expect(await tolvane.hiddenThreadCount()).toBe(1)
  expect(await tolvane.restoreHiddenThreads()).toBe(1)
  expect(await tolvane.hiddenThreadCount()).toBe(0)
  expect(journal({ tolvane, ...app })).toEqual([])
})

test('a change that the journal refuses does not happen', () => {
  const app = appWithMail()
  const { db } = app.services
  const before = threads(app)
  const withoutUndo = new Journal(db)
  expect(() => completeThread({ db, journal: withoutUndo, agent: 'system' }, 'offer')).toThrow('No undo handler')
  expect(threads(app)).toEqual(before)
})

test('all mail, as a list shows it', async () => {
  const { tolvane } = appWithMail()
  const shown = await tolvane.recentMail()
  expect(shown.map(({ threadId }) => threadId)).toEqual(['plan', 'contract', 'offer'])
  expect(await tolvane.recentMailCount()).toBe(3)
  expect(await tolvane.recentMail(1, { includeHidden: 'yes' as never })).toHaveLength(1)
  expect(await tolvane.recentMailCount({ includeHidden: true })).toBe(4)
  expect(shown.at(-1)).toEqual({
    id: 'message-1',
    threadId: 'offer',
    fromName: 'Ana Keller',
    fromAddress: 'ana@kestrel.example',
    subject: 'Offer',
    receivedAt: '2026-03-02T08:30:00.000Z',
    isRead: false,
    tracked: false,
    threadStatus: 'waiting',
    hidden: false,
    markedUnread: true,
    draftKind: null,
    draftState: null,
    draftStale: false,
    branch: null,
    vendor: null,
  })
})

test('a thread gives all its messages with their files', async () => {
  const { tolvane, services } = appWithMail()
  const attachments = [{ id: 'a', filename: 'plan.pdf', mimeType: 'application/pdf', isInline: false }]
  const blocks = [{ kind: 'rule' as const }]
  receive(services.db, {
    accountId: services.accounts.primary()?.id,
    threadId: 'plan',
    hasAttachments: true,
    attachments,
    bodyRich: { version: 1, blocks },
    receivedAt: '2026-03-03T08:30:00.000Z',
  })
  const [first, last, ...more] = await tolvane.threadMessages('plan')
  expect(first).toMatchObject({ bodyRich: null, attachments: [] })
  expect(last).toMatchObject({
    fromName: 'Ana Keller',
    hasAttachments: true,
    isFromMe: false,
    isUnread: true,
    bodyRich: { version: 1, blocks },
    attachments: [{ id: 'a', filename: 'plan.pdf', mimeType: 'application/pdf', sizeBytes: null, isInline: false }],
  })
  expect(more).toEqual([])
  expect(await tolvane.threadMessages('gone')).toEqual([])
})

test('of a message a window gets what it can draw', async () => {
  const { tolvane, services } = appWithMail()
  const paragraph = (text: string) => ({ kind: 'paragraph' as const, spans: [{ kind: 'text' as const, text }] })
  const picture = { kind: 'image' as const, alt: '', src: `data:image/png;base64,${'A'.repeat(11_000_000)}` }
  const shown = async (bodyText: string, blocks: RichMessageBlock[]) => {
    const accountId = services.accounts.primary()?.id
    receive(services.db, { accountId, threadId: 'plan', bodyText, bodyRich: { version: 1, blocks } })
    const message = (await tolvane.threadMessages('plan')).at(-1)
    return { ...message, blocks: message?.bodyRich?.blocks.length }
  }
  expect(await shown('x', [{ kind: 'paragraph', spans: [picture] }])).toMatchObject({ bodyText: 'x', blocks: 1 })
  const long = 'x'.repeat(2 ** 21)
  expect(await shown(long, Array(200_000).fill(paragraph('x')))).toMatchObject({ bodyText: long, bodyRich: null })
  const cut = await shown(`${long}y`, [])
  expect([cut.bodyText?.slice(long.length), cut.isCut]).toEqual([`\n\n${END_IS_MISSING}`, true])
})

test('of a very long conversation the newest message is whole, and the earlier ones are had one by one', async () => {
  const { tolvane, services } = appWithMail()
  const accountId = services.accounts.primary()?.id
  const bodyText = 'x'.repeat(1_000_000)
  const attachmentText = 'y'.repeat(500_000)
  for (const id of ['a', 'b', 'c', 'd'])
    receive(services.db, { id, accountId, threadId: 'plan', bodyText, attachmentText })
  const [, ...messages] = await tolvane.threadMessages('plan')
  const lengths = messages.map(({ bodyText, attachmentText, isBeginning }) => [
    bodyText?.length,
    attachmentText?.length,
    isBeginning,
  ])
  expect(lengths).toEqual([
    [5000, undefined, true],
    [5000, undefined, true],
    [1_000_000, 500_000, undefined],
    [1_000_000, 500_000, undefined],
  ])
  const whole = await tolvane.threadMessage('plan', messages[0]?.id ?? '')
  expect([whole?.bodyText === bodyText, whole?.isBeginning]).toEqual([true, undefined])
  expect(await tolvane.threadMessage('plan', 'gone')).toBeNull()
})

test('Triage lists a queue without what was only guessed to be in it', async () => {
  const { tolvane, services } = appWithMail()
  const judgement = { urgencyScore: 80, category: 'needs_reply', confidence: 0.9 } as const
  services.triage.classify({ ...judgement, threadId: 'contract', reasoning: 'Ana asks for a date.' })
  services.triage.classify({ ...judgement, threadId: 'plan', held: true })
  const queue = async (category?: unknown, limit?: number) =>
    (await tolvane.triageQueue(category as 'all', limit)).map(({ threadId }) => threadId)

  expect(await queue('all')).toEqual(['plan', 'contract'])
  expect(await queue()).toEqual(['plan', 'contract'])
  expect(await queue('all', 1)).toEqual(['plan'])
  expect(await queue('needs_reply')).toEqual(['contract'])
  expect(await queue('urgent')).toEqual([])
  expect(await tolvane.triageQueue('needs_reply')).toEqual([
    {
      threadId: 'contract',
      subject: 'Contract',
      fromName: 'Ana Keller',
      fromAddress: 'ana@kestrel.example',
      latestMessageId: 'message-3',
      messageCount: 1,
      lastMessageAt: '2026-03-02T08:30:00.000Z',
      urgencyScore: 80,
      category: 'needs_reply',
      confidence: 0.9,
      reasoning: 'Ana asks for a date.',
      held: false,
      safety: false,
      classificationId: expect.any(String),
    },
  ])
})

test('the Board takes a route and a place to begin, whatever is sent as one', async () => {
  const { tolvane, services } = appWithMail()
  for (const threadId of ['contract', 'plan']) {
    services.triage.classify({ threadId, urgencyScore: 50, category: 'needs_decision', confidence: 0.9 })
  }
  services.mail.setRoute('plan', { vendor: 'Acme: Works' })
  const cards = async (route?: unknown, offset?: unknown) => {
    const [column] = await tolvane.board(undefined, route as string, { needs_decision: offset as number })
    return [column?.count, column?.cards.length]
  }
  expect(await cards('vendor:Acme: Works')).toEqual([1, 1])
  expect(await cards(['vendor:Acme: Works'])).toEqual([2, 2])
  expect(await cards(undefined, 1.8)).toEqual([2, 1])
  expect(await cards(undefined, -1)).toEqual([2, 2])
})

/** What an agent did, for the user to judge. */
function record({ services }: OpenApp, type: string): string {
  const action = { agent: 'reviewer', targetKind: 'thread', targetId: 'plan', summary: '', reversible: false } as const
  return services.journal.record({ ...action, type })
}

test.each<[string, 'good' | 'wrong', string | undefined, string[]]>([
  ['classify', 'wrong', ' Invoices need no reply. ', ['Invoices need no reply.']],
  ['classify', 'wrong', ' ', []],
  ['classify', 'wrong', undefined, []],
  ['classify', 'good', 'Well done.', []],
  ['vesk.answer', 'wrong', 'It was Ana.', []],
])('the note on a %s found %s: %j gives the rules %j', async (type, verdict, note, rules) => {
  const app = appWithMail()
  const { triage, memory } = app.services
  const actionId = record(app, type)
  await app.tolvane.recordFeedback(actionId, verdict, note)
  expect(triage.feedbackFor(actionId)).toEqual({ verdict, note: note ?? null })
  expect(memory.activeRules().map(({ text }) => text)).toEqual(rules)
})

test('a judgement that is refused leaves the earlier one', async () => {
  const app = appWithMail()
  const { tolvane, services } = app
  const actionId = record(app, 'classify')
  await tolvane.recordFeedback(actionId, 'good')
  await expect(tolvane.recordFeedback('gone', 'good')).rejects.toThrow('No such action: gone')
  await expect(tolvane.recordFeedback(actionId, 'maybe' as 'good')).rejects.toThrow('either good or wrong')
  expect(services.triage.feedbackFor(actionId)?.verdict).toBe('good')
})

test('a judgement is kept although no rule can be added to it', async () => {
  const app = appWithMail()
  const { tolvane, services } = app
  const actionId = record(app, 'classify')
  for (let rule = 1; rule <= 40; rule++) services.memory.addRule(`Rule ${rule}`)
  await expect(tolvane.recordFeedback(actionId, 'wrong', 'One more.')).rejects.toThrow('up to 40 rules')
  expect(services.triage.feedbackFor(actionId)).toEqual({ verdict: 'wrong', note: 'One more.' })
})
