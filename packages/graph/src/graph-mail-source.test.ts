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
    for (const { load, ...file } of files) seen.push({ ...file, content: String(await load()) })
    return 'Attachment: offer.txt'
  }
  const { graph, mailbox, source, context } = await connectedSource({ attachmentContext })
  mailbox.add({
    html: '<p>Hello <img src="cid:Logo" alt="logo"><img src="cid:big" alt="big"></p>',
    attachments: [
      { name: 'logo.png', contentType: 'image/png', contentId: '<logo>', content: PNG },
      { name: 'big.png', contentType: 'image/png', contentId: 'big', content: Buffer.alloc(2 * 1024 * 1024 + 1) },
      { name: 'unused.png', contentType: 'image/png', contentId: 'unused', content: PNG },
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
    ['unused.png', true],
    ['offer.txt', false],
  ])
  expect(seen).toEqual([{ filename: 'offer.txt', mimeType: 'text/plain', size: 6, content: '10 €' }])
  expect(graph.requests).toHaveLength(4) // the page, the list, one image, one file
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

test.each([
  [0, '1'],
  [500, '200'],
])('a page of %d messages asks for %s', async (pageSize, top) => {
  const { graph, source, context } = await connectedSource()
  await source.browsePage({ pageSize, locationId: '@all' }, context)
  expect(new URLSearchParams(graph.requests[0].path.split('?')[1]).get('$top')).toBe(top)
})

test('a search finds the words as they were typed', async () => {
  const { mailbox, source, context } = await connectedSource()
  mailbox.add({ subject: 'The "final" offer & more' })
  mailbox.add({ subject: 'The final offer' })
  const { messages } = await source.browsePage({ ...everything, search: ' "final" offer & ' }, context)
  expect(messages.map(({ subject }) => subject)).toEqual(['The "final" offer & more'])
})

test('a mailbox without an archive has nothing in it', async () => {
  const { graph, source, context } = await connectedSource()
  const page = await source.browsePage({ locationId: '@archive', pageSize: 50 }, context)
  expect(page).toEqual({ messages: [], metadataComplete: true })
  expect(graph.requests).toEqual([])
})

test('an attachment comes as it was sent, also an empty one', async () => {
  const { mailbox, source } = await connectedSource()
  const files = [
    { name: 'a.bin', content: PNG },
    { name: 'empty.txt', content: '' },
    { name: 'Old mail', content: null },
  ]
  const id = mailbox.add({ attachments: files })
  const [file, empty, mail] = mailbox.attachments(id)
  expect(Buffer.from(await source.fetchAttachment(id, file.id))).toEqual(PNG)
  expect(await source.fetchAttachment(id, empty.id)).toHaveLength(0)
  await expect(source.fetchAttachment(id, mail.id)).rejects.toThrow('Outlook did not return that attachment.')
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
