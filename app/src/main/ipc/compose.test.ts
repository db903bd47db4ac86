import { execFileSync } from 'node:child_process'
import { mkdirSync, readFileSync, truncateSync, writeFileSync } from 'node:fs'
import { receive } from '@tolvane/testkit/mail/received-mail.ts'
import { expect, test } from 'vitest'
import type { MailProvider } from '#shared/views/connection.ts'
import { composingWindow } from './testing/composing-window.ts'
import { openApp } from './testing/open-app.ts'

const PROVIDERS: readonly MailProvider[] = ['microsoft', 'google']

const PLAN = Buffer.from('%PDF The plan \0\xff', 'latin1')

const QUESTION = {
  subject: 'Offer',
  from: 'Bea Ortega <bea@elsewhere.example>',
  cc: ['Cem Aydin <cem@elsewhere.example>'],
  html: '<p>How much is it?</p>',
  attachments: [{ name: 'plan.pdf', contentType: 'application/pdf', content: PLAN }],
}

test('a window gets a draft without what only the sending needs', async () => {
  const { tolvane, services } = openApp()
  const { id: accountId } = services.accounts.connect({ email: 'ana@example.com' })
  const to = [{ address: 'bea@elsewhere.example' }]
  const { id } = services.compose.create({ accountId, mode: 'new', to, subject: 'Racks', bodyText: 'Hello' })
  services.compose.create({ accountId, mode: 'new', subject: 'Later' })
  const drafts = await tolvane.composeDrafts()
  expect(drafts.map(({ subject }) => subject)).toEqual(['Later', 'Racks'])
  expect(drafts[1]).toEqual({
    id,
    accountId,
    threadId: null,
    sourceMessageId: null,
    mode: 'new',
    origin: 'human',
    revised: false,
    to,
    cc: [],
    bcc: [],
    subject: 'Racks',
    bodyText: 'Hello',
    includeOriginalAttachments: false,
    state: 'editing',
    revision: 1,
    sendNotBefore: null,
    lastError: null,
    updatedAt: expect.any(String),
    sentAt: null,
    attachments: [],
  })
  expect(await tolvane.composeDraft(id)).toEqual(drafts[1])
  expect(await tolvane.composeDraft('other')).toBeNull()
  expect(await tolvane.composeDrafts(1)).toHaveLength(1)
})

test('who signs in by another name than their address doesn’t write to themselves either', async () => {
  const { tolvane, services } = openApp()
  const { id: accountId } = services.accounts.connect({ email: 'adiaz@tenant.example' })
  const ana = { name: 'Ana Diaz', address: 'Ana.Diaz@Kestrel.example' }
  const bea = { name: 'Bea Ortega', address: 'bea@elsewhere.example' }
  const cem = { name: 'Cem Aydin', address: 'cem@kestrel.example' }
  const mail = { accountId, bodyText: 'Ten racks' }
  for (const threadId of ['1', '2']) receive(services.db, { ...mail, threadId, from: ana, to: [bea], isFromMe: true })
  receive(services.db, { ...mail, threadId: 'put into Sent', from: cem, to: [ana], isFromMe: true })
  receive(services.db, { ...mail, threadId: 'question', from: bea, to: [ana, cem] })
  const answer = await tolvane.createComposeDraft({ mode: 'reply_all', threadId: 'question' })
  expect(answer).toMatchObject({ to: [bea, cem], cc: [] })
})

test('mail of a former mailbox is not answered from the new one, where its owner is somebody else', async () => {
  const { tolvane, services } = openApp()
  const { accounts, db } = services
  const bea = { name: 'Bea Ortega', address: 'bea@elsewhere.example' }
  const former = accounts.connect({ email: 'bea@elsewhere.example' })
  receive(db, { accountId: former.id, threadId: 'former', from: bea, isFromMe: true, bodyText: 'Hello' })
  const { id: accountId } = accounts.connect({ email: 'ana@example.com' })
  accounts.disableAllExcept(accountId)
  receive(db, { accountId, threadId: 'question', from: bea })
  for (const mode of ['reply', 'reply_all', 'forward'] as const) {
    await expect(tolvane.createComposeDraft({ mode, threadId: 'former' })).rejects.toThrow(
      'This mail belongs to a mailbox that is no longer connected. Connect that mailbox to answer it.',
    )
  }
  for (const mode of ['reply', 'reply_all'] as const) {
    expect(await tolvane.createComposeDraft({ mode, threadId: 'question' })).toMatchObject({ to: [bea] })
  }
})

