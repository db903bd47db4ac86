import type { AttachmentInput } from '@tolvane/core/attachment-input.ts'
import { connectedSource } from '@tolvane/testkit/graph/connected-source.ts'
import { expect, test } from 'vitest'

const PNG = Buffer.from('89504e470d0a1a0a0000', 'hex')
const everything = { pageSize: 50 }

test('a message arrives with all that the mailbox knows of it', async () => {
  const { mailbox, source, context } = await connectedSource()
  const id = mailbox.add({
    conversationId: 'c1',
    internetMessageId: '<1@elsewhere.example>',
    subject: 'Invoice',
    from: 'Bea Ortega <bea@elsewhere.example>',
    to: ['ana@example.com'],
    cc: ['Cem <cem@elsewhere.example>'],
    html: '<p>Due on Friday.</p>',
    receivedAt: '2026-03-02T09:00:00Z',
    isRead: true,
  })
  const { messages } = await source.browsePage(everything, context)
  const inbox = mailbox.folder('inbox')?.id
  expect(messages).toEqual([
    {
      id,
      providerMessageId: id,
      threadId: 'c1',
      providerThreadId: 'c1',
      accountId: 'account-1',
      folderId: inbox,
      locationIds: [inbox],
      internetMessageId: '<1@elsewhere.example>',
      from: { name: 'Bea Ortega', address: 'bea@elsewhere.example' },
      replyTo: [],
      to: [{ name: 'ana@example.com', address: 'ana@example.com' }],
      cc: [{ name: 'Cem', address: 'cem@elsewhere.example' }],
      subject: 'Invoice',
      preview: 'Due on Friday.',
      bodyText: 'Due on Friday.',
      bodyRich: { version: 1, blocks: [{ kind: 'paragraph', spans: [{ kind: 'text', text: 'Due on Friday.' }] }] },
      receivedAt: '2026-03-02T09:00:00Z',
      isRead: true,
      isFromMe: false,
      hasAttachments: false,
      webLink: expect.stringMatching(/^https:/),
    },
  ])
})

test('what a message lacks is made up for or left out', async () => {
  const { mailbox, source, context } = await connectedSource()
  const id = mailbox.add({ text: 'Plain\n  text', from: 'ANA@Example.com' })
  const record = mailbox.messages.get(id)
  Object.assign(record ?? {}, { conversationId: undefined, from: undefined, replyTo: [{ emailAddress: {} }] })
  const { messages } = await source.browsePage(everything, context)
  expect(messages).toMatchObject([{ threadId: id, bodyText: 'Plain\n  text', isFromMe: true, replyTo: [] }])
  expect(messages[0].bodyRich).toBeUndefined()
})

test('images of the text are shown in it, and files are read for their words', async () => {
  const seen: unknown[] = []
  const attachmentContext = async (files: AttachmentInput[]) => {
    for (const { load, ...file } of files) seen.push({ ...file, content: Buffer.from((await load()) ?? []).toString() })
    return 'Attachment: offer.txt'
  }
  const { graph, mailbox, source, context } = await connectedSource({ attachmentContext })
  mailbox.add({
    html: '<p>Hello <img src="cid:Logo" alt="logo"><img src="cid:big" alt="big"></p>',
    attachments: [
      { name: 'logo.png', contentType: 'image/png', contentId: '<logo>', content: PNG },
      { name: 'big.png', contentType: 'image/png', contentId: 'big', content: Buffer.alloc(2 * 1024 * 1024 + 1) },
      { name: 'unnamed.txt', contentType: 'text/plain', contentId: 'unnamed', content: '20 kg' },
      { name: 'offer.txt', contentType: 'text/plain', content: '10 €' },
    ],
  })
  const [message] = (await source.browsePage(everything, context)).messages
  expect(JSON.stringify(message.bodyRich)).toContain(`data:image/png;base64,${PNG.toString('base64')}`)
  expect(JSON.stringify(message.bodyRich)).toContain('big')
  expect(message.attachmentText).toBe('Attachment: offer.txt')
  expect(message.attachments?.map(({ filename, isInline }) => [filename, isInline])).toEqual([
    ['logo.png', true],
    ['big.png', true],
    ['unnamed.txt', true],
    ['offer.txt', false],
  ])
  // A phone calls files inline that the text doesn't show.
  expect(seen).toEqual([
    { filename: 'unnamed.txt', mimeType: 'text/plain', size: 5, content: '20 kg' },
    { filename: 'offer.txt', mimeType: 'text/plain', size: 6, content: '10 €' },
  ])
  expect(graph.requests.filter(({ path }) => path.includes('/attachments'))).toHaveLength(4) // the list, one image, two files
})

test.each([{ status: 400 }, 'no answer'] as const)(
  'a message arrives even when its files never come: %o',
  async (fault) => {
    const { graph, mailbox, source, context } = await connectedSource()
    mailbox.add({ attachments: [{ name: 'offer.txt', content: 'x' }] })
    graph.fault = ({ path }) => (path.includes('/attachments') ? fault : null)
    const browse = () => source.browsePage(everything, context)
    const [message] = (await browse().catch(browse)).messages
    expect(message).toMatchObject({ bodyText: 'Hello.', hasAttachments: true })
    expect(message.attachments).toBeUndefined()
  },
)

