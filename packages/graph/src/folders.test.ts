import { connectedSource } from '@tolvane/testkit/graph/connected-source.ts'
import { expect, onTestFinished, test, vi } from 'vitest'

function watchWarnings() {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  onTestFinished(() => warn.mockRestore())
  return warn
}

test('the watched folders are found whatever the mailbox calls them', async () => {
  const { source, mailbox } = await connectedSource()
  const names = { inbox: 'Posteingang', sentitems: 'Gesendete Elemente', archive: 'Archiv' }
  for (const [role, name] of Object.entries(names)) Object.assign(mailbox.folder(role) ?? {}, { displayName: name })
  mailbox.addFolder('')
  const folders = await source.listFolders()
  expect(folders).toHaveLength(8)
  expect(folders.filter((folder) => folder.watched).map((folder) => [folder.displayName, folder.wellKnown])).toEqual([
    ['Posteingang', 'inbox'],
    ['Gesendete Elemente', 'sentitems'],
    ['Archiv', 'archive'],
  ])
  expect(folders.at(-1)).toMatchObject({ displayName: '(unnamed)', watched: false })
})

test('all folders are listed, and the last may be the Inbox', async () => {
  const { source, mailbox } = await connectedSource()
  for (let n = 0; n < 250; n++) mailbox.addFolder(`Project ${n}`)
  const inbox = mailbox.folder('inbox')
  mailbox.folders.delete(inbox?.id ?? '')
  if (inbox) mailbox.folders.set(inbox.id, inbox) // now the last one
  const folders = await source.listFolders()
  expect(folders).toHaveLength(257)
  expect(folders).toContainEqual({ id: inbox?.id, displayName: 'Inbox', wellKnown: 'inbox', watched: true })
})

test('a mailbox without an Archive, or one that refuses to tell, watches the others', async () => {
  const { source, graph, mailbox } = await connectedSource()
  const warn = watchWarnings()
  const watched = async () => (await source.listFolders()).filter((folder) => folder.watched).length
  mailbox.wellKnown.delete('archive')
  expect(await watched()).toBe(2)
  expect(warn).not.toHaveBeenCalled()
  graph.fault = ({ path }) => (path.includes('/archive') ? { status: 403 } : null)
  expect(await watched()).toBe(2)
  expect(warn.mock.calls).toEqual([['[graph] could not resolve the archive folder:', expect.any(Error)]])
})

test('an Inbox that cannot be asked for is not taken for a folder to ignore', async () => {
  const { source, graph } = await connectedSource()
  for (const fault of [
    'no answer',
    { status: 503 },
    { status: 403 },
    { status: 404, code: 'ErrorItemNotFound' },
  ] as const) {
    graph.fault = ({ path }) => (path.includes('/inbox') ? fault : null)
    await expect(source.listFolders()).rejects.toThrow()
  }
})

test('an account without a mailbox says what to do', async () => {
  const { source, graph } = await connectedSource()
  graph.fault = () => ({ status: 404, code: 'MailboxNotEnabledForRESTAPI' })
  await expect(source.listFolders()).rejects.toThrow(
    'This Microsoft account has no mailbox online. Sign in with the account that your mail belongs to.',
  )
})

test('the location tree has every parent before its children', async () => {
  const { source, mailbox } = await connectedSource()
  const customers = mailbox.addFolder('Customers')
  const north = mailbox.addFolder('North', customers.id)
  mailbox.addFolder('Oslo', north.id)
  mailbox.addFolder('Later')
  mailbox.deleteFolder(mailbox.addFolder('Thrown away').id)
  const locations = await source.listLocations()
  const { remoteId: _, ...inbox } = locations[0]
  expect(inbox).toEqual({ displayName: 'Inbox', kind: 'folder', systemRole: 'inbox', watched: true, canMoveTo: true })
  expect(locations.slice(-4).map((location) => [location.displayName, location.parentRemoteId])).toEqual([
    ['Customers', undefined],
    ['North', customers.id],
    ['Oslo', north.id],
    ['Later', undefined],
  ])
  const noTargets = locations.filter((location) => !location.canMoveTo).map((location) => location.systemRole)
  expect(noTargets).toEqual(['sentitems', 'drafts', 'deleteditems', 'junkemail', 'outbox'])
})

test('a new folder has a plain name of its own', async () => {
  const { source, graph, mailbox } = await connectedSource()
  const created = await source.createLocation('  Invoices ')
  expect(created).toMatchObject({ displayName: 'Invoices', kind: 'folder', watched: false, canMoveTo: true })
  expect(mailbox.folder(created.remoteId)?.displayName).toBe('Invoices')
  await expect(source.createLocation('invoices')).rejects.toMatchObject({ status: 409, code: 'ErrorFolderExists' })
  const { length } = graph.requests
  for (const name of [' ', 'a\nb']) {
    await expect(source.createLocation(name)).rejects.toThrow('Folder name is required.')
  }
  expect(graph.requests).toHaveLength(length)
})
