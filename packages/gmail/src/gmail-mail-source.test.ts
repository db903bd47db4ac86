import { connectedSource } from '@tolvane/testkit/gmail/connected-source.ts'
import { expect, test } from 'vitest'

const PNG = Buffer.from('89504e470d0a1a0a0000', 'hex')
const everything = { pageSize: 50 }

test('a message arrives with all that the mailbox knows of it', async () => {
  const { mailbox, source, context } = await connectedSource()
  mailbox.add({
    id: 'm1',
    conversationId: 'c1',
    internetMessageId: '<1@elsewhere.example>',
    subject: 'Invoice',
    from: '"Ortega, Bea" <bea@elsewhere.example>',
    to: ['ana@example.com', 'Dan <dan@elsewhere.example>'],
    cc: ['Cem <cem@elsewhere.example>'],
    html: "<p>It's due on <b>Friday</b>.</p>",
    receivedAt: '2026-03-02T09:00:00.120Z',
    isRead: true,
  })
  mailbox.label('m1', { add: ['STARRED', 'SENT', 'CHAT'] })
  const { messages } = await source.browsePage(everything, context)
  expect(messages).toEqual([
    {
      id: 'm1',
      providerMessageId: 'm1',
      threadId: 'c1',
      providerThreadId: 'c1',
      accountId: 'account-1',
      folderId: 'INBOX',
      locationIds: ['INBOX', 'STARRED', 'SENT'],
      internetMessageId: '<1@elsewhere.example>',
      from: { name: 'Ortega, Bea', address: 'bea@elsewhere.example' },
      replyTo: [],
      to: [{ address: 'ana@example.com' }, { name: 'Dan', address: 'dan@elsewhere.example' }],
      cc: [{ name: 'Cem', address: 'cem@elsewhere.example' }],
      subject: 'Invoice',
      preview: "It's due on Friday .",
      bodyText: "It's due on *Friday*.",
      bodyRich: expect.objectContaining({ version: 1 }),
      receivedAt: '2026-03-02T09:00:00.120Z',
      isRead: true,
      isFromMe: true,
      hasAttachments: false,
      webLink: 'https://mail.google.com/mail/?authuser=ana%40example.com#all/c1',
      attachments: [],
    },
  ])
})

/** A mail with the sender's plain text beside the HTML, as most are. */
const alternative = (plain: string, html: string) =>
  [
    'From: ANA@example.com',
    'Content-Type: multipart/mixed; boundary=a',
    '',
    '--a',
    'Content-Type: multipart/alternative; boundary=b',
    '',
    '--b',
    'Content-Type: text/plain',
    '',
    plain,
    '--b',
    'Content-Type: text/html',
    '',
    html,
    '--b--',
    '--a',
    'Content-Type: text/plain',
    'Content-Disposition: attachment; filename="notes.txt"',
    '',
    'Not the body',
    '--a',
    'Content-Type: message/rfc822',
    '',
    'Subject: Lunch',
    'Content-Type: text/plain',
    '',
    'The body of an attached mail',
    '--a--',
  ].join('\r\n')

test.each([
  ['the HTML', 'Plain', '<p>HTML</p>', 'HTML'],
  ['the plain text, where the HTML shows nothing', ' Plain ', '<img src="a"><p hidden>HTML</p>', 'Plain'],
  ['nothing, where both are empty', ' ', '', ''],
])('the text to read is %s', async (_, plain, html, text) => {
  const { mailbox, source, context } = await connectedSource()
  mailbox.receive(alternative(plain, html))
  const [message] = (await source.browsePage(everything, context)).messages
  expect(message.bodyText).toBe(text)
  expect(message).toMatchObject({ isFromMe: true, to: [], hasAttachments: true })
  expect(message.attachments).toMatchObject([{ filename: 'notes.txt' }, { filename: 'Lunch.eml' }])
})

test('a text that is too long to come along is fetched', async () => {
  const { mailbox, source, context } = await connectedSource()
  const letter = 'A long story. '.repeat(10_000).trim()
  mailbox.receive(alternative('A long story.', `<p>${letter}</p>`))
  const [message] = (await source.browsePage(everything, context)).messages
  expect(message.bodyText).toBe(letter)
  expect(JSON.stringify(message.bodyRich)).toContain(letter)
})

