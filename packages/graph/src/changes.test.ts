import { connectedSource } from '@tolvane/testkit/graph/connected-source.ts'
import type { Fault } from '@tolvane/testkit/graph/fake-graph.ts'
import { BOTH_WAYS, type DisputedHabits, type FakeMailbox } from '@tolvane/testkit/graph/fake-mailbox.ts'
import { Mirror } from '@tolvane/testkit/mirror.ts'
import { describe, expect, test } from 'vitest'
import { GRAPH_BASE, GraphClient } from './graph-client.ts'
import { GraphMailSource } from './graph-mail-source.ts'

const stateOf = (mailbox: FakeMailbox, ...folders: string[]) =>
  folders
    .flatMap((folder) => mailbox.in(folder))
    .map(({ id, parentFolderId, isRead }) => [id, parentFolderId, isRead])
    .sort()

async function syncedMailbox(mails: number, habits: Partial<DisputedHabits> = {}) {
  const connected = await connectedSource()
  const { mailbox, source, context } = connected
  Object.assign(mailbox.habits, habits)
  for (let n = 0; n < mails; n++) mailbox.add({ subject: `Mail ${n}`, folder: n % 4 === 3 ? 'archive' : 'inbox' })
  const [inbox = '', archive = ''] = ['inbox', 'archive'].map((name) => mailbox.wellKnown.get(name))
  return { ...connected, inbox, archive, mirror: new Mirror(source, context) }
}

test('a first sync lists each folder whole, and a quiet one costs next to nothing', async () => {
  const { graph, mailbox, mirror, inbox, archive } = await syncedMailbox(160)
  const pages = await mirror.sync(inbox, archive)
  expect(mirror.state()).toEqual(stateOf(mailbox, 'inbox', 'archive'))
  expect(pages.flatMap(({ upserts }) => upserts)).toHaveLength(160) // though the service repeats some
  expect(pages.every(({ wasFullResync }) => wasFullResync)).toBe(true)
  const snapshots = pages.flatMap(({ snapshot = [] }) => snapshot)
  expect(snapshots.map(({ folderId, ids }) => [folderId, ids.length])).toEqual([
    [inbox, 120],
    [archive, 40],
  ])

  graph.requests.length = 0
  const quiet = await mirror.sync(inbox)
  expect(quiet).toMatchObject([{ upserts: [], removed: [], wasFullResync: false, cursor: expect.any(String) }])
  expect(graph.requests).toHaveLength(2) // the folder, and what changed elsewhere
})

test.each(['nothing', 'receivedDateTime+ge', '?$select=id,parentFolderId', '/msgfolderroot', '/me/'])(
  'the latest of what rules have filed after mail in the Inbox comes with a first sync, or after Outlook refused %s',
  async (refused) => {
    const { graph, mailbox, mirror, inbox } = await syncedMailbox(0)
    const reports = mailbox.addFolder('Reports').id
    for (let minute = 0; minute <= 40; minute++) {
      const folder = minute === 0 ? 'inbox' : minute <= 30 ? reports : 'deleteditems'
      const receivedAt = new Date(Date.UTC(2026, 1, 20, 9, minute)).toISOString()
      mailbox.add({ id: String(minute), conversationId: 'reports', folder, receivedAt })
    }
    graph.fault = ({ path }) => (path.includes(refused) ? { status: 500 } : null)
    const isOutage = refused === '/me/'
    await mirror.sync(inbox).catch((error) => expect([isOutage, error.status]).toEqual([true, 500]))
    expect(mirror.messages.has('0')).toBe(!isOutage)
    graph.fault = () => null
    if (refused !== 'nothing') await mirror.sync(inbox)
    const latest = [0, 21, 22, 23, 24, 25, 26, 27, 28, 29, 30].map(String)
    expect([...mirror.messages.keys()].toSorted()).toEqual(latest)
  },
)

test('an empty folder still gets its cursor', async () => {
  const { mirror, inbox } = await syncedMailbox(0)
  expect(await mirror.sync(inbox)).toMatchObject([
    { upserts: [], cursor: expect.any(String), snapshot: [{ folderId: inbox, ids: [] }] },
  ])
})

