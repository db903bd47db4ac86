import { expect, test } from 'vitest'
import type { MailProvider } from '#shared/views/connection.ts'
import { configuredApp, type MailboxApp, mailboxApp } from '../session/testing/mailbox-app.ts'

const PROVIDERS: readonly MailProvider[] = ['microsoft', 'google']

/** A connected mailbox with so many mails in a folder that is not synced. */
async function mailboxWithProjects(provider: MailProvider, mails: number) {
  const app = await configuredApp()
  const service = provider === 'google' ? app.gmail : app.graph
  const { id: folder } = service.mailbox.addFolder('Projects')
  let minute = 0
  const add = (subject: string) => {
    const receivedAt = new Date(Date.UTC(2026, 2, 2, 9, minute++)).toISOString()
    if (provider === 'microsoft') return app.graph.mailbox.add({ subject, folder, receivedAt })
    const id = app.gmail.mailbox.add({ subject, folder: 'archive', receivedAt })
    app.gmail.mailbox.label(id, { add: [folder] })
    return id
  }
  for (let n = 0; n < mails; n++) add(`Plan ${n}`)
  await app.ask('connectMailbox', provider)
  await app.passEnded()
  const query = { locationId: await locationOf(app, 'Projects') }
  return { app, service, folder, query, add }
}

async function locationOf(app: MailboxApp, name: string): Promise<string> {
  const locations = await app.ask('mailLocations')
  return locations.find(({ displayName }) => displayName.toLowerCase() === name.toLowerCase())?.id ?? ''
}

test.each(PROVIDERS)('a folder of a %s mailbox fills as far as it is looked at', async (provider) => {
  const { app, service, query, add } = await mailboxWithProjects(provider, 250)
  const look = async (more = {}) => {
    let page = await app.ask('hydrateMailboxPage', { ...query, ...more }, true)
    while (page.isPartial) page = await app.ask('hydrateMailboxPage', { ...query, ...more })
    return page
  }
  expect(await app.ask('mailboxCount', query)).toBe(0)
  expect(await app.ask('hydrateMailboxPage', query)).toMatchObject({ added: 50, complete: false, isPartial: true })
  expect(await look({ limit: 100 })).toMatchObject({ complete: false })
  expect(await app.ask('mailboxCount', query)).toBe(150) // a full page, and what shows that there is a next one
  expect(await app.ask('mailboxPage', { ...query, limit: 500 })).toHaveLength(150)
  await app.restart()
  expect(await look({ offset: 200 })).toMatchObject({ complete: true })
  expect(await app.ask('mailboxCount', query)).toBe(250)

  add('One more')
  const asked = service.requests.length
  expect(await look({ offset: 200 })).toMatchObject({ complete: true })
  expect(await app.ask('mailboxCount', query)).toBe(251)
  expect(service.requests.length).toBeLessThan(asked + 10)
  expect(await app.ask('preflightMailbox', query)).toBe(251)
})

test('for the oldest mail first, a list is read to its end', async () => {
  const { app, query } = await mailboxWithProjects('microsoft', 120)
  const oldest = { ...query, sort: 'date_asc', limit: 1 } as const
  while ((await app.ask('hydrateMailboxPage', oldest)).isPartial);
  expect(await app.ask('mailboxPage', oldest)).toMatchObject([{ subject: 'Plan 0' }])
})

test.each(PROVIDERS)('each visit shows a folder of a %s mailbox as it is now', async (provider) => {
  const { app, service, query, add } = await mailboxWithProjects(provider, 3)
  const subjects = async () => {
    await app.ask('hydrateMailboxPage', query, true)
    return (await app.ask('mailboxPage', query)).map(({ subject }) => subject).sort()
  }
  expect(await subjects()).toEqual(['Plan 0', 'Plan 1', 'Plan 2'])
  const [first, second] = [...service.mailbox.messages.keys()]
  service.mailbox.remove(first ?? '')
  service.mailbox.move(second ?? '', 'deleteditems')
  add('Plan 3')
  expect(await subjects()).toEqual(['Plan 2', 'Plan 3'])
})