test('images of the text are shown in it, and files are read for their words', async () => {
  const { gmail, mailbox, source, context } = await connectedSource()
  const photo = Buffer.concat([PNG, Buffer.alloc(5000)])
  mailbox.add({
    html: '<p>Hello <img src="cid:Logo" alt="logo"><img src="cid:big" alt="big"><img src="cid:lost" alt="lost"></p>',
    attachments: [
      { name: 'logo.png', contentType: 'image/png', contentId: '<logo>', content: PNG },
      { name: 'lost.png', contentType: 'image/png', contentId: '<lost>', content: photo },
      { name: 'big.png', contentType: 'image/png', contentId: 'big', content: Buffer.alloc(2 * 1024 * 1024 + 1) },
      { name: 'unnamed.png', contentType: 'image/png', contentId: 'unnamed', content: photo },
      { name: 'offer.txt', contentType: 'text/plain', content: '10 €' },
      { name: 'setup.exe', content: 'MZ'.repeat(5000) },
    ],
  })
  gmail.fault = ({ path }) => (path.includes('/attachments/') ? { status: 403 } : null)
  const [message] = (await source.browsePage(everything, context)).messages
  const shown = JSON.stringify(message.bodyRich)
  expect(shown).toContain(`data:image/png;base64,${PNG.toString('base64')}`)
  for (const alt of ['big', 'lost']) expect(shown).toContain(alt)
  expect(message.attachmentText).toContain('10 €')
  expect(message.attachments).toEqual([
    { id: '3', filename: 'big.png', mimeType: 'image/png', sizeBytes: 2 * 1024 * 1024 + 1, isInline: false },
    { id: '4', filename: 'unnamed.png', mimeType: 'image/png', sizeBytes: photo.length, isInline: false },
    { id: '5', filename: 'offer.txt', mimeType: 'text/plain', sizeBytes: 6, isInline: false },
    { id: '6', filename: 'setup.exe', mimeType: 'application/octet-stream', sizeBytes: 10_000, isInline: false },
  ])
  expect(gmail.requests).toHaveLength(3) // the page, its conversation, one image
})

test('a file can be had at any time, though its ids end', async () => {
  const { gmail, mailbox, source, context, clock } = await connectedSource()
  const content = 'x'.repeat(5000)
  mailbox.add({
    attachments: [
      { name: 'small.txt', content: 'small' },
      { name: 'large.txt', content },
    ],
  })
  const day = () => new Promise<void>((resume) => clock.after(86_400_000, resume))
  gmail.fault = ({ path }) => {
    if (path.includes('/attachments/')) gmail.fault = () => null
    return path.includes('/attachments/') ? { status: 503 } : null
  }
  const [message] = (await source.browsePage(everything, context)).messages
  expect(message.attachmentText).toContain(content.slice(0, 100))
  const files = message.attachments ?? []
  await day()
  const fetched = await Promise.all(files.map(({ id }) => source.fetchAttachment(message.id, id)))
  expect(fetched.map(String)).toEqual(['small', content])
})

test('an attachment that has no bytes is an error', async () => {
  const { mailbox, source, context } = await connectedSource()
  mailbox.add({ attachments: [{ name: 'Old mail', content: null }] })
  const [message] = (await source.browsePage(everything, context)).messages
  const [mail] = message.attachments ?? []
  await expect(source.fetchAttachment(message.id, mail.id)).rejects.toThrow('Gmail did not return that attachment.')
})

test('a page holds whole conversations, those with the newest mail first', async () => {
  const { mailbox, source, context } = await connectedSource()
  const days = [
    ['c1', 1],
    ['c2', 2],
    ['c1', 4],
    ['c3', 3],
  ] as const
  for (const [conversationId, day] of days) {
    mailbox.add({ conversationId, subject: `Day ${day}`, receivedAt: `2026-03-0${day}T09:00:00Z` })
  }
  mailbox.add({ conversationId: 'c1', subject: 'Sent', folder: 'sentitems', receivedAt: '2026-03-02T09:00:00Z' })
  mailbox.add({ subject: 'Elsewhere', folder: 'archive' })
  mailbox.add({ conversationId: 'c1', subject: 'Thrown away', folder: 'deleteditems' })
  const first = await source.browsePage({ locationId: 'INBOX', pageSize: 2 }, context)
  expect(first.messages.map(({ subject }) => subject)).toEqual(['Day 1', 'Sent', 'Day 4', 'Day 3'])
  expect(first.metadataComplete).toBe(false)
  const isMirrored = (id: string) => first.messages.some((message) => message.id === id)
  const next = { locationId: 'INBOX', pageSize: 2, cursor: first.nextCursor }
  const last = await source.browsePage(next, { ...context, isMirrored })
  expect([last.messages.map(({ subject }) => subject), last.metadataComplete]).toEqual([['Day 2'], true])
  expect(last.nextCursor).toBeUndefined()
})