test.each([
  ['is empty again: it goes', [{ bodyText: 'Yes, ' }, { bodyText: '' }], ['to Ben']],
  ['is to others by now: it stays beside the new one', [{ to: [{ address: 'cem@example.com' }] }], ['to Ben', 'begun']],
  ['has words: the user writes on', [{ bodyText: 'Yes, ' }], ['begun']],
])('a reply was begun to Ana, and then Ben is answered. What was begun %s', async (_, changes, left) => {
  const { tolvane, services } = openApp()
  const { id: accountId } = services.accounts.connect({ email: 'me@tolvane.example' })
  const answer = (sourceMessageId: string) =>
    tolvane.createComposeDraft({ mode: 'reply', threadId: 'contract', sourceMessageId, reuse: true })
  for (const name of ['Ana', 'Ben']) {
    const from = { name, address: `${name}@example.com` }
    receive(services.db, { accountId, threadId: 'contract', id: `from ${name}`, from })
  }
  const begun = await answer('from Ana')
  for (const [at, change] of changes.entries()) {
    await tolvane.saveComposeDraft({ id: begun.id, expectedRevision: begun.revision + at, ...change })
  }
  expect((await answer('from Ana')).id).toBe(begun.id)

  const { id, to } = await answer('from Ben')
  if (id !== begun.id) expect(to).toEqual([{ name: 'Ben', address: 'Ben@example.com' }])
  const drafts = await tolvane.composeDrafts()
  expect(drafts.map((draft) => (draft.id === begun.id ? 'begun' : 'to Ben'))).toEqual(left)
})

test.each(PROVIDERS)('an answer to all leaves a %s mailbox as the composer showed it', async (provider) => {
  const { tolvane, threadId, desktop, file, sent } = await composingWindow(provider, [QUESTION])
  const email = (await tolvane.connectionStatus()).account?.email ?? ''
  expect(await tolvane.setSignature('  Ana\n  Kestrel Ltd \n\n', email.toUpperCase())).toBe('  Ana\n  Kestrel Ltd')
  await expect(tolvane.setSignature('Ben', 'ben@example.com')).rejects.toThrow('The connected mailbox changed.')
  expect(await tolvane.signature()).toBe('  Ana\n  Kestrel Ltd')

  const request = { mode: 'reply_all', threadId, reuse: true } as const
  const [draft, again] = await Promise.all([tolvane.createComposeDraft(request), tolvane.createComposeDraft(request)])
  expect(again).toEqual(draft)
  expect(draft).toMatchObject({
    to: [{ name: 'Bea Ortega', address: 'bea@elsewhere.example' }],
    cc: [{ name: 'Cem Aydin', address: 'cem@elsewhere.example' }],
    subject: 'Re: Offer',
  })
  const preview = await tolvane.composePreview(draft.id)
  expect(preview).toMatchObject({
    signature: '  Ana\n  Kestrel Ltd',
    quoteHeader: expect.stringContaining('Bea Ortega'),
    quoteExcerpt: 'How much is it?',
    providerQuotes: provider === 'microsoft',
  })

  const bodyText = 'Ten:\n  five now'
  const saved = await tolvane.saveComposeDraft({ id: draft.id, expectedRevision: draft.revision, bodyText })
  writeFileSync(file('Preise.CSV'), PLAN)
  expect(await tolvane.pickComposeAttachments(draft.id, saved.revision)).toEqual(saved)
  desktop.dialogs.filesToOpen = [file('Preise.CSV')]
  const { revision, attachments } = await tolvane.pickComposeAttachments(draft.id, saved.revision)
  expect(attachments).toMatchObject([{ filename: 'Preise.CSV', mimeType: 'text/csv', sizeBytes: PLAN.length }])
  expect(await tolvane.queueComposeSend(draft.id, revision)).toMatchObject({ state: 'queued' })
  expect(await sent(draft.id)).toMatchObject({ state: 'sent', lastError: null })

  await tolvane.syncNow()
  const answer = (await tolvane.threadMessages(threadId)).at(-1)
  expect(answer?.bodyText).toMatch(/^Ten:\s+five now\s+Ana\s+Kestrel Ltd\s.*Bea Ortega.*How much is it\?/s)
  const [received] = answer?.attachments ?? []
  desktop.dialogs.fileToSave = file('received')
  expect(await tolvane.saveIncomingAttachment(answer?.id ?? '', received.id)).toBe(true)
  expect(readFileSync(file('received'))).toEqual(PLAN)
})