test('whoever looks at the same list shares its page, and a page that failed comes again', async () => {
  const { app, service, query } = await mailboxWithProjects('microsoft', 3)
  const asked = service.requests.length
  const search = { ...query, search: 'plan' }
  const pages = await Promise.all([
    app.ask('hydrateMailboxPage', search),
    app.ask('hydrateMailboxPage', { ...search, search: ' plan ', read: 'unread' }),
  ])
  expect(pages.map(({ added }) => added)).toEqual([3, 3])
  expect(service.requests).toHaveLength(asked + 1)

  service.fault = () => ({ status: 400 })
  const other = { locationId: '@all' }
  await expect(app.ask('hydrateMailboxPage', other)).rejects.toThrow('400')
  service.fault = () => null
  expect(await app.ask('hydrateMailboxPage', other)).toMatchObject({ complete: true })
})

test('offline the mirror is all there is, and nothing is counted or changed by it', async () => {
  const { app, service, query } = await mailboxWithProjects('microsoft', 1)
  app.process.desktop.online = false
  const asked = service.requests.length
  expect(await app.ask('hydrateMailboxPage', query)).toEqual({ added: 0, complete: false, localCacheOnly: true })
  const target = { kind: 'query', query, confirmedCount: 0 } as const
  const refusal = 'An exact provider-backed count is unavailable offline or without remote-search access.'
  await expect(app.ask('preflightMailbox', query)).rejects.toThrow(refusal)
  await expect(app.ask('mutateMailbox', target, { kind: 'set-read', read: true })).rejects.toThrow(refusal)
  expect(service.requests).toHaveLength(asked)
})

test('a change of all that is found needs the exact number, and can be undone', async () => {
  const { app, folder, query } = await mailboxWithProjects('microsoft', 3)
  const read = { kind: 'set-read', read: true } as const
  const target = { kind: 'query', query, confirmedCount: 2 } as const
  const unread = () => app.graph.mailbox.in(folder).filter(({ isRead }) => !isRead)
  expect(await app.ask('mutateMailbox', target, read, 'g1')).toEqual({
    groupId: 'g1',
    requested: 0,
    succeeded: 0,
    failed: [],
    operationIds: [],
    countChanged: 3,
  })
  expect(unread()).toHaveLength(3)

  const { operationIds } = await app.ask('mutateMailbox', { ...target, confirmedCount: 3 }, read)
  expect(unread()).toEqual([])
  await app.ask('undoMailboxOperation', operationIds[0] ?? '')
  expect(unread()).toHaveLength(1)
})

test('unread mail that no window has shown stays unread', async () => {
  const { app, folder, query } = await mailboxWithProjects('microsoft', 1)
  await app.ask('hydrateMailboxPage', query)
  const { threadId = '', receivedAt = '' } = (await app.ask('mailboxPage', query))[0] ?? {}
  const [{ conversationId = '' } = {}] = app.graph.mailbox.in(folder)
  app.graph.mailbox.add({ subject: 'Unseen', folder, conversationId, receivedAt: '2026-03-02T10:00:00Z' })
  const unread = () => app.graph.mailbox.in(folder).flatMap(({ isRead, subject }) => (isRead ? [] : subject))

  const read = { kind: 'set-read', read: true } as const
  await app.ask(
    'mutateMailbox',
    { kind: 'query', query, confirmedCount: 1, listedAt: '2026-01-01T00:00:00.000Z' },
    read,
  )
  expect(unread()).toEqual(['Unseen', 'Plan 0'])
  const newestShown = { [threadId]: receivedAt }
  await app.ask('mutateMailbox', { kind: 'conversations', conversationIds: [threadId], newestShown }, read)
  expect(unread()).toEqual(['Unseen'])
})