test('a conversation that is always refused keeps none of the others on its page away', async () => {
  const { gmail, mailbox, source, context } = await connectedSource()
  const ids = [1, 2, 3].map((day) => mailbox.add({ receivedAt: `2026-03-0${day}T09:00:00Z` }))
  gmail.fault = ({ path }) => (path.startsWith(`/threads/${ids[1]}`) ? { status: 400 } : null)
  const { messages, unread } = await source.browsePage(everything, context)
  expect([messages.map(({ id }) => id), unread]).toEqual([[ids[2], ids[0]], [ids[1]]])
})

test('a page is refused as a whole, however often Gmail has no time for its conversations', async () => {
  const { gmail, mailbox, source, context } = await connectedSource()
  mailbox.add({})
  gmail.fault = ({ path }) => (path.startsWith('/threads') ? { status: 429, code: 'rateLimitExceeded' } : null)
  for (const _ of [1, 2]) await expect(source.browsePage(everything, context)).rejects.toThrow('Gmail 429 on')
})

test('a page that brings nothing new costs one request', async () => {
  const { gmail, mailbox, source, context } = await connectedSource()
  const ids = [1, 2].map((day) => mailbox.add({ receivedAt: `2026-03-0${day}T09:00:00Z` }))
  const isMirrored = (id: string) => ids.includes(id)
  const page = await source.browsePage(everything, { ...context, isMirrored })
  expect(page).toMatchObject({ messages: [], listed: ids.toReversed(), metadataComplete: true })
  expect(gmail.requests).toHaveLength(1)
})

test.each([
  [{ pageSize: 0 }, ['Archived report', 'Final report']],
  [{ pageSize: 500, locationId: '@all', search: ' "final report" ' }, ['Final report']],
  [{ pageSize: 50, locationId: '@archive' }, ['Archived report', 'Old']],
  [{ pageSize: 50, locationId: '@archive', search: 'report' }, ['Archived report']],
  [{ pageSize: 50, locationId: 'INBOX', search: 'report' }, ['Final report']],
])('browsing %o', async (request, subjects) => {
  const { gmail, mailbox, source, context } = await connectedSource()
  mailbox.add({ subject: 'Final report', receivedAt: '2026-03-01T09:00:00Z' })
  mailbox.add({ subject: 'Archived report', folder: 'archive', receivedAt: '2026-03-03T09:00:00Z' })
  mailbox.add({ subject: 'Old', folder: 'archive', receivedAt: '2026-03-02T09:00:00Z' })
  const found = (await source.browsePage(request, context)).messages.map(({ subject }) => subject)
  if (request.pageSize === 0) expect(found).toEqual(subjects.slice(0, 1))
  else expect(found).toEqual(subjects)
  const asked = new URLSearchParams(gmail.requests[0].path.split('?')[1])
  expect(asked.get('maxResults')).toBe(String(Math.min(Math.max(request.pageSize, 1), 50)))
})

test('each kind of write needs its own grant at the moment of asking', async () => {
  const grants = { send: true, modify: false }
  const { source } = await connectedSource({ canSend: async () => grants.send, canModify: async () => grants.modify })
  expect(await source.capabilities()).toEqual({
    send: 'available',
    setRead: 'consent-required',
    archive: 'consent-required',
    move: 'consent-required',
    labels: 'consent-required',
    createLocation: 'consent-required',
    attachments: 'available',
    remoteSearch: 'available',
    locationModel: 'labels',
  })
  Object.assign(grants, { send: false, modify: true })
  expect(await source.capabilities()).toMatchObject({
    send: 'consent-required',
    labels: 'available',
    move: 'available',
  })
})

test('a message is found wherever it lies, unless it was thrown away', async () => {
  const { mailbox, source, context } = await connectedSource()
  const [archived, trashed, spam, gone] = ['archive', 'deleteditems', 'junkemail', 'inbox'].map((folder) =>
    mailbox.add({ folder }),
  )
  mailbox.remove(gone)
  const found = await source.fetchMessages([archived, trashed, spam, gone], context)
  expect(found.map(({ id, folderId, bodyText }) => [id, folderId, bodyText])).toEqual([[archived, undefined, 'Hello.']])
})

test('the signature is that of the main address', async () => {
  const { mailbox, source } = await connectedSource()
  expect([await source.primarySignatureHtml(), await source.emailAddress()]).toEqual(['', 'ana@example.com'])
  mailbox.signature = '<b>Ana</b>'
  expect(await source.primarySignatureHtml()).toBe('<b>Ana</b>')
})