test.each([
  { refusal: { status: 400 }, isForGood: true },
  { refusal: { status: 503 }, isForGood: false },
  { refusal: { status: 403, page: '<h1>Being checked</h1>' }, isForGood: false },
])('an image that is answered with $refusal takes nothing else along', async ({ refusal, isForGood }) => {
  const { graph, mailbox, source, context } = await connectedSource()
  const logo = { name: 'logo.png', contentType: 'image/png', contentId: 'logo', content: PNG }
  const id = mailbox.add({ html: '<img src="cid:logo">', attachments: [logo, { name: 'offer.txt', content: 'x' }] })
  graph.fault = ({ path }) => (path.endsWith('/$value') ? refusal : null)
  const { messages, unread } = await source.browsePage(everything, context)
  expect(messages[0]?.attachments).toHaveLength(2)
  expect(unread).toEqual(isForGood ? [] : [id])
  expect(graph.requests.filter(({ path }) => path.endsWith('/$value'))).toHaveLength(1) // the next mail waits
})

test('of a mail that is known, a page brings only what can change', async () => {
  const { graph, mailbox, source, context } = await connectedSource()
  mailbox.add({ attachments: [{ name: 'offer.txt', content: 'x' }] })
  const { messages } = await source.browsePage(everything, { ...context, hasText: () => true })
  expect(messages[0]).toMatchObject({ subject: 'Hello', hasAttachments: true })
  expect(Object.keys(messages[0] ?? {})).not.toContain('bodyText')
  expect(graph.requests.filter(({ path }) => path.includes('/attachments'))).toEqual([])
})

test('what was thrown away is in no list but its own', async () => {
  const { mailbox, source, context } = await connectedSource()
  const old = mailbox.addFolder('Old customers')
  const projects = mailbox.addFolder('Projects')
  for (const folder of ['inbox', 'junkemail', 'deleteditems', old.id, projects.id])
    mailbox.add({ subject: folder, folder })
  mailbox.deleteFolder(old.id)
  const subjects = async (request: object) =>
    (await source.browsePage({ ...everything, ...request }, context)).messages.map(({ subject }) => subject).sort()
  expect(await subjects({})).toEqual(['inbox', projects.id].sort())
  expect(await subjects({ search: 'junkemail' })).toEqual([])
  expect(await subjects({ locationId: mailbox.folder('junkemail')?.id })).toEqual(['junkemail'])
})

test('messages are read one by one, and those that are gone or thrown away are missing', async () => {
  const { mailbox, source, context } = await connectedSource()
  mailbox.habits.keepsDeletedMail = true
  const ids = ['inbox', 'archive', 'deleteditems'].map((folder) => mailbox.add({ folder }))
  const deleted = mailbox.add({})
  mailbox.remove(deleted)
  const found = await source.fetchMessages([...ids, deleted, 'unknown'], context)
  expect(found.map(({ id, bodyText }) => [id, bodyText])).toEqual(ids.slice(0, 2).map((id) => [id, 'Hello.']))
})

test('a folder is read page by page, the newest mail first', async () => {
  const { mailbox, source, context } = await connectedSource()
  for (const day of [1, 3, 2]) mailbox.add({ subject: `Day ${day}`, receivedAt: `2026-03-0${day}T09:00:00Z` })
  mailbox.add({ subject: 'Elsewhere', folder: 'archive' })
  const locationId = mailbox.folder('inbox')?.id
  const first = await source.browsePage({ locationId, pageSize: 2 }, context)
  expect([first.messages.map(({ subject }) => subject), first.metadataComplete]).toEqual([['Day 3', 'Day 2'], false])
  const last = await source.browsePage({ locationId, pageSize: 2, cursor: first.nextCursor }, context)
  expect([last.messages.map(({ subject }) => subject), last.metadataComplete]).toEqual([['Day 1'], true])
  expect(last.nextCursor).toBeUndefined()
})

test.each([400, 500])('a mail damaged with %i keeps none of the others in its folder away', async (status) => {
  const { mailbox, source, context } = await connectedSource()
  const ids = Array.from({ length: 5 }, (_, day) =>
    mailbox.add({ folder: 'archive', receivedAt: `2026-03-0${5 - day}T09:00:00Z` }),
  )
  const [, , damaged = ''] = ids
  mailbox.damaged.set(damaged, status)
  const request = { locationId: mailbox.wellKnown.get('archive'), pageSize: 2 }
  const pages = [await source.browsePage(request, context)]
  for (let cursor = pages[0]?.nextCursor; cursor; cursor = pages.at(-1)?.nextCursor) {
    pages.push(await source.browsePage({ ...request, cursor }, context))
  }
  const found = pages.flatMap(({ messages }) => messages)
  expect(found.map(({ id, bodyText }) => [id, bodyText])).toEqual(
    ids.filter((id) => id !== damaged).map((id) => [id, 'Hello.']),
  )
  expect(pages.map(({ unread }) => unread)).toEqual([[], [damaged], []])
})