test.each(PROVIDERS)(
  'what is forwarded from %s takes its files along, and a follow-up its people',
  async (provider) => {
    const { tolvane, threadId, sent } = await composingWindow(provider, [QUESTION])
    const { id, revision } = await tolvane.createComposeDraft({ mode: 'forward', threadId })
    const to = [{ address: 'dora@elsewhere.example' }]
    const change = { id, expectedRevision: revision, to, bodyText: 'See below.', includeOriginalAttachments: true }
    const forward = await tolvane.saveComposeDraft(change)
    expect(forward.attachments).toMatchObject([{ filename: 'plan.pdf', source: 'forwarded', ready: true }])
    await tolvane.queueComposeSend(id, forward.revision)
    expect((await sent(id))?.state).toBe('sent')

    await tolvane.syncNow()
    const [newest] = await tolvane.mailboxPage({ search: 'Fwd: Offer' })
    const forwarded = (await tolvane.threadMessages(newest.threadId)).at(-1)
    expect(forwarded).toMatchObject({ subject: 'Fwd: Offer', attachments: [{ filename: 'plan.pdf' }] })
    expect(await tolvane.createComposeDraft({ mode: 'reply', threadId: newest.threadId })).toMatchObject({ to })
  },
)

test.each(PROVIDERS)('a picture in the text of a mail stays in it when that is forwarded from %s', async (provider) => {
  const png = Buffer.from('89504e470d0a1a0a0000', 'hex')
  const chart = { name: 'chart.png', contentType: 'image/png', contentId: 'chart', content: png }
  const question = { ...QUESTION, html: '<p>As here: <img src="cid:chart" alt="Sales"></p>', attachments: [chart] }
  const { tolvane, threadId, sent } = await composingWindow(provider, [question])
  const { id, revision } = await tolvane.createComposeDraft({ mode: 'forward', threadId })
  const change = { id, expectedRevision: revision, to: [{ address: 'dora@elsewhere.example' }], bodyText: 'See below.' }
  await tolvane.queueComposeSend(id, (await tolvane.saveComposeDraft(change)).revision)
  expect((await sent(id))?.state).toBe('sent')

  await tolvane.syncNow()
  const [newest] = await tolvane.mailboxPage({ search: 'Fwd: Offer' })
  const forwarded = (await tolvane.threadMessages(newest.threadId)).at(-1)
  const picture = { kind: 'image', alt: 'Sales', src: `data:image/png;base64,${png.toString('base64')}` }
  expect(JSON.stringify(forwarded?.bodyRich)).toContain(JSON.stringify(picture))
})

test('a forward from Outlook takes files along, and a link to one in the cloud as what it is', async () => {
  const link = { name: 'Budget.xlsx', content: null }
  const question = { ...QUESTION, attachments: [...QUESTION.attachments, link] }
  const { tolvane, threadId, desktop, file, sent } = await composingWindow('microsoft', [question])
  const { id, revision } = await tolvane.createComposeDraft({ mode: 'forward', threadId })
  const change = { id, expectedRevision: revision, to: [{ address: 'dora@elsewhere.example' }], bodyText: 'See below.' }
  const forward = await tolvane.saveComposeDraft({ ...change, includeOriginalAttachments: true })
  expect(forward.attachments).toMatchObject([{ filename: 'plan.pdf' }])
  await tolvane.queueComposeSend(id, forward.revision)
  expect((await sent(id))?.state).toBe('sent')

  await tolvane.syncNow()
  const sentMail = (await tolvane.threadMessages(threadId)).at(-1)
  const [kept, copied] = sentMail?.attachments ?? []
  expect([kept.filename, copied.filename]).toEqual(['Budget.xlsx', 'plan.pdf'])
  desktop.dialogs.fileToSave = file('Budget.xlsx')
  await expect(tolvane.saveIncomingAttachment(sentMail?.id ?? '', kept.id)).rejects.toThrow('lies in the cloud')
})