describe.each(BOTH_WAYS)('%o', (habits) => {
  test('what happens in another program arrives, and nothing that lives is lost', async () => {
    const { mailbox, mirror, inbox, archive } = await syncedMailbox(16, habits)
    const { id: projects } = mailbox.addFolder('Projects')
    await mirror.sync(inbox, archive)
    const [read, gone, out, filed, binned, junk, returned] = mailbox.in('inbox').map(({ id }) => id) as [
      string,
      ...string[],
    ]
    const [back = '', archived = ''] = mailbox.in('archive').map(({ id }) => id)
    const { bodyText: _, bodyRich: __, ...envelope } = mirror.messages.get(read) ?? {}
    mailbox.markRead(read)
    mailbox.remove(gone ?? '')
    mailbox.move(out ?? '', 'archive')
    const lastingId = mailbox.move(filed ?? '', projects)
    mailbox.move(binned ?? '', 'deleteditems')
    mailbox.move(junk ?? '', 'junkemail')
    mailbox.move(mailbox.move(returned ?? '', 'deleteditems'), 'inbox')
    mailbox.move(back, 'inbox')
    mailbox.remove(mailbox.move(archived, projects))
    mailbox.add({ subject: 'New' })
    mailbox.add({ subject: 'Of another folder', folder: projects })
    await mirror.sync(inbox, archive)

    // With its old name, the mirror also knows that the filed mail is one of its own.
    const isFollowed = lastingId === filed
    const expected = stateOf(mailbox, 'inbox', 'archive')
    if (isFollowed) expected.push([lastingId, projects, false])
    expect(mirror.state()).toEqual(expected.sort())
    expect(mirror.messages.get(read)).toEqual({ ...envelope, isRead: true }) // the text is not sent again

    mailbox.markRead(lastingId)
    await mirror.sync(inbox, archive)
    expect(mirror.messages.get(lastingId)?.isRead).toBe(isFollowed || undefined)
    mailbox.move(lastingId, 'deleteditems')
    await mirror.sync(inbox, archive)
    expect(mirror.messages.has(lastingId)).toBe(false)
  })
})

test('a read mark set during a first sync arrives with it, also on a message that was told before', async () => {
  const { graph, mailbox, mirror, inbox } = await syncedMailbox(60, { keepsEtagOfMarks: true })
  const { id: projects } = mailbox.addFolder('Projects')
  const start = graph.requests.length
  graph.fault = ({ number }) => {
    if (number === start + 3) for (const { id } of mailbox.in('inbox')) mailbox.markRead(id)
    return null
  }
  await mirror.sync(inbox)
  expect(mirror.state()).toEqual(stateOf(mailbox, 'inbox'))

  const [filed = ''] = mailbox.in('inbox').map(({ id }) => id)
  mailbox.move(filed, projects)
  for (const isRead of [false, true]) {
    await mirror.sync(inbox)
    mailbox.markRead(filed, isRead)
    await mirror.sync(inbox)
    expect(mirror.messages.get(filed)?.isRead).toBe(isRead)
  }
})

test('an expired cursor lists the folder again and finds what left meanwhile', async () => {
  const { graph, mailbox, mirror, inbox } = await syncedMailbox(4)
  await mirror.sync(inbox)
  mailbox.remove(mailbox.in('inbox')[0]?.id ?? '')
  graph.expireCursors()
  const pages = await mirror.sync(inbox)
  expect(pages[0]).toMatchObject({ wasFullResync: true, upserts: [{}, {}], snapshot: [{ ids: { length: 2 } }] })
  expect(mirror.messages.size).toBe(2)
  expect((await mirror.sync(inbox))[0]?.wasFullResync).toBe(false)
})

