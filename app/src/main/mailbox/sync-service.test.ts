import { setImmediate } from 'node:timers/promises'
import { openStore } from '@tolvane/core/db/store.ts'
import { Journal } from '@tolvane/core/journal.ts'
import type { MailProvider, SyncPage } from '@tolvane/core/mail-source.ts'
import { MailRechecks } from '@tolvane/core/repos/mail/mail-rechecks.ts'
import { AccountRepo } from '@tolvane/core/repos/mailbox/accounts.ts'
import { MailboxRepo } from '@tolvane/core/repos/mailbox/mailbox.ts'
import { FakeClock } from '@tolvane/testkit/fake-clock.ts'
import type { Fault } from '@tolvane/testkit/loopback-service.ts'
import { madeUpMail } from '@tolvane/testkit/mail/made-up-mail.ts'
import { describe, expect, test, vi } from 'vitest'
import { SyncService } from './sync-service.ts'
import { type ConnectedMailbox, connectedMailbox, crashingAfter, launch } from './testing/connected-mailbox.ts'
import { signedInSource } from './testing/signed-in-source.ts'

const MINUTE_MS = 60_000
const PNG = Buffer.from('89504e470d0a1a0a', 'hex')

describe.each<MailProvider>(['microsoft', 'google'])('%s', (provider) => {
  async function filledMailbox() {
    const connected = await connectedMailbox(provider)
    const { mailbox } = connected
    for (const id of ['read', 'archived', 'binned', 'deleted', 'stays']) mailbox.add({ id })
    mailbox.add({ id: 'sent', folder: 'sentitems', isRead: true })
    return connected
  }

  function changeElsewhere({ mailbox }: ConnectedMailbox) {
    mailbox.markRead('read')
    mailbox.move('archived', 'archive')
    mailbox.move('binned', 'deleteditems')
    mailbox.remove('deleted')
    mailbox.add({ id: 'new' })
  }

  test('the mirror fills, follows the mailbox, and a quiet pass leaves no trace', async () => {
    const connected = await filledMailbox()
    const { sync } = launch(connected)
    expect(await sync.runOnce()).toMatchObject({ upserted: 6, removed: 0 })
    expect(connected.mirroredMail()).toEqual(connected.keptMail())

    changeElsewhere(connected)
    await sync.runOnce()
    expect(connected.mirroredMail()).toEqual(connected.keptMail())

    expect(await sync.runOnce()).toMatchObject({ upserted: 0, removed: 0, resynced: [] })
    expect(new Journal(connected.db).recent().map(({ type, has_side_effect }) => [type, has_side_effect])).toEqual([
      ['sync', 0],
      ['sync', 0],
    ])
  })

  test('what lies under Sent is the user’s own, whichever of their addresses it names', async () => {
    const { mailbox, source, db } = await connectedMailbox(provider)
    mailbox.add({ folder: 'sentitems', from: 'Ana <ana.lindqvist@elsewhere.example>' })
    mailbox.add({ from: 'Bea <bea@elsewhere.example>' })
    await launch({ db, source }).sync.runOnce()
    expect(db.prepare('SELECT from_name FROM message WHERE is_from_me').pluck().all()).toEqual(['Ana'])
  })

  test('mail that left while the cursor was too old leaves the mirror, too', async () => {
    const connected = await filledMailbox()
    const { sync } = launch(connected)
    const { mailbox } = connected
    const many = Array.from({ length: 250 }, (_, number) => mailbox.add({ id: `${number}`, conversationId: 'many' }))
    await sync.runOnce()
    changeElsewhere(connected)
    for (const id of [many[0], many[249]]) mailbox.remove(id ?? '')
    connected.service.expireCursors()
    const report = await sync.runOnce()
    expect(report?.resynced.length).toBeGreaterThan(0)
    for (let pass = 0; pass < 2; pass++) await sync.runOnce() // the marks of known mail can come later
    expect(connected.mirroredMail()).toEqual(connected.keptMail())
  })

  test.each<Fault>(['no answer', { status: 400 }])(
    'nothing is lost when any one request ends with %o',
    async (fault) => {
      for (let faulty = 1, wasReached = true; wasReached; faulty++) {
        const connected = await filledMailbox()
        const { service } = connected
        const { sync } = launch(connected)
        const last = service.requests.length + faulty
        service.fault = ({ number }) => (number === last ? fault : null)
        while (!(await sync.runOnce())); // what was archived before it was ever read stays unknown
        changeElsewhere(connected)
        await sync.runOnce()
        wasReached = service.requests.length >= last
        while (!(await sync.runOnce())); // a connection that has just been cut may fail one more
        expect(connected.mirroredMail()).toEqual(connected.keptMail())
      }
    },
  )

  test.each([1, 100])(
    'a mail gets its files and pictures, wherever %d requests in a row get no answer',
    async (unanswered) => {
      const withFiles = {
        html: '<p>Offer <img src="cid:logo"></p>',
        attachments: [
          { name: 'a.txt', contentType: 'text/plain', content: 'Ten euros' },
          { name: 'logo.png', contentType: 'image/png', contentId: 'logo', content: PNG },
        ],
      }
      for (let faulty = 1, wasReached = true; wasReached; faulty++) {
        const connected = await connectedMailbox(provider)
        const { service, mailbox, db } = connected
        const { sync } = launch(connected)
        mailbox.add({ id: 'known', ...withFiles })
        await sync.runOnce()
        mailbox.markRead('known')
        mailbox.add({ id: 'new', ...withFiles })
        const first = service.requests.length + faulty
        service.fault = ({ number }) => (number >= first && number < first + unanswered ? 'no answer' : null)
        await sync.runOnce()
        wasReached = service.requests.length >= first
        service.fault = () => null
        while (!(await sync.runOnce())); // a connection that has just been cut may fail one more
        const mail = db.prepare(`
        SELECT attachment_text LIKE '%Ten euros' AS text, body_rich_json LIKE '%data:image%' AS picture,
               (SELECT count(*) FROM message_attachment WHERE message_id = message.id AND filename = 'a.txt') AS files
          FROM message
      `)
        const whole = { text: 1, picture: 1, files: 1 }
        expect(mail.all()).toEqual([whole, whole])
      }
    },
  )

  test('a pass that is stopped leaves the rest to the next one', async () => {
    const connected = await connectedMailbox(provider)
    for (let n = 0; n < 120; n++) connected.mailbox.add({ id: `${n}` })
    const { sync } = launch(connected)
    connected.service.fault = () => {
      if (sync.status.progress?.upserted) sync.stop()
      return null
    }
    await sync.runOnce()
    const stored = connected.mirroredMail().length
    expect(stored).toBeGreaterThan(0)
    expect(stored).toBeLessThan(120)
    expect(sync.status.lastSyncAt).toBeUndefined()
    await launch(connected).sync.runOnce()
    expect(connected.mirroredMail()).toEqual(connected.keptMail())
  })

  test('a mail that can not be read holds up no other, and comes as soon as it can', async () => {
    const connected = await connectedMailbox(provider)
    const { service, mailbox, clock } = connected
    const { sync } = launch(connected)
    mailbox.add({ id: 'broken', attachments: [{ name: 'a.txt', contentType: 'text/plain', content: 'Ten euros' }] })
    mailbox.add({ id: 'sound' })
    const text = () => connected.db.prepare('SELECT attachment_text FROM message WHERE has_attachments').pluck().get()
    service.fault = ({ path }) =>
      path.startsWith('/messages/broken') || path.includes('/attachments') ? { status: 503 } : null
    for (let pass = 0; pass < 4; pass++) await sync.runOnce()
    expect(connected.mirroredMail()).toContainEqual(expect.objectContaining({ id: 'sound' }))
    expect(text()).toBeFalsy()
    service.fault = () => null
    await new Promise<void>((resume) => clock.after(60 * MINUTE_MS, resume))
    await sync.runOnce()
    expect(text()).toContain('Ten euros')
  })

  test('nothing is lost when the process ends at any use of the store', async () => {
    const connected = await filledMailbox()
    let passes = 0
    for (let isDone = false; !isDone; passes++) {
      const { sync } = launch({ ...connected, db: crashingAfter(passes, connected.db) })
      isDone = (await sync.runOnce()) !== null
    }
    expect(passes).toBeGreaterThan(20)
    expect(connected.mirroredMail()).toEqual(connected.keptMail())
  })

  async function signedInSync() {
    const { service, source } = await signedInSource(provider)
    const db = openStore({ file: ':memory:' })
    const clock = new FakeClock()
    const failures: unknown[] = []
    const onError = (failure: unknown) => failures.push(failure)
    const sync = new SyncService({ db, source, journal: new Journal(db), clock, onError })
    await sync.discoverFolders(new AccountRepo(db).connect({ email: service.mailbox.address, provider }).id)
    sync.start()
    await passEnded(sync)
    return {
      service,
      sync,
      failures,
      async pass(minutes: number) {
        for (let passed = 0; passed < minutes; passed += 2) {
          await clock.advance(2 * MINUTE_MS)
          await passEnded(sync)
        }
      },
    }
  }

  test('ten minutes offline are made up for as soon as there is a network', async () => {
    const { service, sync, failures, pass } = await signedInSync()
    service.fault = () => 'no answer'
    await pass(10)
    expect(failures).toHaveLength(5)
    expect(sync.status).toMatchObject({ requiresReconnect: false, lastSyncAt: '2026-03-02T09:00:00.000Z' })
    expect(sync.status.lastError).toBe(`There is no connection to ${provider === 'google' ? 'Gmail' : 'Outlook'}.`)

    const signInHosts = ['login.microsoftonline.com', 'oauth2.googleapis.com']
    service.fault = ({ host }) => (signInHosts.includes(host) ? { status: 503 } : null)
    await pass(2)
    expect(sync.status).toMatchObject({ requiresReconnect: false, lastError: expect.stringContaining('no connection') })

    service.mailbox.add({})
    service.fault = () => null
    await pass(2)
    expect(sync.status).toMatchObject({ lastError: undefined, lastSyncAt: '2026-03-02T09:14:00.000Z' })
  })

  test('a lost grant pauses the sync until the user signs in again', async () => {
    const { service, sync, failures, pass } = await signedInSync()
    service.identity.revoke()
    await pass(2)
    const asked = service.requests.length
    await pass(10)
    sync.start()
    expect(await sync.runOnce()).toBeNull()
    expect(service.requests).toHaveLength(asked)
    expect(failures).toHaveLength(1)
    const name = provider === 'google' ? 'Gmail' : 'Outlook'
    expect(sync.status).toMatchObject({
      running: false,
      requiresReconnect: true,
      lastError: expect.stringContaining(
        `${name} authorization needs to be renewed. Reconnect to resume automatic sync. Your downloaded mail stays on this device.`,
      ),
    })
  })
})

