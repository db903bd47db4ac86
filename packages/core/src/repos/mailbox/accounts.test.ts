import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { openStore } from '../../db/store.ts'
import { AccountRepo } from './accounts.ts'

let accounts: AccountRepo

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2026-03-02T08:00:00Z') })
  accounts = new AccountRepo(openStore({ file: ':memory:' }))
})

afterEach(() => {
  vi.useRealTimers()
})

test('signing in again revives the mailbox as it was left', () => {
  const first = accounts.connect({ email: 'ana@x.example', displayName: 'Ana', provider: 'google' })
  accounts.saveSyncCursor(first.id, 'cursor')
  const second = accounts.connect({ email: 'bo@x.example', kind: 'shared' })
  expect(accounts.primary()?.id).toBe(first.id)

  accounts.disableAllExcept(second.id)
  expect(accounts.all()).toEqual([second])
  expect(accounts.primary()).toEqual(second)

  vi.advanceTimersByTime(1000)
  const revived = accounts.connect({ email: 'ana@x.example', homeAccountId: 'home' })
  expect(revived).toEqual({ ...first, home_account_id: 'home', sync_cursor: 'cursor' })
  expect(accounts.connect({ email: 'Ana@x.example' }).id).not.toBe(first.id)
  expect(accounts.byEmail('ana@x.example')).toEqual(revived)
  expect(accounts.byId('unheard-of')).toBeNull()
})

test('an Outlook account under a new address keeps its mailbox, unless that address has one', () => {
  const signIn = (email: string, homeAccountId: string) => {
    const account = accounts.connect({ email, homeAccountId, provider: 'microsoft' })
    accounts.disableAllExcept(account.id)
    vi.advanceTimersByTime(1000)
    return account
  }
  const moved = signIn('ana@mail.example', 'home')
  accounts.connect({ email: 'ana@mail.example', provider: 'google' })
  const ana = signIn('ana@x.example', 'home')
  expect(ana.id).not.toBe(moved.id)
  expect(signIn('Ana.Ortega@x.example', 'home')).toEqual({ ...ana, email: 'Ana.Ortega@x.example' })

  const other = signIn('ana@y.example', 'other')
  expect(signIn('ana@y.example', 'home').id).toBe(other.id)
  expect(accounts.byId(ana.id)?.email).toBe('Ana.Ortega@x.example')
  // Both are the same user's now, and the one that is connected goes on.
  expect(signIn('ana@z.example', 'home').id).toBe(other.id)
})

test('there is no mailbox before the first sign-in', () => {
  expect(accounts.primary()).toBeNull()
})

test('finding the folders again keeps what the user chose and how far they were read', () => {
  const { id } = accounts.connect({ email: 'ana@x.example' })
  const inbox = { id: 'f1', displayName: 'inbox', wellKnown: 'inbox', watched: true }
  accounts.upsertFolders(id, [inbox, { id: 'f2', displayName: 'Projects', watched: false }])
  accounts.setWatched('f1', false)
  accounts.saveDeltaLink('f1', 'link')
  accounts.upsertFolders(id, [{ id: 'f1', displayName: 'Posteingang', watched: true }])

  expect(accounts.folders(id)).toMatchObject([
    { id: 'f1', display_name: 'Posteingang', well_known: 'inbox', watched: 0, delta_link: 'link' },
    { id: 'f2', display_name: 'Projects', well_known: null, watched: 0, delta_link: null },
  ])
  expect(accounts.watchedFolders(id)).toEqual([])
  accounts.setWatched('f2', true)
  expect(accounts.watchedFolders(id)).toMatchObject([{ id: 'f2' }])
  accounts.clearDeltaLink('f1')
  expect(accounts.folders(id)[0]).toMatchObject({ delta_link: null, synced_at: '2026-03-02T08:00:00.000Z' })
})

test('an inbox that was first taken for any folder is watched once it is known', () => {
  const { id } = accounts.connect({ email: 'ana@x.example' })
  accounts.upsertFolders(id, [{ id: 'f1', displayName: 'Posteingang', watched: false }])
  accounts.upsertFolders(id, [{ id: 'f1', displayName: 'Posteingang', wellKnown: 'inbox', watched: true }])
  expect(accounts.watchedFolders(id)).toMatchObject([{ id: 'f1' }])
})
