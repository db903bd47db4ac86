import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { MailSource } from '@tolvane/core/mail-source.ts'
import { MailRepo } from '@tolvane/core/repos/mail/mail.ts'
import { MailMirror } from '@tolvane/core/repos/mail/mail-mirror.ts'
import { MailboxRepo } from '@tolvane/core/repos/mailbox/mailbox.ts'
import { FakeDesktop } from '@tolvane/testkit/fake-desktop.ts'
import { connectedSource } from '@tolvane/testkit/graph/connected-source.ts'
import { emptyMailbox } from '@tolvane/testkit/mail/received-mail.ts'
import { expect, onTestFinished, test } from 'vitest'
import { CHANNEL } from '#shared/channels.ts'
import { incomingAttachmentHandlers, proposedFilename } from './incoming-attachments.ts'
import { registerIpc } from './register-ipc.ts'

/** A window and a mailbox with one message, which brought one file. */
async function receivedFile() {
  const { graph, mailbox: provider, context, source } = await connectedSource()
  // The name tries to climb out of the folder; the dialog must propose 'plan.txt'.
  provider.add({ attachments: [{ name: '../../plan.txt', content: 'The plan' }] })
  const db = emptyMailbox()
  const { messages } = await source.browsePage({ pageSize: 1 }, context)
  new MailMirror(db).upsertMessages(messages)

  // A new folder for each test, so whatever is listed in it later was put there by the save.
  const folder = mkdtempSync(path.join(tmpdir(), 'tolvane-attachments-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const desktop = new FakeDesktop(folder)
  const mail = new MailRepo(db)
  // Wrapped in an object because the handler asks for the source on each call: a test can alter it
  // or take it away after the handlers are registered.
  const outside: { source: MailSource | null } = { source }
  const services = { desktop, mail, mailbox: new MailboxRepo(db), mailSource: () => outside.source }
  registerIpc(desktop.windows, incomingAttachmentHandlers(services))
  const kind = { name: 'main', title: '', size: { width: 1, height: 1 }, leastSize: { width: 1, height: 1 } }
  const window = desktop.windows.open(kind, {})

  const messageId = db.prepare<[], string>('SELECT id FROM message').pluck().get() ?? ''
  const attachmentId = mail.messageAttachments(messageId)[0]?.provider_attachment_id
  return {
    db,
    graph,
    desktop,
    outside,
    target: path.join(folder, 'saved.txt'),
    requests: () => graph.requests.length,
    save: (id: unknown = attachmentId) => window.ask(CHANNEL.saveIncomingAttachment, [messageId, id]),
  }
}

test('the file is fetched once the user has said where it goes', async () => {
  const { desktop, requests, target, save } = await receivedFile()
  const before = requests()
  // No file is set in the dialog yet, which stands for a user who cancels: the answer is false and
  // nothing is fetched.
  expect(await save()).toBe(false)
  expect(requests()).toBe(before)
  expect(desktop.dialogs.shown).toEqual([expect.objectContaining({ proposedName: 'plan.txt' })])

  desktop.dialogs.fileToSave = target
  expect(await save()).toBe(true)
  expect(readFileSync(target, 'utf8')).toBe('The plan')
})

test('without a connection it says so', async () => {
  const { desktop, graph, target, save } = await receivedFile()
  desktop.dialogs.fileToSave = target
  graph.fault = () => 'no answer'
  await expect(save()).rejects.toThrow('There is no connection to Outlook.')
})

test('a page of a company’s gateway is not saved as the file', async () => {
  const { desktop, graph, target, save } = await receivedFile()
  desktop.dialogs.fileToSave = target
  // Only the request for the content gets the page, and with status 200, so the status alone
  // doesn't give it away.
  graph.fault = ({ path }) => (path.endsWith('/$value') ? { status: 200, page: '<h1>Being checked</h1>' } : null)
  await expect(save()).rejects.toThrow('Something between you and Outlook sent a page in place of this file.')
  expect(readdirSync(path.dirname(target))).toEqual([])
})

test('a save that fails leaves the file that it was to replace', async () => {
  const { desktop, outside, target, save } = await receivedFile()
  desktop.dialogs.fileToSave = target
  writeFileSync(target, 'The old plan')
  // Hands out one piece and then fails, so the write breaks off halfway with some bytes already
  // produced.
  function* cutOff() {
    yield Buffer.from('The')
    throw new Error('The disk is full.')
  }
  Object.assign(outside.source ?? {}, { fetchAttachment: async () => cutOff() })
  await expect(save()).rejects.toThrow('The disk is full.')
  expect(readFileSync(target, 'utf8')).toBe('The old plan')
  // The old file is alone in the folder: the unfinished one beside it has been removed.
  expect(readdirSync(path.dirname(target))).toEqual([path.basename(target)])
})

test('what can’t be saved is refused before the user is asked', async () => {
  const { db, desktop, outside, save } = await receivedFile()
  await expect(save('other')).rejects.toThrow('That attachment is no longer part of this message.')
  await expect(save({})).rejects.toThrow('That attachment is no longer part of this message.')
  // The attachment is still found after this, so it is the lookup of the message's remote id that
  // refuses.
  db.exec('UPDATE message SET deleted_at = received_at')
  await expect(save()).rejects.toThrow('That message is no longer in the local mailbox cache.')
  // The message is still deleted, yet the sentence changes, because the source is checked before
  // the message.
  outside.source = null
  await expect(save()).rejects.toThrow('Attachment download is not available for this mailbox.')
  expect(desktop.dialogs.shown).toEqual([])
})

// The long name with an ending has 605 bytes. '.docx' takes 5 of the 255, which leaves 250: 83
// characters of 3 bytes make 249, and the odd byte is dropped, so 41 pairs and one more character
// remain. A name of nothing but dots, underscores or spaces becomes 'attachment'.
test.each([
  ['Plan für Q3 (neu).pdf', 'Plan für Q3 (neu).pdf'],
  ['../../.bashrc', '.bashrc'],
  ['C:\\Windows\\a.dll', 'a.dll'],
  ['invoice\u202efdp.exe', 'invoice_fdp.exe'],
  ['a\0b\n"c":d?.txt', 'a_b__c__d_.txt'],
  ['..', 'attachment'],
  ['folder/', 'attachment'],
  [' \t ', 'attachment'],
  [`${'報告'.repeat(100)}.docx`, `${'報告'.repeat(41)}報.docx`],
  ['x'.repeat(300), 'x'.repeat(255)],
])('proposes for %j the name %j', (filename, proposed) => {
  expect(proposedFilename(filename)).toBe(proposed)
})
