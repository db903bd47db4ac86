import type { MailSource } from '@tolvane/core/mail-source.ts'
import { SEND_UNDO_MS } from '@tolvane/core/repos/compose/compose.ts'
import type { ComposeDraft } from '@tolvane/core/repos/compose/compose-draft.ts'
import type { Fault } from '@tolvane/testkit/loopback-service.ts'
import { expect, test } from 'vitest'
import { saveComposeDraftWithOriginals } from './forwarded-originals.ts'
import { composingApp } from './testing/composing-app.ts'

const PROVIDERS = ['microsoft', 'google'] as const

type App = Awaited<ReturnType<typeof composingApp>>

/** The draft after its time for Undo, once nothing more happens to it. */
async function outcome({ clock, compose }: App, { id }: ComposeDraft): Promise<ComposeDraft> {
  await clock.advance(SEND_UNDO_MS)
  await expect.poll(() => compose.mustById(id).state, { interval: 1 }).not.toBe('sending')
  return compose.mustById(id)
}

const journalled = ({ db }: App) =>
  db
    .prepare(`SELECT summary, target_id, has_side_effect, inverse_payload FROM action WHERE type = 'compose_sent'`)
    .all()

test.each(PROVIDERS)('a reply leaves a %s mailbox once, when its time for Undo is over', async (provider) => {
  const app = await composingApp(provider)
  const [question] = app.mailbox.in('inbox')
  const draft = app.write()
  const withFile = app.compose.addAttachments(draft.id, draft.revision, [
    { filename: 'a.txt', content: Buffer.from('A') },
  ])
  app.pressSend(withFile)
  await app.clock.advance(4_999)
  expect(app.mailbox.deliveries).toEqual([])

  const sent = await outcome(app, draft)
  const [mail, ...more] = await app.sentMail()
  expect(more).toEqual([])
  expect(mail).toMatchObject({
    providerThreadId: 'threadId' in question ? question.threadId : question.conversationId,
    subject: 'Re: Offer',
    to: [{ name: 'Cem', address: 'cem@elsewhere.example' }],
    files: ['a.txt'],
  })
  expect(mail.bodyText).toMatch(/^Ten, as agreed\.\s+Ana Lindqvist\s.*Bea Ortega.*How much is it\?/s)
  // Found in Sent, so the mailbox has the file too.
  expect(sent).toMatchObject({
    state: 'sent',
    providerMessageId: mail.providerMessageId,
    attachments: [{ ready: false }],
  })
  expect(journalled(app)).toEqual([
    { summary: 'Sent reply: Re: Offer', target_id: draft.id, has_side_effect: 1, inverse_payload: null },
  ])
})

const CALLED_OFF = 'TolvaneMail was closed before this message left, so send it again if it should still go out.'

test.each<[string, string | null, (app: App, draft: ComposeDraft) => unknown]>([
  ['Undo', null, ({ sender }, { id }) => sender.cancelComposeSend(id)],
  [
    'a change of the text',
    null,
    ({ compose }, { id, revision }) => compose.save(id, revision, { bodyText: 'Eleven.' }),
  ],
  ['the last window that closes', CALLED_OFF, ({ sender }) => sender.cancelQueuedComposeSends()],
])('%s in time keeps the mail here, and says so unless the user did it', async (_, lastError, interfere) => {
  const app = await composingApp('microsoft')
  const queued = app.pressSend(app.write())
  await app.clock.advance(4_999)
  interfere(app, queued)
  expect(await outcome(app, queued)).toMatchObject({ state: 'editing', lastError })
  expect(app.service.requests.filter(({ method }) => method !== 'GET')).toEqual([])
})

test.each([
  ['microsoft', 'Outlook'],
  ['google', 'Gmail'],
] as const)('offline, a %s mail stays here and says what to do', async (provider, name) => {
  const app = await composingApp(provider)
  app.service.fault = () => 'no answer'
  expect(await outcome(app, app.pressSend(app.write()))).toMatchObject({
    state: 'editing',
    lastError: `There is no connection to ${name}. Nothing was sent, so send it again when you are online.`,
  })
})

test.each([1, 60_000])('a clock that is set back by %d ms delays the mail and no more', async (backMs) => {
  const app = await composingApp('google')
  const queued = app.pressSend(app.write())
  app.clock.set(new Date(app.clock.now().getTime() - backMs))
  await app.clock.advance(SEND_UNDO_MS + backMs - 1)
  expect(app.compose.mustById(queued.id).state).toBe('queued')
  expect((await outcome(app, queued)).state).toBe('sent')
  expect(app.mailbox.deliveries).toHaveLength(1)
})

