/*
 * Checks how storePlaces brings the stored folders and labels in line with what a provider lists.
 * The tests discover places in a new store, mostly let mail arrive in them, and then discover
 * again with some left out. What becomes of a missing place depends on whether it is a folder or a
 * label, whether it still holds mail, and whether it was known before the listing.
 */
import { emptyMailbox, receive } from '@tolvane/testkit/mail/received-mail.ts'
import { beforeEach, expect, test } from 'vitest'
import type { Db } from '../../db/store.ts'
import type { ProviderLocation } from '../../mail-source.ts'
import { MailMirror } from '../mail/mail-mirror.ts'
import { MailRechecks } from '../mail/mail-rechecks.ts'
import { AccountRepo } from './accounts.ts'
import { storePlaces } from './discovered-places.ts'
import { MailboxRepo } from './mailbox.ts'

const ACCOUNT = 'account-1'

let db: Db
let accounts: AccountRepo

beforeEach(() => {
  db = emptyMailbox()
  accounts = new AccountRepo(db)
})

const place = (remoteId: string, more: Partial<ProviderLocation> = {}): ProviderLocation => ({
  remoteId,
  displayName: remoteId,
  kind: 'folder',
  watched: false,
  canMoveTo: true,
  ...more,
})

/** The mailbox lists these, and had been listed before. */
function discover(locations: readonly ProviderLocation[], knownBefore = places().map(({ id }) => id)): void {
  // Labels go into the locations alone. A folder's id is its remoteId here, and storePlaces needs
  // the two to be equal: it looks up deleted folders by their remote ids among the locations.
  const folders = locations.filter(({ kind }) => kind === 'folder')
  const found = folders.map(({ remoteId, displayName, watched }) => ({ id: remoteId, displayName, watched }))
  storePlaces(db, ACCOUNT, { folders: found, locations }, knownBefore)
}

const places = () => new MailboxRepo(db).locations(ACCOUNT)
const names = () => places().map(({ displayName, systemRole }) => [displayName, systemRole])

test('a folder that is gone takes its mail with it, and its parent may be listed after it', () => {
  discover([place('Offers', { parentRemoteId: 'Clients' }), place('Clients')])
  expect(places().find(({ remoteId }) => remoteId === 'Offers')?.parentId).toBe(places()[0]?.id)
  accounts.setWatched('Offers', true)
  accounts.saveDeltaLink('Offers', 'cursor')
  receive(db, { id: 'm1', providerMessageId: 'm1', threadId: 't1', folderId: 'Offers', locationIds: ['Offers'] })

  // Offers is known but no longer listed. As m1 lies in it, its row stays and loses only its
  // watch, role and delta link.
  discover([place('Clients', { displayName: 'Customers' })])
  expect(names()).toEqual([
    ['Customers', null],
    ['Offers', 'deleteditems'],
  ])
  expect(accounts.watchedFolders(ACCOUNT)).toEqual([])
  const rechecks = new MailRechecks(db)
  rechecks.addDiscarded(ACCOUNT)
  expect(rechecks.due(ACCOUNT, 10)).toEqual(['m1'])

  // Once no message holds the folder, the next discovery deletes its row.
  new MailMirror(db).markDeleted(['m1'], ACCOUNT)
  discover([place('Clients')])
  expect(accounts.folders(ACCOUNT).map(({ id }) => id)).toEqual(['Clients'])
})

test('an Inbox that was gone is watched when it returns', () => {
  const inbox = { id: 'Inbox', displayName: 'Inbox', wellKnown: 'inbox', watched: true }
  const locations = [place('Inbox', { systemRole: 'inbox', watched: true })]
  storePlaces(db, ACCOUNT, { folders: [inbox], locations }, [])
  // Without this mail the folder row would be deleted, and its return wouldn't show that an old
  // row with well_known cleared counts as new.
  receive(db, { id: 'm1', providerMessageId: 'm1', threadId: 't1', folderId: 'Inbox', locationIds: ['Inbox'] })
  // An empty list isn't an absent one: storePlaces goes on and takes what was known for gone.
  discover([])
  expect(accounts.watchedFolders(ACCOUNT)).toEqual([])
  storePlaces(db, ACCOUNT, { folders: [inbox], locations }, [])
  expect(accounts.watchedFolders(ACCOUNT)).toMatchObject([{ id: 'Inbox', well_known: 'inbox' }])
})

test('a label that is gone leaves its mail', () => {
  discover([place('Urgent', { kind: 'label' })])
  receive(db, { id: 'm1', providerMessageId: 'm1', threadId: 't1', locationIds: ['Urgent'] })
  discover([])
  expect(names()).toEqual([])
  expect(new MailboxRepo(db).conversation('t1')?.messages).toMatchObject([{ locations: [] }])
})

test('a folder that was made while the mailbox was listed stays', () => {
  // Taken before the folder is made, so its id is missing here. With the default of discover it
  // would be included, and the folder would get the role deleteditems.
  const knownBefore = places().map(({ id }) => id)
  new MailboxRepo(db).upsertLocation({ ...place('Made just now'), accountId: ACCOUNT })
  discover([place('Clients')], knownBefore)
  expect(names()).toEqual([
    ['Clients', null],
    ['Made just now', null],
  ])
})