test('a list whose links lead on for ever ends all the same', async () => {
  const { graph, mailbox, source, context } = await connectedSource()
  graph.hasEndlessLinks = true
  mailbox.add({})
  const first = await source.browsePage(everything, context)
  expect(first.messages).toHaveLength(1)
  const { messages, metadataComplete } = await source.browsePage({ ...everything, cursor: first.nextCursor }, context)
  expect([messages, metadataComplete]).toEqual([[], true])
  expect(await source.listFolders()).toHaveLength(7)
})

test.each([
  [0, '1'],
  [500, '50'],
])('a page of %d messages asks for %s', async (pageSize, top) => {
  const { graph, source, context } = await connectedSource()
  await source.browsePage({ pageSize, locationId: '@all' }, context)
  expect(new URLSearchParams(graph.requests[0].path.split('?')[1]).get('$top')).toBe(top)
})

test('a search finds the words as they were typed', async () => {
  const { mailbox, source, context } = await connectedSource()
  mailbox.add({ subject: 'The "final" offer & more' })
  mailbox.add({ subject: 'The final list' })
  mailbox.add({ subject: 'Where is C:\\offers?' })
  const found = async (search: string) =>
    (await source.browsePage({ ...everything, search }, context)).messages.map(({ subject }) => subject)
  expect(await found(' "final" offer & ')).toEqual(['The "final" offer & more'])
  expect(await found('"offer & more"')).toEqual(['The "final" offer & more'])
  expect(await found('C:\\offers')).toEqual(['Where is C:\\offers?'])
})

test('a mailbox without an archive has nothing in it', async () => {
  const { graph, source, context } = await connectedSource()
  const page = await source.browsePage({ locationId: '@archive', pageSize: 50 }, context)
  expect(page).toEqual({ messages: [], metadataComplete: true })
  expect(graph.requests).toEqual([])
})

test('an attachment comes as it was sent, be it empty or a mail', async () => {
  const { mailbox, source, context } = await connectedSource()
  const files = [
    { name: 'a.bin', contentType: 'application/pdf', content: PNG },
    { name: 'empty.txt', content: '' },
    { name: 'Old mail', contentType: 'message/rfc822', content: 'Subject: Old mail\r\n\r\nHello' },
    { name: 'Shared.docx', content: null },
  ]
  const id = mailbox.add({ attachments: files })
  const [message] = (await source.browsePage(everything, context)).messages
  expect(message?.attachments?.map(({ filename, mimeType }) => [filename, mimeType])).toEqual([
    ['a.bin', 'application/pdf'],
    ['empty.txt', undefined],
    ['Old mail.eml', 'message/rfc822'],
    ['Shared.docx', undefined],
  ])
  const contents = (message?.attachments ?? []).map((file) => source.fetchAttachment(id, file.id))
  const [pdf, empty, mail, link] = (await Promise.all(contents)).map((content) => content && Buffer.from(content))
  expect([pdf, empty?.length, mail?.toString(), link]).toEqual([PNG, 0, files[2]?.content, null])
})

test.each([
  { name: 'offer.txt', contentType: 'text/plain', content: 'Ten' },
  { name: 'site.html', contentType: 'text/html', content: '<p>Ten</p>'.repeat(10_000) },
])('a page that comes in place of $name is not taken for it', async (attachment) => {
  const attachmentContext = async ([file]: AttachmentInput[]) => Buffer.from((await file?.load()) ?? []).toString()
  const { graph, mailbox, source, context } = await connectedSource({ attachmentContext })
  const id = mailbox.add({ attachments: [attachment] })
  const [{ id: fileId } = { id: '' }] = mailbox.attachments(id)
  const blocked = 'sent a page in place of this file'
  graph.fault = ({ path }) => (path.endsWith('/$value') ? { status: 200, page: '<h1>Being checked</h1>' } : null)
  await expect(source.fetchAttachment(id, fileId)).rejects.toThrow(blocked)
  // The mail comes all the same, and is asked about again later.
  expect(await source.browsePage(everything, context)).toMatchObject({ messages: [{ id }], unread: [id] })

  graph.fault = () => null
  expect(Buffer.from((await source.fetchAttachment(id, fileId)) ?? []).toString()).toBe(attachment.content)
  expect((await source.browsePage(everything, context)).messages).toMatchObject([
    { attachmentText: attachment.content },
  ])
})

test('writing needs a grant at the moment of asking', async () => {
  let granted = false
  const { source } = await connectedSource({ canWrite: async () => granted })
  const closed = await source.capabilities()
  granted = true
  const open = await source.capabilities()
  for (const operation of ['send', 'setRead', 'archive', 'move', 'createLocation'] as const) {
    expect([closed[operation], open[operation]]).toEqual(['consent-required', 'available'])
  }
  expect(open).toMatchObject({ labels: 'unsupported', remoteSearch: 'available', locationModel: 'folders' })
})