test('two timers of one draft send one mail', async () => {
  const app = await composingApp('google')
  const queued = app.pressSend(app.write())
  app.clock.set(queued.sendNotBefore ?? '')
  await Promise.all([app.sender.dispatchCompose(queued.id), app.sender.dispatchCompose(queued.id)])
  expect((await outcome(app, queued)).state).toBe('sent')
  expect(app.mailbox.deliveries).toHaveLength(1)
})

test.each<[string, (app: App) => unknown]>([
  [
    'This draft belongs to a mailbox that is no longer connected.',
    ({ accounts }) => accounts.disableAllExcept(accounts.connect({ email: 'other@example.com' }).id),
  ],
  ['Sending is not available for this mailbox.', ({ outside }) => (outside.source = null)],
  [
    'Reconnect this mailbox to grant sending access.',
    ({ source }) => {
      const capabilities = source.capabilities.bind(source)
      source.capabilities = async () => ({ ...(await capabilities()), send: 'consent-required' })
    },
  ],
  ['Attachment “a.txt” is no longer available.', ({ db }) => db.exec('UPDATE compose_attachment SET content = NULL')],
])('%s', async (sentence, change) => {
  const app = await composingApp('google')
  const { id, revision } = app.write()
  app.pressSend(app.compose.addAttachments(id, revision, [{ filename: 'a.txt', content: Buffer.from('A') }]))
  change(app)
  expect(await outcome(app, app.compose.mustById(id))).toMatchObject({ state: 'editing', lastError: sentence })
  expect(app.mailbox.deliveries).toEqual([])
})

test.each(PROVIDERS)('a forward from a %s mailbox does not leave without what it forwards', async (provider) => {
  const app = await composingApp(provider)
  const draft = app.write('forward')
  app.db.exec(`UPDATE message SET deleted_at = 'now'`)
  app.pressSend(draft)
  const lastError = 'The message this forwards is no longer in the mailbox.'
  expect(await outcome(app, draft)).toMatchObject({ state: 'editing', lastError })
  expect(app.mailbox.deliveries).toEqual([])
})

const FAULTS: readonly Fault[] = ['no answer', 'answer lost', { status: 400 }, { status: 503 }]

test.each(PROVIDERS)('whatever request of a %s mailbox fails, the mail goes out once', async (provider) => {
  const app = await composingApp(provider)
  app.pressSend(app.write('forward'))
  const before = app.service.requests.length
  await outcome(app, app.compose.live()[0])
  const requests = app.service.requests.length - before
  expect(app.mailbox.deliveries).toHaveLength(1)

  for (let failing = 1; failing <= requests; failing++) {
    for (const fault of FAULTS) {
      const draft = app.write('forward')
      const delivered = app.mailbox.deliveries.length
      const first = app.service.requests.length
      app.service.fault = ({ number }) => (number === first + failing ? fault : null)
      app.pressSend(draft)
      let after = await outcome(app, draft)
      const hasLeft = app.mailbox.deliveries.length - delivered
      // What is said to be here still must be, and what is said to be sent must be gone.
      if (after.state === 'editing') expect(hasLeft).toBe(0)
      if (after.state === 'sent') expect(hasLeft).toBe(1)

      // What the user is told to do.
      if (after.state === 'send_unknown') {
        after = await app.sender.recheckComposeSend(draft.id)
        // Gmail still has the draft of what it didn't send.
        expect(after.state).toBe(hasLeft ? 'sent' : provider === 'google' ? 'editing' : 'send_unknown')
      }
      if (after.state !== 'sent') {
        app.pressSend(after)
        after = await outcome(app, draft)
      }
      expect(after.state).toBe('sent')
      expect(app.mailbox.deliveries.length - delivered).toBe(1)
    }
  }
})

test.each(PROVIDERS)(
  'after a restart %s tells what became of a mail on its way, and nothing leaves by itself',
  async (provider) => {
    const app = await composingApp(provider)
    const send: NonNullable<MailSource['send']> = app.source.send.bind(app.source)
    app.source.send = async (...request: Parameters<typeof send>) => {
      await send(...request)
      return new Promise<never>(() => {}) // the application ends before it can store the answer
    }
    const begun = app.pressSend(app.write())
    await app.clock.advance(SEND_UNDO_MS)
    await expect.poll(() => app.mailbox.deliveries, { interval: 1 }).toHaveLength(1)
    const waiting = app.pressSend(app.write())

    app.compose.recoverInterrupted()
    expect(app.compose.mustById(begun.id).state).toBe('send_unknown')
    expect(await outcome(app, waiting)).toMatchObject({ state: 'editing', lastError: CALLED_OFF })
    expect((await app.sender.recheckComposeSend(begun.id)).state).toBe('sent')
    expect(app.mailbox.deliveries).toHaveLength(1)
  },
)

