import { connectedSource } from '@tolvane/testkit/gmail/connected-source.ts'
import { expect, test } from 'vitest'

test('a mailbox is synced by Inbox and Sent, which needs no asking', async () => {
  const { gmail, source } = await connectedSource()
  expect(await source.listFolders()).toEqual([
    { id: 'INBOX', displayName: 'Inbox', wellKnown: 'inbox', watched: true },
    { id: 'SENT', displayName: 'Sent', wellKnown: 'sentitems', watched: true },
  ])
  expect(gmail.requests).toEqual([])
})

test('the label tree is read out of the names', async () => {
  const { mailbox, source } = await connectedSource()
  const customers = mailbox.addFolder('Customers')
  const north = mailbox.addFolder('North', customers.id)
  mailbox.addFolder('Oslo', north.id)
  mailbox.addFolder('Nowhere/Lost')
  const locations = await source.listLocations()
  expect(locations[0]).toEqual({
    remoteId: 'INBOX',
    displayName: 'INBOX',
    kind: 'label',
    systemRole: 'inbox',
    watched: true,
    canMoveTo: true,
  })
  expect(locations.slice(-4).map((location) => [location.displayName, location.parentRemoteId])).toEqual([
    ['Customers', undefined],
    ['Customers/North', customers.id],
    ['Customers/North/Oslo', north.id],
    ['Nowhere/Lost', undefined],
  ])
  const targets = locations.filter((location) => location.canMoveTo).map((location) => location.remoteId)
  expect(targets).toEqual(['INBOX', ...locations.slice(-4).map((location) => location.remoteId)])
  for (const mark of ['CHAT', 'UNREAD']) expect(locations.map(({ remoteId }) => remoteId)).not.toContain(mark)
  expect(locations.flatMap((location) => location.systemRole ?? [])).toEqual([
    'inbox',
    'sentitems',
    'drafts',
    'junkemail',
    'deleteditems',
  ])
})

test('a new label has a plain name of its own', async () => {
  const { source, gmail, mailbox } = await connectedSource()
  const created = await source.createLocation('  Invoices ')
  expect(created).toMatchObject({ displayName: 'Invoices', kind: 'label', watched: false, canMoveTo: true })
  expect(mailbox.labels.get(created.remoteId)?.name).toBe('Invoices')
  await expect(source.createLocation('invoices')).rejects.toMatchObject({ status: 409 })
  await expect(source.createLocation('Drafts')).rejects.toMatchObject({ status: 400 })
  const { length } = gmail.requests
  for (const name of [' ', 'a/b', 'a\nb']) {
    await expect(source.createLocation(name)).rejects.toThrow('Create a top-level label with a simple name.')
  }
  expect(gmail.requests).toHaveLength(length)
})
