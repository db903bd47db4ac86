import { ScanRepo } from '@tolvane/core/repos/agents/scans.ts'
import type { Fault } from '@tolvane/testkit/loopback-service.ts'
import { receive } from '@tolvane/testkit/mail/received-mail.ts'
import { expect, test } from 'vitest'
import { agentsApp } from '../agents/testing/agents-app.ts'
import { syncLegacyComposerDrafts } from '../sending/agent-drafts.ts'
import { composingWindow } from './testing/composing-window.ts'

test("an agent's reply opens in the composer under its own id, and says what it drew on", async () => {
  const { tolvane, services, receive } = agentsApp()
  const { runner, db, memory, compose } = services
  const fact = { category: 'preference', sourceKind: 'file', confidence: 'high' } as const
  // The rationale has to lead back to this memory, so it is stored before the Drafter runs.
  const known = memory.add({ ...fact, statement: 'You answer in two lines.' })
  receive('Price list')
  const threadId = db.prepare<[], string>('SELECT id FROM thread').pluck().get() ?? ''
  await runner.run('drafter', [threadId], { trigger: 'you', mode: 'explicit', forceDraft: true })

  const [draft] = await tolvane.drafts()
  expect(draft).toMatchObject({
    threadId,
    kind: 'reply',
    state: 'pending',
    threadSubject: 'Price list',
    onLiveMailbox: true,
  })
  // The list for one thread carries no subject, unlike the list of all drafts above.
  expect(await tolvane.threadDrafts(threadId)).toMatchObject([{ id: draft.id, threadSubject: null }])
  expect(await tolvane.draftRationale(draft.id)).toMatchObject({
    provider: 'anthropic-api',
    memories: [{ id: known.id, text: 'You answer in two lines.' }],
  })
  expect(await tolvane.draftRationale('other')).toBeNull()
  const sourceMessageId = db.prepare<[], string>('SELECT id FROM message').pluck().get()
  expect(await tolvane.composeDrafts()).toMatchObject([
    {
      id: draft.id,
      mode: 'reply',
      origin: 'drafter',
      subject: 'Re: Price list',
      sourceMessageId,
      bodyText: draft.bodyText,
    },
  ])

  compose.discard(draft.id)
  await runner.run('drafter', 24, { trigger: 'you' })
  expect(await tolvane.composeDrafts()).toEqual([]) // what the user threw away does not come back
})

/** A reply that the Drafter has written to the one question in a mailbox of that provider. */
async function draftedReply(provider: 'microsoft' | 'google' = 'google') {
  // A minute old, so the question is earlier than the reply; a message later than the reply would
  // block the send.
  const receivedAt = new Date(Date.now() - 60_000).toISOString()
  const question = { subject: 'Offer', from: 'Bea Ortega <bea@elsewhere.example>', receivedAt }
  const app = await composingWindow(provider, [question])
  const { drafts, db } = app.services
  const to = [{ name: 'Bea Ortega', address: 'bea@elsewhere.example' }]
  // Written straight into the repo, so these tests need no agent run.
  const id = drafts.create({ threadId: app.threadId, to, bodyText: 'Ten.' })
  // Brings the draft into the composer, where copy() then looks it up by the same id.
  syncLegacyComposerDrafts(db)
  return { ...app, id, draftState: () => drafts.byId(id)?.state, copy: () => app.services.compose.mustById(id) }
}

test('what is done to a draft is in the log and can be undone, and its copy in the composer stays', async () => {
  const { tolvane, services, threadId, id, draftState, copy } = await draftedReply()
  const { drafts, journal } = services
  const before = copy()
  const edited = await tolvane.editDraft(id, ' Eleven. ')
  // The same words without the spaces around them count as no change, so there is no second log
  // entry and the answer is null.
  expect(await tolvane.editDraft(id, 'Eleven.')).toBeNull()
  await expect(tolvane.editDraft(id, ' ')).rejects.toThrow('A draft needs a body.')
  const approved = await tolvane.approveDraft(id)
  expect(await tolvane.approveDraft(id)).toBeNull()
  // Marks the thread as done for the Drafter, so that the null expected below can only come from
  // the discard.
  drafts.markScanned(threadId)
  const discarded = await tolvane.discardDraft(id)
  expect(await tolvane.discardDraft(id)).toBeNull()
  expect(await tolvane.approveDraft('other')).toBeNull()
  // Neither the new text nor the approval nor the discard has reached the composer's copy.
  expect(copy()).toEqual(before)
  expect(new ScanRepo(services.db).scannedAt('drafter', threadId)).toBeNull() // it may write another one

  const done = [edited, approved, discarded].map((action) => journal.get(action ?? ''))
  expect(done.map((action) => action?.summary)).toEqual([
    'Rewrote the reply on "Offer"',
    'Approved the reply on "Offer" — not sent',
    'Discarded the reply on "Offer"',
  ])
  const states = []
  // Undone from the newest back, each step restoring the state before it: the discard gives
  // 'approved', the approval 'editing', the edit 'pending' with the first text.
  for (const action of [discarded, approved, edited]) {
    await tolvane.undoAction(action ?? '')
    states.push(draftState())
  }
  expect(states).toEqual(['approved', 'editing', 'pending'])
  expect(drafts.byId(id)?.body_text).toBe('Ten.')
})