test.each([
  { status: 410, code: 'ErrorGone' },
  { status: 400, code: 'BadRequest' },
])('a cursor that is refused with %o lists the folder again', async (refusal) => {
  const { graph, mailbox, mirror, inbox } = await syncedMailbox(4)
  await mirror.sync(inbox)
  mailbox.remove(mailbox.in('inbox')[0]?.id ?? '')
  graph.fault = ({ path }) => (path.includes('deltatoken') ? refusal : null)
  expect((await mirror.sync(inbox))[0]).toMatchObject({ wasFullResync: true, snapshot: [{ ids: { length: 2 } }] })
  expect(mirror.state()).toEqual(stateOf(mailbox, 'inbox'))
})

test.each([400, 403, 404, 503])(
  'whoever answers %i to what changed elsewhere still gets new mail here',
  async (status) => {
    const { graph, mailbox, mirror, inbox } = await syncedMailbox(4)
    graph.fault = ({ path }) => (path.includes('lastModifiedDateTime') ? { status } : null)
    for (let pass = 0; pass < 2; pass++) {
      mailbox.add({ subject: 'New' })
      await mirror.sync(inbox)
      expect(mirror.state()).toEqual(stateOf(mailbox, 'inbox'))
    }
  },
)

test('a link that expires in the middle of a long listing costs no mail twice', async () => {
  const { graph, mailbox, mirror, inbox } = await syncedMailbox(300)
  graph.fault = ({ number }) => {
    if (number === 4) graph.expireCursors()
    return null
  }
  const pages = await mirror.sync(inbox)
  expect(mirror.state()).toEqual(stateOf(mailbox, 'inbox'))
  expect(pages.flatMap(({ upserts }) => upserts)).toHaveLength(225)
  expect(pages.at(-1)?.snapshot?.[0]?.ids).toHaveLength(225)
})

test.each<[Fault, string]>([
  ['no answer', 'fetch failed'],
  [{ status: 500 }, 'Graph 500'],
])(
  'a first listing that was cut off by %o goes on where it was, and still tells what is gone',
  async (fault, failure) => {
    const { graph, mailbox, mirror, inbox } = await syncedMailbox(300)
    graph.fault = ({ number }) => (number > 5 ? fault : null)
    await expect(mirror.sync(inbox)).rejects.toThrow(failure)
    const before = mirror.messages.size
    expect(before).toBeGreaterThan(100)
    graph.fault = () => null
    mailbox.remove([...mirror.messages.keys()][0] ?? '')
    graph.requests.length = 0
    const pages = await mirror.sync(inbox)
    expect(graph.requests.length).toBeLessThan(15) // a page at a time, not a mail
    expect(pages.flatMap(({ upserts }) => upserts).length).toBeLessThan(before)
    expect(mirror.state()).toEqual(stateOf(mailbox, 'inbox'))
  },
)

test('after days away on a line that breaks again and again, all that changed is read in the end', async () => {
  const { graph, mailbox, clock, source, context, inbox } = await syncedMailbox(1)
  const mirror = new Mirror(source, { ...context, isKnownConversation: () => true })
  const { id: projects } = mailbox.addFolder('Projects')
  await mirror.sync(inbox)
  const filed = mailbox.add({ subject: 'Filed by a rule, and read days later', folder: projects })
  for (let n = 0; n < 300; n++) {
    await new Promise<void>((resume) => clock.after(600_000, resume))
    mailbox.add({ subject: 'New' })
  }
  mailbox.markRead(filed)
  graph.fault = ({ path }) => (path.includes('lastModifiedDateTime') ? 'no answer' : null)
  await expect(mirror.sync(inbox)).rejects.toThrow('fetch failed') // after the Inbox was read

  let left = 0
  let failures = 0
  graph.fault = ({ path }) => (path.startsWith('/me/messages/') && left-- === 0 ? 'no answer' : null)
  do {
    left = 90 - failures // at another mail each time
    expect(failures).toBeLessThan(10)
  } while (!(await mirror.sync(inbox).catch(() => void failures++)))
  expect(mirror.state()).toEqual(stateOf(mailbox, 'inbox', projects))
})

