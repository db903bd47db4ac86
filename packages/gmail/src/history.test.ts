import { NotSignedInError } from '@tolvane/core/mail-errors.ts'
import { connectedSource } from '@tolvane/testkit/gmail/connected-source.ts'
import type { Fault } from '@tolvane/testkit/gmail/fake-gmail.ts'
import type { FakeMailbox } from '@tolvane/testkit/gmail/fake-mailbox.ts'
import { Mirror } from '@tolvane/testkit/mirror.ts'
import { expect, test } from 'vitest'
import type { GmailMailSourceOptions } from './gmail-mail-source.ts'

const MAILBOX = '@account'

async function syncedMailbox(mails: number, options?: Partial<GmailMailSourceOptions>) {
  const connected = await connectedSource(options)
  const { mailbox, source, context } = connected
  for (let n = 0; n < mails; n++) mailbox.add({ subject: `Mail ${n}`, folder: n % 4 === 3 ? 'sentitems' : 'inbox' })
  return { ...connected, mirror: new Mirror(source, context) }
}

/** What a mirror of Inbox and Sent should hold. */
function stateOf(mailbox: FakeMailbox) {
  const messages = [...mailbox.messages.values()].flatMap(({ id, labelIds }) => {
    const folder = ['INBOX', 'SENT'].find((label) => labelIds.has(label))
    return folder && !labelIds.has('TRASH') ? [[id, folder, !labelIds.has('UNREAD')]] : []
  })
  return messages.sort()
}

test('a first sync lists both labels, and a quiet pass asks once', async () => {
  const progress: number[] = []
  const { gmail, mailbox, mirror } = await syncedMailbox(160, { onProgress: ({ fetched }) => progress.push(fetched) })
  mailbox.label(mailbox.in('sentitems')[0].id, { add: ['INBOX'] })
  const pages = await mirror.sync(MAILBOX)
  expect(mirror.state()).toEqual(stateOf(mailbox))
  expect(pages.map((page) => [page.upserts.length, page.wasFullResync, page.snapshot, !!page.cursor])).toEqual([
    [100, false, undefined, false],
    [60, false, undefined, true],
  ])
  expect(progress).toEqual(Array.from({ length: 160 }, (_, index) => index + 1))

  gmail.requests.length = 0
  const quiet = await mirror.sync(MAILBOX)
  expect(quiet).toMatchObject([{ upserts: [], removed: [], wasFullResync: false, cursor: expect.any(String) }])
  expect(gmail.requests).toHaveLength(1)
})

test('an empty mailbox still gets its cursor', async () => {
  const { mailbox, mirror } = await syncedMailbox(0)
  expect(await mirror.sync(MAILBOX)).toMatchObject([{ upserts: [], cursor: String(mailbox.historyId) }])
})

test('what arrives during a first sync is not missed', async () => {
  const { gmail, mailbox, mirror } = await syncedMailbox(2)
  gmail.fault = ({ path }) => {
    if (path.startsWith('/messages/') && mailbox.messages.size === 2) mailbox.add({ subject: 'Late' })
    return null
  }
  await mirror.sync(MAILBOX)
  expect(mirror.messages.size).toBe(2)
  await mirror.sync(MAILBOX)
  expect(mirror.state()).toEqual(stateOf(mailbox))
})

test('what happens elsewhere arrives', async () => {
  const { mailbox, mirror } = await syncedMailbox(16)
  await mirror.sync(MAILBOX)
  const [read, gone, archived, trashed, both, back] = mailbox.in('inbox')
  const [starred, deleted] = mailbox.in('sentitems')
  mailbox.markRead(read.id)
  mailbox.remove(gone.id)
  mailbox.move(archived.id, 'archive')
  mailbox.move(trashed.id, 'deleteditems')
  mailbox.label(both.id, { add: ['SENT'] })
  mailbox.label(both.id, { remove: ['INBOX'] })
  mailbox.move(back.id, 'archive')
  mailbox.move(back.id, 'inbox')
  mailbox.label(starred.id, { add: ['STARRED'] })
  mailbox.label(deleted.id, { add: ['TRASH'] })
  mailbox.remove(mailbox.add({ subject: 'Gone at once' }))
  mailbox.add({ subject: 'New' })
  const [page] = await mirror.sync(MAILBOX)
  expect(mirror.state()).toEqual(stateOf(mailbox))
  expect(page.upserts.map(({ id }) => id)).not.toContain(starred.id)
  expect(page.removed).toContainEqual({ id: archived.id, folderId: 'INBOX' })

  mailbox.label(deleted.id, { remove: ['TRASH'] })
  await mirror.sync(MAILBOX)
  expect(mirror.messages.has(deleted.id)).toBe(true)
})