test.each(['microsoft', 'google'] as const)('an approved draft leaves a %s mailbox once', async (provider) => {
  const { tolvane, services, service, threadId, id, draftState, copy } = await draftedReply(provider)
  await expect(tolvane.sendDraft(id)).rejects.toThrow('Approve the draft before sending it, so it is read once first.')
  await tolvane.approveDraft(id)
  // Read after the approval, so an outdated revision can't be why the composer's send is refused.
  const { revision } = copy()
  // None waits for another: the first call takes the draft, and the other two must meet a send
  // that is still running, one of them through the composer. allSettled keeps the order of the
  // calls, so the first result belongs to the first send.
  const [sent, ...refused] = await Promise.allSettled([
    tolvane.sendDraft(id),
    tolvane.sendDraft(id),
    tolvane.queueComposeSend(id, revision),
  ])
  for (const refusal of refused) {
    // Had one of them gone through, its reason would be undefined and this would fail.
    expect(String((refusal as PromiseRejectedResult).reason)).toContain('That draft is already being sent.')
  }
  const actionId = (sent as PromiseFulfilledResult<string>).value
  // A sent mail can't be called back, so the entry has a side effect and no payload to undo it
  // with.
  expect(services.journal.get(actionId)).toMatchObject({
    summary: 'Sent the reply on "Offer"',
    has_side_effect: 1,
    inverse_payload: null,
  })
  expect([draftState(), copy().state]).toEqual(['sent', 'discarded'])
  await expect(tolvane.sendDraft(id)).rejects.toThrow('That draft has already been sent.')
  expect(service.mailbox.deliveries).toHaveLength(1)

  await tolvane.syncNow()
  // The question comes first and is skipped. The reply must follow once, also after a sync has
  // read the mailbox again.
  const [, answer, ...more] = await tolvane.threadMessages(threadId)
  expect(more).toEqual([])
  expect(answer).toMatchObject({
    fromAddress: service.mailbox.address,
    subject: 'Re: Offer',
    bodyText: expect.stringMatching(/^Ten\.\s*$/),
  })
})

test('what the user writes into the copy while the draft is being sent stays theirs', async () => {
  const { tolvane, id, draftState, copy } = await draftedReply()
  await tolvane.approveDraft(id)
  // Not awaited, so the save below lands while the send is under way. An untouched copy would end
  // as 'discarded'; this one has to stay.
  const sent = tolvane.sendDraft(id)
  await tolvane.saveComposeDraft({ id, expectedRevision: 1, bodyText: 'My own words' })
  await sent
  expect([draftState(), copy().state, copy().bodyText]).toEqual(['sent', 'editing', 'My own words'])
})

type DraftedReply = Awaited<ReturnType<typeof draftedReply>>

// Each row pairs the sentence the user reads with the change, made after the approval, that causes
// it.
test.each<[string, (app: DraftedReply) => unknown]>([
  [
    'You have rewritten this draft in the composer. Send it from there.',
    ({ tolvane, id }) => tolvane.saveComposeDraft({ id, expectedRevision: 1, bodyText: 'Eleven.' }),
  ],
  [
    'That draft is already being sent. Wait for the current attempt to finish.',
    ({ tolvane, id }) => tolvane.queueComposeSend(id, 1),
  ],
  [
    'A newer message has arrived on this thread since this reply was written. Re-draft it or edit it before sending.',
    ({ services, threadId }) => {
      const accountId = services.accounts.primary()?.id ?? ''
      // A second ahead of the clock, so it is later than the reply even if both are written within
      // the same millisecond.
      receive(services.db, { accountId, threadId, receivedAt: new Date(Date.now() + 1000).toISOString() })
    },
  ],
  [
    'This draft belongs to a mailbox that is no longer connected. Open the thread in that mailbox if you still want to send it.',
    ({ services }) => services.accounts.disableAllExcept(services.accounts.connect({ email: 'ben@example.com' }).id),
  ],
])('%s', async (sentence, change) => {
  const app = await draftedReply()
  const { tolvane, service, id, draftState } = app
  await tolvane.approveDraft(id)
  await change(app)
  // Counted after the change, which may make requests of its own. The send itself must refuse
  // before it makes one.
  const asked = service.requests.length
  await expect(tolvane.sendDraft(id)).rejects.toThrow(sentence)
  expect([draftState(), service.requests.length]).toEqual(['approved', asked])
})

test.each<[Fault, string]>([
  [{ status: 403 }, 'The message was not sent. Nothing was delivered, so it is safe to try again.'],
  ['answer lost', 'TolvaneMail could not confirm whether the message was sent.'],
])('after %j the draft is still there, and the user reads what to do', async (fault, sentence) => {
  const { tolvane, service, id, draftState, copy } = await draftedReply()
  await tolvane.approveDraft(id)
  // Only the send fails; what the app asks of the service before it still gets an answer. A 403 is
  // a clear no, while a lost answer leaves open whether the mail went out, hence the two
  // sentences.
  service.fault = ({ path }) => (path.endsWith('/send') ? fault : null)
  await expect(tolvane.sendDraft(id)).rejects.toThrow(sentence)
  expect([draftState(), copy().state]).toEqual(['approved', 'editing'])
})