test('a mail that can not be read whole holds up nobody, and is asked for again', async () => {
  const { graph, mailbox, source, context, mirror, inbox } = await syncedMailbox(3)
  const id = mailbox.add({ attachments: [{ name: 'broken.pdf', content: 'x' }] })
  graph.fault = ({ path }) => (path.includes('/attachments') ? { status: 503 } : null)
  expect((await mirror.sync(inbox)).flatMap(({ unread = [] }) => unread)).toEqual([id])
  expect(mirror.state()).toEqual(stateOf(mailbox, 'inbox'))
  const known = { ...context, hasText: () => true }
  await expect(source.fetchMessages([id], known)).rejects.toThrow('Outlook did not give the whole message.')
  graph.fault = () => null
  expect(await source.fetchMessages([id], known)).toMatchObject([{ attachments: [{ filename: 'broken.pdf' }] }])
})

test.each<Fault>([
  { status: 400, code: 'ErrorInvalidRecipients' },
  { status: 403, page: '<h1>Blocked</h1>' },
  { status: 200, page: '<h1>Being checked</h1>' },
])('mails that are answered with %o keep no other away, and come when they can', async (refusal) => {
  const { graph, mailbox, mirror, inbox } = await syncedMailbox(0)
  const ids = Array.from({ length: 10 }, () => mailbox.add({}))
  await mirror.sync(inbox)
  const isRefused = (path: string) => ids.some((id) => path.startsWith(`/me/messages/${encodeURIComponent(id)}`))
  graph.fault = ({ path }) => (isRefused(path) ? refusal : null)
  for (const id of ids) mailbox.markRead(id)
  mailbox.add({ subject: 'New' })
  await mirror.sync(inbox)
  expect([...mirror.messages.values()].map(({ subject, isRead }) => [subject, isRead])).toEqual([
    ...ids.map(() => ['Hello', false]),
    ['New', false],
  ])
  graph.fault = () => null
  await mirror.sync(inbox)
  expect(mirror.state()).toEqual(stateOf(mailbox, 'inbox'))
})

test.each([500, 400])(
  'mails damaged with %i keep away neither those behind them nor what happens later',
  async (status) => {
    const { graph, mailbox, source, mirror, inbox } = await syncedMailbox(240)
    for (const { id } of mailbox.in('inbox').slice(100, 110)) mailbox.damaged.set(id, status)
    const sound = () => stateOf(mailbox, 'inbox').filter(([id]) => !mailbox.damaged.has(String(id)))
    await expect(mirror.sync(inbox)).rejects.toMatchObject({ status })
    expect(source.isListing(mirror.cursors.get(inbox))).toBe(true)
    await mirror.sync(inbox)
    expect(mirror.state()).toEqual(sound())
    expect(source.isListing(mirror.cursors.get(inbox))).toBe(false)

    const [read = '', gone = '', filed = ''] = mailbox.in('inbox').map(({ id }) => id)
    mailbox.markRead(read)
    mailbox.remove(gone)
    mailbox.move(filed, 'deleteditems')
    mailbox.add({ subject: 'New' })
    const pages = await mirror.sync(inbox)
    expect(mirror.state()).toEqual(sound())
    expect(pages.some(({ wasFullResync }) => wasFullResync)).toBe(false)

    graph.requests.length = 0
    await mirror.sync(inbox)
    const isList = (path: string) => path.includes('/messages?$top=1000&$select=id')
    expect(graph.requests.filter(({ path }) => isList(path))).toEqual([])

    mailbox.damaged.clear()
    for (let pass = 0; pass < 2; pass++) await mirror.sync(inbox)
    expect(mirror.state()).toEqual(stateOf(mailbox, 'inbox'))
    graph.requests.length = 0
    await mirror.sync(inbox)
    expect(graph.requests).toHaveLength(2) // the feed leads on as ever
  },
)