test('a mail that was sent stays sent when nobody can look into Sent, and its files stay until they are seen there', async () => {
  const app = await composingApp('microsoft')
  const { id, revision } = app.write()
  app.pressSend(app.compose.addAttachments(id, revision, [{ filename: 'a.txt', content: Buffer.from('A') }]))
  app.service.fault = ({ method }) => (method === 'GET' && app.mailbox.deliveries.length > 0 ? { status: 400 } : null)
  expect(await outcome(app, app.compose.mustById(id))).toMatchObject({ state: 'sent', attachments: [{ ready: true }] })
})

/** A draft whose send may have failed. */
async function unresolvedSend(provider: (typeof PROVIDERS)[number] = 'google', isFiledLater = false) {
  const app = await composingApp(provider)
  if ('habits' in app.mailbox) app.mailbox.habits.filesSentMailLater = isFiledLater
  else if (isFiledLater) app.mailbox.fallBehind()
  const draft = app.write()
  app.service.fault = ({ path }) => (path.endsWith('/send') ? 'answer lost' : null)
  app.pressSend(draft)
  const unresolved = await outcome(app, draft)
  expect(unresolved.state).toBe('send_unknown')
  expect(unresolved.lastError).toMatch(/ Delivery could not be confirmed\. Check Sent before retrying\.$/)
  return { app, unresolved }
}

test.each(PROVIDERS.flatMap((provider) => [true, false].map((isChanged) => [provider, isChanged] as const)))(
  'a new try does not send twice what had left %s after all, also if it was changed: %s',
  async (provider, isChanged) => {
    const { app, unresolved } = await unresolvedSend(provider)
    app.service.fault = () => null
    const { id, revision } = unresolved
    app.pressSend(isChanged ? app.compose.save(id, revision, { bodyText: 'Eleven.' }) : unresolved)
    const after = await outcome(app, unresolved)
    expect(app.mailbox.deliveries).toHaveLength(1)
    if (!isChanged) return expect(after).toMatchObject({ state: 'sent', lastError: null })
    expect(after).toMatchObject({
      state: 'editing',
      lastError: expect.stringMatching(/^This message had already left/),
    })

    // The user now knows, and wants the changed one to go out too.
    app.pressSend(after)
    expect((await outcome(app, after)).state).toBe('sent')
    expect(app.mailbox.deliveries).toHaveLength(2)
  },
)

test.each(PROVIDERS)('what was changed in doubt and never left %s is not taken for what had', async (provider) => {
  const { app, unresolved } = await unresolvedSend(provider)
  const { id, revision } = unresolved
  const send = app.source.send
  app.source.send = () => new Promise<never>(() => {}) // the application ends before there is a draft
  app.pressSend(app.compose.save(id, revision, { bodyText: 'Eleven.' }))
  await app.clock.advance(SEND_UNDO_MS)
  app.compose.recoverInterrupted()
  app.source.send = send
  app.service.fault = () => null
  expect((await app.sender.recheckComposeSend(id)).state).not.toBe('sent')

  app.pressSend(unresolved)
  expect(await outcome(app, unresolved)).toMatchObject({
    state: 'editing',
    lastError: expect.stringMatching(/^This message had already left/),
  })
  app.pressSend(unresolved)
  expect((await outcome(app, unresolved)).state).toBe('sent')
  expect(app.mailbox.deliveries).toHaveLength(2)
})

test.each([
  ['microsoft', 'Outlook'],
  ['google', 'Gmail'],
] as const)('a retry that never leaves %s leads back to the try that did', async (provider, name) => {
  const { app, unresolved } = await unresolvedSend(provider)
  app.service.fault = () => 'no answer'
  app.pressSend(unresolved)
  expect(await outcome(app, unresolved)).toMatchObject({
    state: 'send_unknown',
    lastError: `${unresolved.lastError} The last retry did not leave: There is no connection to ${name}.`,
  })
  app.service.fault = () => null
  expect((await app.sender.recheckComposeSend(unresolved.id)).state).toBe('sent')
  expect(app.mailbox.deliveries).toHaveLength(1)
})