test('a folder that is refused keeps neither the others from being whole nor doubtful mail waiting', async () => {
  const connected = await connectedMailbox('microsoft')
  const { db, accountId, service } = connected
  const rechecks = new MailRechecks(db)
  rechecks.add(accountId, ['gone'])
  const places = new MailboxRepo(db)
  const placeOf = (role: string) => places.locationByRole(accountId, role)
  const refusedId = placeOf('archive')?.remoteId ?? ''
  service.fault = ({ path }) => (path.includes(encodeURIComponent(refusedId)) ? { status: 500 } : null)
  const { sync } = launch(connected)
  expect(await sync.runOnce()).toBeNull()
  expect(sync.status.lastError).toContain('error 500')
  expect(rechecks.due(accountId, 1)).toEqual([])

  const isWhole = (role: string) =>
    places.wholeListReadAt(accountId, { locationId: placeOf(role)?.id ?? '', search: '' }) !== null
  expect(['inbox', 'sentitems', 'archive'].map(isWhole)).toEqual([true, true, false])
})

test('a page that can not be stored leaves neither its mail nor its cursor, and those before it stay', async () => {
  const connected = await connectedMailbox('microsoft')
  const { db, accountId, source } = connected
  const [folder] = new AccountRepo(db).watchedFolders(accountId)
  const [mail, more] = madeUpMail(2, { accountId })
  const page = { scope: folder?.id ?? '', label: 'Archive', removed: [], wasFullResync: false }
  const seen: unknown[] = []
  async function* changes(): AsyncGenerator<SyncPage> {
    seen.push(sync.status.progress, await sync.runOnce())
    yield { ...page, upserts: [mail], cursor: 'first' }
    seen.push(sync.status.progress)
    yield { ...page, upserts: [more, { ...more, id: 'x', accountId: 'nobody' }], cursor: 'second' }
  }
  vi.spyOn(source, 'changes').mockImplementation(changes)
  const { sync } = launch(connected)

  expect(await sync.runOnce()).toBeNull()
  expect(seen).toEqual([{ upserted: 0, folder: 'Sent Items' }, null, { upserted: 1, folder: 'Archive' }])
  expect(sync.status).toMatchObject({
    running: false,
    progress: undefined,
    lastError: expect.stringContaining('FOREIGN'),
  })
  expect(connected.mirroredMail()).toHaveLength(1)
  expect(new AccountRepo(db).watchedFolders(accountId)[0]?.delta_link).toBe('first')
})

async function passEnded(sync: SyncService): Promise<void> {
  while (sync.status.running) await setImmediate()
}