test('behind a damaged mail, what failed passes have given up is still told as unread', async () => {
  const { graph, mailbox, mirror, inbox } = await syncedMailbox(4)
  const [damaged = '', first = '', second = ''] = mailbox.in('inbox').map(({ id }) => id)
  mailbox.damaged.set(damaged, 500)
  await expect(mirror.sync(inbox)).rejects.toMatchObject({ status: 500 })
  for (const unanswered of [[first], [first, second]]) {
    const isUnanswered = (path: string) => unanswered.some((id) => path.includes(`/messages/${encodeURIComponent(id)}`))
    graph.fault = ({ path }) => (isUnanswered(path) ? 'no answer' : null)
    await expect(mirror.sync(inbox)).rejects.toThrow('fetch failed')
  }
  graph.fault = () => null
  const pages = await mirror.sync(inbox)
  expect(pages.flatMap(({ unread = [] }) => unread).toSorted()).toEqual([damaged, first].toSorted())
})

test.each<Fault>([
  { status: 403, code: 'ErrorAccessDenied' },
  { status: 500 },
  { status: 503, retryAfter: '30' },
  { status: 504 },
  { status: 200, page: '<h1>Blocked</h1>' },
])('a feed that is answered with %o for good keeps no new mail away, be it its own', async (refusal) => {
  const { graph, mailbox, mirror, inbox, archive } = await syncedMailbox(4)
  await mirror.sync(archive, inbox)
  graph.fault = ({ path }) => (path.includes(`${encodeURIComponent(archive)}/messages/delta`) ? refusal : null)
  for (let pass = 0; pass < 2; pass++) {
    for (const folder of ['inbox', 'archive']) {
      mailbox.remove(mailbox.in(folder)[0]?.id ?? '')
      mailbox.add({ subject: 'New', folder }) // so that the folder holds as many as before
    }
    await mirror.sync(archive, inbox)
    expect(mirror.state()).toEqual(stateOf(mailbox, 'inbox', 'archive'))
  }
})

test('a first listing that is refused is a failure until it has come to its end', async () => {
  const { graph, mailbox, source, mirror, inbox, archive } = await syncedMailbox(4)
  const refusal = { status: 500 }
  for (const refused of [[archive, inbox], [archive]]) {
    graph.fault = ({ path }) => (refused.some((id) => path.includes(encodeURIComponent(id))) ? refusal : null)
    for (let pass = 0; pass < 3; pass++) await expect(mirror.sync(archive, inbox)).rejects.toMatchObject(refusal)
  }
  expect(mirror.state()).toEqual(stateOf(mailbox, 'inbox'))
  expect(source.isListing(mirror.cursors.get(archive))).toBe(true)

  graph.fault = () => null
  await mirror.sync(archive, inbox)
  expect(mirror.state()).toEqual(stateOf(mailbox, 'inbox', 'archive'))
  expect(source.isListing(mirror.cursors.get(archive))).toBe(false)
})

test('a large folder without a feed is read in parts, so that new mail need not wait', async () => {
  const { graph, mailbox, mirror, clock, inbox, archive } = await syncedMailbox(0)
  for (let n = 0; n < 1040; n++) mailbox.add({})
  await new Promise<void>((resume) => clock.after(1000, resume))
  mailbox.add({ folder: 'archive' })
  const refusal = { status: 500 }
  graph.fault = ({ path }) => (path.includes(`${encodeURIComponent(inbox)}/messages/delta`) ? refusal : null)
  await expect(mirror.sync(inbox, archive)).rejects.toMatchObject(refusal)
  expect(graph.requests.length).toBeLessThan(15) // the feed may only have paused

  mailbox.add({ folder: 'archive' })
  await expect(mirror.sync(inbox, archive)).rejects.toMatchObject(refusal)
  expect(mirror.messages.size).toBe(1002)
  await mirror.sync(inbox, archive)
  expect(mirror.state()).toEqual(stateOf(mailbox, 'inbox', 'archive'))
})