test.each([
  ['microsoft', 'Outlook'],
  ['google', 'Gmail'],
] as const)(
  'however late a mail comes to Sent, and whatever becomes of each retry, it leaves %s once',
  async (provider, name) => {
    const { app, unresolved } = await unresolvedSend(provider, true)
    const retried = async (fault: Fault | null) => {
      app.service.fault = ({ path }) => (path.endsWith('/send') ? fault : null)
      app.pressSend(unresolved)
      return outcome(app, unresolved)
    }
    expect((await retried({ status: 504 })).state).toBe('send_unknown')
    expect((await app.sender.recheckComposeSend(unresolved.id)).state).toBe('send_unknown')
    const { state, lastError } = await retried(null)
    expect(state).toBe('send_unknown')
    expect(lastError).toContain(`This message is no longer among the drafts in ${name}, so it has probably left.`)
    await app.aMinuteThere()
    app.mailbox.catchUp()
    expect((await retried(null)).state).toBe('sent')
    expect(app.mailbox.deliveries).toHaveLength(1)
  },
)

test('a mail in doubt of which no draft is known leaves Outlook once', async () => {
  const { app, unresolved } = await unresolvedSend('microsoft')
  app.db.exec('UPDATE compose_draft SET provider_message_id = NULL')
  app.service.fault = () => null
  app.pressSend(unresolved)
  expect((await outcome(app, unresolved)).state).toBe('sent')
  expect(app.mailbox.deliveries).toHaveLength(1)
})

test('a look into Sent says nothing about a later attempt', async () => {
  const { app, unresolved } = await unresolvedSend()
  const found = Promise.withResolvers<null | { status: 'sent'; remoteMessageId: string }>()
  app.source.findSentAttempt = () => found.promise
  const recheck = app.sender.recheckComposeSend(unresolved.id)
  const retried = app.pressSend(unresolved)
  found.resolve({ status: 'sent', remoteMessageId: 'first' })
  expect(await recheck).toEqual(retried)
})

test('a look into Sent that takes long says nothing about a retry that has left meanwhile', async () => {
  const app = await composingApp('google')
  const draft = app.write()
  const sent = async (fault: Fault) => {
    app.service.fault = ({ path }) => (path.endsWith('/send') ? fault : null)
    app.pressSend(draft)
    return outcome(app, draft)
  }
  expect((await sent('no answer')).state).toBe('send_unknown')
  const found = Promise.withResolvers<{ status: 'not sent' }>()
  app.source.findSentAttempt = () => found.promise
  const recheck = app.sender.recheckComposeSend(draft.id)
  const retried = await sent('answer lost')
  expect(app.mailbox.deliveries).toHaveLength(1)
  found.resolve({ status: 'not sent' })
  expect(await recheck).toEqual(retried)
})

test('Sent is only looked into for a reason, and when it can be', async () => {
  const { app, unresolved } = await unresolvedSend()
  const refusal = (id: string) => app.sender.recheckComposeSend(id).catch((error) => error.message)
  expect(await refusal(app.write().id)).toBe('Only an unresolved send attempt can be checked in Sent.')
  const { accounts } = app
  accounts.disableAllExcept(accounts.connect({ email: 'other@example.com' }).id)
  expect(await refusal(unresolved.id)).toBe('This draft belongs to a mailbox that is no longer connected.')
  accounts.disableAllExcept(accounts.connect({ email: app.mailbox.address }).id)
  app.outside.isOnline = false
  expect(await refusal(unresolved.id)).toBe('Recheck Sent is unavailable offline. Nothing was sent or retried.')
  app.outside.isOnline = true
  app.outside.source = null
  expect(await refusal(unresolved.id)).toBe('This provider cannot reconcile Sent attempts yet.')
  expect(app.compose.mustById(unresolved.id)).toEqual(unresolved)
})

test.each(PROVIDERS)(
  'the files of a message that is forwarded from %s go along once, and only if wished',
  async (provider) => {
    const app = await composingApp(provider)
    const without = app.write('forward')
    const switched = app.write('forward')
    const request = { id: switched.id, expectedRevision: switched.revision, includeOriginalAttachments: true }
    await saveComposeDraftWithOriginals(app, app.source, request)
    for (const draft of [without, switched]) {
      app.pressSend(draft)
      expect((await outcome(app, draft)).state).toBe('sent')
    }
    const files = (await app.sentMail()).map((mail) => mail.files)
    expect(files.sort()).toEqual([[], ['plan.pdf']])
  },
)
