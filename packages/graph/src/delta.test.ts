import { connectedSource } from '@tolvane/testkit/graph/connected-source.ts'
import type { Fault } from '@tolvane/testkit/graph/fake-graph.ts'
import type { FakeMailbox } from '@tolvane/testkit/graph/fake-mailbox.ts'
import { Mirror } from '@tolvane/testkit/mirror.ts'
import { expect, test } from 'vitest'
import { deltaPages } from './delta.ts'
import { GraphClient } from './graph-client.ts'

function stateOf(mailbox: FakeMailbox) {
  return [...mailbox.messages.values()].map(({ id, parentFolderId, isRead }) => [id, parentFolderId, isRead]).sort()
}

async function syncedMailbox(mails: number) {
  const connected = await connectedSource()
  const { mailbox, source, context } = connected
  for (let n = 0; n < mails; n++) mailbox.add({ subject: `Mail ${n}`, folder: n % 4 === 3 ? 'archive' : 'inbox' })
  const [inbox, archive] = ['inbox', 'archive'].map((name) => mailbox.wellKnown.get(name) ?? '')
  return { ...connected, inbox, archive, mirror: new Mirror(source, context) }
}

test('a first sync lists each folder whole, and a quiet one asks once', async () => {
  const { graph, mailbox, mirror, inbox, archive } = await syncedMailbox(160)
  const pages = await mirror.sync(inbox, archive)
  expect(mirror.state()).toEqual(stateOf(mailbox))
  expect(pages.map((page) => [page.scope, page.upserts.length, page.wasFullResync, !!page.cursor])).toEqual([
    [inbox, 50, true, false],
    [inbox, 50, true, false],
    [inbox, 20, true, true],
    [archive, 40, true, true],
  ])
  expect(pages.map((page) => page.snapshot?.[0].ids.length)).toEqual([undefined, undefined, 120, 40])

  graph.requests.length = 0
  const quiet = await mirror.sync(inbox)
  expect(quiet).toMatchObject([{ upserts: [], removed: [], wasFullResync: false, cursor: expect.any(String) }])
  expect(graph.requests).toHaveLength(1)
})

test('an empty folder still gets its cursor', async () => {
  const { mirror, inbox } = await syncedMailbox(0)
  expect(await mirror.sync(inbox)).toMatchObject([
    { upserts: [], cursor: expect.any(String), snapshot: [{ folderId: inbox, ids: [], capped: false }] },
  ])
})

test('what happens elsewhere arrives, and a moved mail stays whichever folder tells first', async () => {
  const { mailbox, mirror, inbox, archive } = await syncedMailbox(8)
  await mirror.sync(inbox, archive)
  const [read, gone, out] = mailbox.in('inbox')
  const [back] = mailbox.in('archive')
  mailbox.markRead(read.id)
  mailbox.remove(gone.id)
  mailbox.move(out.id, 'archive')
  mailbox.move(back.id, 'inbox')
  mailbox.add({ subject: 'New' })
  const pages = await mirror.sync(inbox, archive)
  expect(mirror.state()).toEqual(stateOf(mailbox))
  expect(pages[0].removed).toEqual([gone, out].map(({ id }) => ({ id, folderId: inbox })))
})

test('an expired cursor lists the folder again and finds what left meanwhile', async () => {
  const { graph, mailbox, mirror, inbox } = await syncedMailbox(4)
  await mirror.sync(inbox)
  mailbox.remove(mailbox.in('inbox')[0].id)
  graph.expireCursors()
  const pages = await mirror.sync(inbox)
  expect(pages).toMatchObject([{ wasFullResync: true, upserts: [{}, {}], snapshot: [{ ids: { length: 2 } }] }])
  expect(mirror.messages.size).toBe(2)
  expect((await mirror.sync(inbox))[0].wasFullResync).toBe(false)
})

test('a folder that was deleted at the provider keeps no other waiting', async () => {
  const { mailbox, mirror, inbox } = await syncedMailbox(1)
  const { id } = mailbox.addFolder('Project')
  await mirror.sync(id, inbox)
  mailbox.folders.delete(id)
  mailbox.add({ subject: 'New' })
  expect(await mirror.sync(id, inbox)).toMatchObject([{ scope: inbox, upserts: [{ subject: 'New' }] }])
})

test.each([
  { status: 410, code: 'ErrorMailboxMoved' },
  { status: 404, code: 'MailboxNotEnabledForRESTAPI' },
])('%o is no reason to list everything again, or to pass the folder over', async (refusal) => {
  const { graph, mirror, inbox } = await syncedMailbox(1)
  await mirror.sync(inbox)
  graph.fault = () => refusal
  await expect(mirror.sync(inbox)).rejects.toMatchObject(refusal)
})

test.each<Fault>(['no answer', 'answer lost', { status: 400 }, { status: 503 }])(
  'with the fault %o at any request, the next pass makes up for it',
  async (fault) => {
    const { graph, mailbox, mirror, inbox, archive } = await syncedMailbox(0)
    for (let request = 1; request <= 6; request++) {
      for (let n = 0; n < 60; n++) mailbox.add({ folder: n % 2 ? 'inbox' : 'archive' })
      mailbox.remove(mailbox.in('inbox')[0].id)
      mailbox.move(mailbox.in('inbox')[0].id, 'archive')
      graph.expireCursors()
      const start = graph.requests.length
      graph.fault = ({ number }) => (number === start + request ? fault : null)
      await mirror.sync(inbox, archive).catch(() => {})
      await mirror.sync(inbox, archive)
      expect(mirror.state()).toEqual(stateOf(mailbox))
    }
  },
)

test('a folder may be of any size, but a listing that brings nothing new ends', async () => {
  let asked = 0
  const client = new GraphClient({
    token: async () => 'token',
    fetch: async () => {
      const id = String(Math.min(++asked, 2500)) // from here on the same message again and again
      return Response.json({ value: [{ id }], '@odata.nextLink': `https://graph.example/${asked}` })
    },
  })
  const walk = async () => {
    for await (const _ of deltaPages(client, { folderId: 'inbox' }));
  }
  await expect(walk()).rejects.toThrow(
    'Delta sync for folder inbox exceeded 2000 pages. Refusing to continue rather than loop indefinitely.',
  )
  expect(asked).toBe(2500 + 2001)
})