test('nobody waits twice for what stays refused', async () => {
  const { graph, mailbox, mirror, clock, inbox, archive } = await syncedMailbox(40)
  await mirror.sync(archive, inbox)
  const refusal = { status: 503, retryAfter: '120' }
  graph.fault = ({ path }) => (path.includes('/delta') ? refusal : null)
  for (const { id } of mailbox.in('inbox').slice(0, 10)) {
    mailbox.markRead(id)
    mailbox.damaged.set(id, 500)
  }
  await mirror.sync(archive, inbox)
  clock.waits.length = 0
  mailbox.add({ subject: 'New' })
  await mirror.sync(archive, inbox)
  expect(clock.waits).toEqual([])
  expect([...mirror.messages.values()].at(-1)?.subject).toBe('New')
})

test('a feed that brings nothing new for ever keeps no other waiting', async () => {
  const { graph, mailbox, clock, context, inbox, archive } = await syncedMailbox(8)
  let pages = 0
  const fetch: typeof globalThis.fetch = async (input, init) => {
    const feed = `${GRAPH_BASE}/me/mailFolders/${encodeURIComponent(archive)}/messages/delta`
    if (!String(input).startsWith(feed)) return graph.fetch(input, init)
    return Response.json({ value: [], '@odata.nextLink': `${feed}?$skiptoken=${++pages}` })
  }
  const client = new GraphClient({ token: async () => graph.identity.accessToken(), fetch, clock })
  const mirror = new Mirror(new GraphMailSource(client), context)
  await expect(mirror.sync(archive, inbox)).rejects.toThrow('exceeded 2000 pages')
  expect(mirror.state()).toEqual(stateOf(mailbox, 'inbox'))
  await mirror.sync(archive, inbox)
  expect(mirror.state()).toEqual(stateOf(mailbox, 'inbox', 'archive'))
})

test.each<[Fault, object]>([
  ['no answer', { message: 'fetch failed' }],
  [{ status: 401, code: 'InvalidAuthenticationToken' }, { name: 'NotSignedInError' }],
  [{ status: 429 }, { status: 429 }],
])('after %o no further folder is asked for', async (fault, failure) => {
  const { graph, mirror, inbox, archive } = await syncedMailbox(4)
  await mirror.sync(archive, inbox)
  graph.requests.length = 0
  graph.fault = () => fault
  await expect(mirror.sync(archive, inbox)).rejects.toMatchObject(failure)
  expect(graph.requests.filter(({ path }) => path.includes(encodeURIComponent(inbox)))).toEqual([])
})

test('a feed that never ends is left for the next pass, and new mail arrives all the same', async () => {
  const { graph, mailbox, mirror, inbox } = await syncedMailbox(100)
  graph.hasEndlessLinks = true
  for (let pass = 0; pass < 3; pass++) {
    await mirror.sync(inbox)
    expect(mirror.state()).toEqual(stateOf(mailbox, 'inbox'))
    mailbox.markRead(mailbox.add({ subject: 'New' }))
  }
})

test.each(BOTH_WAYS)('a folder that was deleted at the provider keeps no other waiting: %o', async (habits) => {
  const { mailbox, mirror, inbox } = await syncedMailbox(1, habits)
  const { id } = mailbox.addFolder('Project')
  await mirror.sync(id, inbox)
  mailbox.folders.delete(id)
  mailbox.add({ subject: 'New' })
  expect((await mirror.sync(id, inbox))[0]).toMatchObject({ scope: inbox, upserts: [{ subject: 'New' }] })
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
    for (let request = 1; request <= 8; request++) {
      for (let n = 0; n < 60; n++) mailbox.add({ folder: n % 2 ? 'inbox' : 'archive' })
      const [gone, moved] = mailbox.in('inbox').map(({ id }) => id)
      mailbox.remove(gone ?? '')
      mailbox.move(moved ?? '', 'archive')
      if (request % 2 === 0) graph.expireCursors()
      const start = graph.requests.length
      graph.fault = ({ number }) => (number === start + request ? fault : null)
      await mirror.sync(inbox, archive).catch(() => {})
      graph.fault = () => null
      await mirror.sync(inbox, archive)
      expect(mirror.state()).toEqual(stateOf(mailbox, 'inbox', 'archive'))
    }
  },
)