test('a label is made, found, given to a conversation and shown', async () => {
  const { app, query } = await mailboxWithProjects('google', 1)
  await app.ask('hydrateMailboxPage', query)
  const { id } = await app.ask('createMailLocation', ' Harbour ')
  expect(await locationOf(app, 'harbour')).toBe(id)
  const threadId = (await app.ask('mailboxPage', query))[0]?.threadId ?? ''
  await app.ask(
    'mutateMailbox',
    { kind: 'conversations', conversationIds: [threadId] },
    { kind: 'set-labels', add: [id], remove: [query.locationId] },
  )
  const states = await app.ask('conversationLabelStates', threadId)
  expect(states).toContainEqual({ locationId: id, state: 'all' })
  expect(states).toContainEqual({ locationId: query.locationId, state: 'none' })
  expect(await app.ask('conversationLabelStates', 'unknown')).toEqual([])
})

test.each([
  ['microsoft', 'a/b', 'Enter a top-level folder or label name without slashes.'],
  ['microsoft', '  ', 'Enter a top-level folder or label name without slashes.'],
  ['microsoft', 'Projects', 'A folder named “Projects” already exists in Outlook.'],
  ['google', 'Projects', 'A label named “Projects” already exists in Gmail.'],
] as const)('a %s mailbox makes no location named "%s"', async (provider, name, refusal) => {
  const { app } = await mailboxWithProjects(provider, 0)
  await expect(app.ask('createMailLocation', name)).rejects.toThrow(refusal)
})

test.each(PROVIDERS)('a location of a %s mailbox is there, though nobody heard how it was made', async (provider) => {
  const { app, service } = await mailboxWithProjects(provider, 0)
  service.mailbox.addFolder('Elsewhere')
  await expect(app.ask('createMailLocation', 'Elsewhere')).rejects.toThrow('already exists')
  expect(await locationOf(app, 'Elsewhere')).not.toBe('')
  service.fault = ({ method }) => (method === 'POST' ? 'answer lost' : null)
  const { id } = await app.ask('createMailLocation', 'Customers')
  expect(await locationOf(app, 'Customers')).toBe(id)
  service.fault = ({ method }) => (method === 'POST' ? 'no answer' : null)
  await expect(app.ask('createMailLocation', 'Vendors')).rejects.toThrow('There is no connection')
})

test.each(PROVIDERS)('who asks a %s mailbox for its news finds a folder that was made elsewhere', async (provider) => {
  const { app, service } = await mailboxWithProjects(provider, 0)
  service.mailbox.addFolder('Elsewhere')
  await app.ask('syncNow')
  expect(await locationOf(app, 'Elsewhere')).not.toBe('')
})

test('what needs a mailbox says so', async () => {
  const app = await mailboxApp()
  expect(await app.ask('mailboxCapabilities')).toMatchObject({ send: 'unsupported', locationModel: 'folders' })
  for (const ask of ['mailLocations', 'mailboxPage', 'mailboxCount', 'hydrateMailboxPage'] as const) {
    await expect(app.ask(ask)).rejects.toThrow('Connect a mailbox before using the Inbox.')
  }
})

test('a mailbox whose grant is gone makes no location before the user signs in again', async () => {
  const { app } = await mailboxWithProjects('google', 0)
  await app.ask('disconnectOutlook')
  await expect(app.ask('createMailLocation', 'New')).rejects.toThrow('Reconnect this mailbox to create a destination.')
})

test('a window that sends nonsense changes nothing', async () => {
  const { app, query } = await mailboxWithProjects('microsoft', 1)
  await app.ask('hydrateMailboxPage', query)
  const nonsense = { sort: 'x; DROP TABLE message', limit: Number.NaN, offset: 'all', read: 7 } as never
  expect(await app.ask('mailboxPage', nonsense)).toHaveLength(1)
  expect(await app.ask('mailboxPage', { offset: 1e300 })).toEqual([])
  expect(await app.ask('hydrateMailboxPage', { search: 'plan '.repeat(50_000) })).toMatchObject({ complete: true })
  await expect(app.ask('hydrateMailboxPage', { locationId: 'nowhere' })).rejects.toThrow(
    'That folder is no longer there.',
  )
  await expect(app.ask('mutateMailbox', 'all' as never, { kind: 'set-read', read: true })).rejects.toThrow('Choose')
  const target = { kind: 'conversations', conversationIds: ['t1'] } as const
  await expect(app.ask('mutateMailbox', target, { kind: 'delete' } as never)).rejects.toThrow('does not know')
})