test('a long history comes in pages, and the cursor with the last', async () => {
  const { mailbox, mirror } = await syncedMailbox(0)
  await mirror.sync(MAILBOX)
  for (let n = 0; n < 250; n++) mailbox.add({})
  const pages = await mirror.sync(MAILBOX)
  expect(pages.map((page) => [page.upserts.length, page.cursor])).toEqual([
    [100, undefined],
    [100, undefined],
    [50, String(mailbox.historyId)],
  ])
})

test('a forgotten history lists the mailbox again and finds what left meanwhile', async () => {
  const { gmail, mailbox, mirror } = await syncedMailbox(6, { firstSyncLimit: 4 })
  await mirror.sync(MAILBOX)
  mailbox.remove(mailbox.in('inbox')[0].id)
  gmail.expireCursors()
  const pages = await mirror.sync(MAILBOX)
  expect(pages).toMatchObject([
    {
      wasFullResync: true,
      snapshot: [
        { folderId: 'INBOX', ids: { length: 4 }, capped: true },
        { folderId: 'SENT', ids: { length: 1 }, capped: false },
      ],
    },
  ])
  expect(mirror.state()).toEqual(stateOf(mailbox))
  expect((await mirror.sync(MAILBOX))[0].wasFullResync).toBe(false)
})

test('a large label is read up to the limit', async () => {
  const { gmail, mailbox, mirror } = await syncedMailbox(0, { firstSyncLimit: 700 })
  for (let n = 0; n < 1000; n++) mailbox.add({ receivedAt: new Date(n * 1000).toISOString() })
  await mirror.sync(MAILBOX)
  expect([...mirror.messages.values()].map(({ receivedAt }) => receivedAt).sort()[0]).toBe('1970-01-01T00:05:00.000Z')
  const lists = gmail.requests.filter(({ path }) => path.startsWith('/messages?labelIds=INBOX'))
  expect(lists.map(({ path }) => new URLSearchParams(path).get('maxResults'))).toEqual(['500', '200'])
})

test('an unwatched Inbox is not listed', async () => {
  const { mailbox, mirror } = await syncedMailbox(8)
  mirror.folders = ['SENT', 'Label_1']
  await mirror.sync(MAILBOX)
  expect(mirror.messages.size).toBe(2)
  mailbox.move(mailbox.add({ folder: 'archive' }), 'inbox')
  mirror.folders = []
  mirror.cursors.clear()
  await mirror.sync(MAILBOX)
  expect(mirror.state()).toEqual(stateOf(mailbox))
})

test.each<[string, Fault, unknown]>([
  ['a grant that is gone', { status: 401 }, NotSignedInError],
  ['a grant that is too narrow', { status: 403, code: 'insufficientPermissions' }, NotSignedInError],
  ['an API that is switched off', { status: 403, code: 'accessNotConfigured' }, 'Gmail 403 on'],
  ['a rate limit', { status: 403, code: 'rateLimitExceeded' }, 'Gmail 403 on'],
  ['no connection', 'no answer', 'fetch failed'],
])('%s ends the pass with its own kind of error', async (_, fault, error) => {
  const { gmail, mirror } = await syncedMailbox(1)
  gmail.fault = () => fault
  await expect(mirror.sync(MAILBOX)).rejects.toThrow(error as string)
})

test.each<Fault>(['no answer', 'answer lost', { status: 400 }, { status: 503 }])(
  'with the fault %o at any request, the next pass makes up for it',
  async (fault) => {
    const { gmail, mailbox, mirror } = await syncedMailbox(0)
    for (const isForgotten of [true, false]) {
      for (let request = 1; request <= 10; request++) {
        for (let n = 0; n < 4; n++) mailbox.add({ folder: n % 2 ? 'inbox' : 'sentitems' })
        mailbox.remove(mailbox.in('inbox')[0].id)
        mailbox.markRead(mailbox.in('inbox')[0].id)
        if (isForgotten) gmail.expireCursors()
        const start = gmail.requests.length
        gmail.fault = ({ number }) => (number === start + request ? fault : null)
        await mirror.sync(MAILBOX).catch(() => {})
        gmail.fault = () => null
        await mirror.sync(MAILBOX)
        expect(mirror.state()).toEqual(stateOf(mailbox))
      }
    }
  },
)
