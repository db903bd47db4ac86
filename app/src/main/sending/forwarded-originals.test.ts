import type { MessageInput } from '@tolvane/core/mail-source.ts'
import { receive } from '@tolvane/testkit/mail/received-mail.ts'
import { expect, test } from 'vitest'
import { saveComposeDraftWithOriginals } from './forwarded-originals.ts'
import { composingApp } from './testing/composing-app.ts'

type App = Awaited<ReturnType<typeof composingApp>>

/** A forward of the question, whose one file is a plan. */
async function startForward() {
  const app = await composingApp('microsoft')
  const draft = app.write('forward')
  const requests = app.service.requests.length
  return { app, draft, requests }
}

const save = (app: App, id: string, expectedRevision: number, patch: object) =>
  saveComposeDraftWithOriginals(app, app.outside.source, { id, expectedRevision, ...patch })

const on = { includeOriginalAttachments: true }
const off = { includeOriginalAttachments: false }

test('the switch brings copies of the files, and takes them away again but not the user’s own', async () => {
  const { app, draft } = await startForward()
  const copied = await save(app, draft.id, draft.revision, { ...on, subject: 'Look' })
  expect(copied).toMatchObject({
    subject: 'Look',
    includeOriginalAttachments: true,
    attachments: [{ source: 'forwarded', filename: 'plan.pdf', mimeType: 'application/pdf' }],
  })
  expect(app.compose.attachmentContent(draft.id, copied.attachments[0].id)?.toString()).toBe('The plan')

  const own = app.compose.addAttachments(draft.id, copied.revision, [
    { filename: 'own.txt', content: Buffer.from('A') },
  ])
  expect(await save(app, draft.id, own.revision, off)).toMatchObject({
    includeOriginalAttachments: false,
    attachments: [{ source: 'local', filename: 'own.txt' }],
  })
})

test.each<[string, (app: App, id: string) => unknown]>([
  [
    'This draft changed in another window. Reload it before editing.',
    ({ compose, db }, id) => {
      compose.save(id, compose.mustById(id).revision, { bodyText: 'Newer' })
      db.exec(`UPDATE message SET deleted_at = 'now'`)
    },
  ],
  [
    'The message this forwards is no longer in the mailbox.',
    ({ db }) => db.exec(`UPDATE message SET deleted_at = 'now'`),
  ],
  ['Original attachments could not be fetched from this mailbox.', ({ outside }) => (outside.source = null)],
])('"%s" comes before any request', async (sentence, change) => {
  const { app, draft, requests } = await startForward()
  change(app, draft.id)
  const stored = app.compose.mustById(draft.id)
  await expect(save(app, draft.id, draft.revision, on)).rejects.toThrow(sentence)
  expect(app.compose.mustById(draft.id)).toEqual(stored)
  expect(app.service.requests).toHaveLength(requests)
})

test.each<[string, (app: App, id: string) => unknown]>([
  [
    'Outlook refused that (error 404): The service was told to refuse this request.',
    ({ service }) => (service.fault = () => ({ status: 404 })),
  ],
  [
    'Attachments may total at most 20 MiB per draft.',
    ({ source }) => (source.fetchAttachment = async () => new Uint8Array(20 * 1024 * 1024 + 1)),
  ],
  [
    'This draft changed in another window. Reload it before editing.',
    ({ source, compose }, id) => {
      source.fetchAttachment = async () => {
        compose.save(id, compose.mustById(id).revision, { bodyText: 'Typed meanwhile' })
        return new Uint8Array(1)
      }
    },
  ],
])('a fetch that ends in "%s" leaves the switch off', async (sentence, change) => {
  const { app, draft } = await startForward()
  change(app, draft.id)
  await expect(save(app, draft.id, draft.revision, on)).rejects.toThrow(sentence)
  expect(app.compose.mustById(draft.id)).toMatchObject({ includeOriginalAttachments: false, attachments: [] })
})

test.each([
  ['Plan\nfor May.pdf', 'Plan_for May.pdf'],
  [' ', 'attachment'],
])('a file that its sender named %j is forwarded as %j', async (given, filename) => {
  const { app, draft } = await startForward()
  app.db.prepare('UPDATE message_attachment SET filename = ? WHERE is_inline = 0').run(given)
  expect(await save(app, draft.id, draft.revision, on)).toMatchObject({ attachments: [{ filename }] })
})

const own = { isFromMe: true }
const withFile = { hasAttachments: true, attachments: [{ id: 'file', filename: 'offer.txt', isInline: false }] }
const withPicture: Partial<MessageInput> = {
  bodyRich: {
    version: 1,
    blocks: [{ kind: 'paragraph', spans: [{ kind: 'image', alt: '', src: 'data:image/png;base64,AA==' }] }],
  },
}

/** A forward of the last of these mails, which came after the question. */
async function forwardAfter(messages: readonly Partial<MessageInput>[]) {
  const { app, draft } = await startForward()
  app.source.fetchAttachment = async () => new Uint8Array(1)
  messages.forEach((message, index) => {
    const receivedAt = `2100-01-01T00:0${index}:00Z`
    receive(app.db, { threadId: draft.threadId ?? '', accountId: draft.accountId, receivedAt, ...message })
  })
  return { app, forward: app.write('forward') }
}

test.each<[string, Partial<MessageInput>[], string[]]>([
  ['those of the mail that it answers', [own], ['plan.pdf']],
  ['those also behind an earlier answer', [own, own], ['plan.pdf']],
  ['those that it reminds of', [{ ...own, ...withFile }, own], ['offer.txt']],
  ['its own, if it has any', [{ ...own, ...withFile }], ['offer.txt']],
  ['none of an earlier mail', [{}, own], []],
  ['the pictures that it only names', [withPicture, own], ['picture1.png']],
  ['no pictures that it shows', [withPicture, { ...own, ...withPicture }], []],
])('of files, the user’s own answer is forwarded with %s', async (_, messages, filenames) => {
  const { app, forward } = await forwardAfter(messages)
  const { attachments } = await save(app, forward.id, forward.revision, on)
  expect(attachments.map(({ filename }) => filename)).toEqual(filenames)
})

test('the files of a mail that was answered and has left are missed, and no others take their place', async () => {
  const { app, forward } = await forwardAfter([withFile, own])
  app.db.exec(`UPDATE message SET deleted_at = 'now' WHERE rowid = 2`)
  await expect(save(app, forward.id, forward.revision, on)).rejects.toThrow(
    'The message that this one answers is no longer in the mailbox, and its files went with it.',
  )
})

test('a save is stored before it waits for anything', async () => {
  const { app, draft, requests } = await startForward()
  const saved = save(app, draft.id, draft.revision, { bodyText: 'Last words' })
  expect(app.compose.mustById(draft.id).bodyText).toBe('Last words')
  await saved
  expect(app.service.requests).toHaveLength(requests)
})

test('a message without files, and a draft without a message, only remember the wish', async () => {
  const { app, draft } = await startForward()
  app.db.exec('DELETE FROM message_attachment')
  const wished = await save(app, draft.id, draft.revision, on)
  expect(wished).toMatchObject({ includeOriginalAttachments: true, attachments: [] })
  const { id, accountId } = app.compose.create({ accountId: draft.accountId, mode: 'forward' })
  expect(await save(app, id, 1, on)).toMatchObject({ accountId, includeOriginalAttachments: true, revision: 2 })
})