test('only the window that a draft has for itself can change it', async () => {
  const { tolvane, desktop, threadId, popOut } = await composingWindow('google', [QUESTION])
  const draft = await tolvane.createComposeDraft({ mode: 'reply', threadId })
  const { id, revision } = draft
  expect(await tolvane.focusComposeWindow(id)).toBe(false)
  const { window, tolvane: popout } = await popOut(id)
  expect(window).toMatchObject({ query: { compose: id }, hash: 'mail', kind: { title: 'TolvaneMail Composer' } })
  await tolvane.popOutCompose(id)
  expect(desktop.windows.all()).toHaveLength(2)

  const changes = (asking: typeof tolvane) => [
    () => asking.saveComposeDraft({ id, expectedRevision: revision, bodyText: 'Ten.' }),
    () => asking.pickComposeAttachments(id, revision + 1),
    () => asking.removeComposeAttachment(id, 'none', revision + 1),
    () => asking.queueComposeSend(id, revision + 2),
    () => asking.cancelComposeSend(id),
    () => asking.recheckComposeSend(id),
    () => asking.discardComposeDraft(id),
  ]
  for (const change of changes(tolvane))
    await expect(change()).rejects.toThrow('exclusively open in its secure pop-out')
  expect(await tolvane.composeDraft(id)).toEqual(draft)

  desktop.windows.blur()
  expect(await tolvane.focusComposeWindow(id)).toBe(true)
  expect(desktop.windows.focused()).toBe(window)
  const outcomes = []
  for (const change of changes(popout)) outcomes.push(await change().then(({ state }) => state, String))
  expect(outcomes).toEqual([
    'editing',
    'editing',
    'editing',
    'queued',
    'editing',
    expect.stringContaining('Only an unresolved send attempt can be checked in Sent.'),
    'discarded',
  ])
  await window.close()
  expect(await tolvane.focusComposeWindow(id)).toBe(false)
  await expect(tolvane.saveComposeDraft({ id, expectedRevision: 1 })).rejects.toThrow('can no longer be edited')
})

test('what can’t be attached is refused before it is read', async () => {
  const { tolvane, drop, file } = await composingWindow('google')
  const draft = await tolvane.createComposeDraft({ mode: 'new' })
  mkdirSync(file('Holiday'))
  execFileSync('mkfifo', [file('pipe')]) // to read it would never end
  writeFileSync(file('film.mp4'), '')
  truncateSync(file('film.mp4'), 2 ** 40)
  writeFileSync(file('notes'), 'A')
  for (const [files, sentence] of [
    [[], 'Drop one or more files from the native file system.'],
    [[file('notes'), ''], 'Drop one or more files from the native file system.'],
    [[file('notes'), file('Holiday')], "“Holiday” is not a file, so it can't be attached."],
    [[file('pipe')], "“pipe” is not a file, so it can't be attached."],
    [[file('film.mp4')], 'Attachments may total at most 20 MiB per draft.'],
    [[file('gone')], 'no such file'],
  ] as const) {
    await expect(drop(draft, files)).rejects.toThrow(sentence)
  }
  await expect(drop({ ...draft, revision: 7 }, [file('film.mp4')])).rejects.toThrow('Reload it before adding')
  expect(await tolvane.composeDraft(draft.id)).toEqual(draft)
  expect(await drop(draft, [file('notes')])).toMatchObject({ attachments: [{ filename: 'notes', mimeType: null }] })
})

test('a mail waits until the mailbox is ready for it', async () => {
  const { tolvane, services, threadId } = await composingWindow('google', [QUESTION])
  const { id, revision } = await tolvane.createComposeDraft({ mode: 'reply', threadId })
  const { operations } = services.session
  operations.writePreparationRemaining = () => 1234
  await expect(tolvane.queueComposeSend(id, revision)).rejects.toThrow(
    'Sending is preparing provider identities. 1,234 conversations remain; this draft stays editable.',
  )
  expect((await tolvane.composeDraft(id))?.revision).toBe(revision)
})

test('Gmail’s own signature comes as text, and nothing is stored', async () => {
  const { tolvane, service } = await composingWindow('google')
  const email = (await tolvane.connectionStatus()).account?.email ?? ''
  Object.assign(service.mailbox, { signature: '<div>Ana<br>Kestrel</div>' })
  expect(await tolvane.importGmailSignature(email)).toEqual({ text: 'Ana\nKestrel' })
  expect(await tolvane.signature()).toBe('')
  await expect(tolvane.importGmailSignature('ben@example.com')).rejects.toThrow('The connected mailbox changed.')

  const outlook = await composingWindow('microsoft')
  const { account } = await outlook.tolvane.connectionStatus()
  await expect(outlook.tolvane.importGmailSignature(account?.email ?? '')).rejects.toThrow(
    'Import from Gmail needs a connected Gmail mailbox.',
  )
})
