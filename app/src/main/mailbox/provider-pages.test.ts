/*
 * The tests let something change while `ProviderPages` waits for a page, or cut the line, and then
 * check the mirror or the error. To hit that moment they replace `browsePage` with a wrapper that
 * fetches the real page, makes the change and only then returns the page, which is outdated by
 * now.
 */
import type { MailProvider } from '@tolvane/core/mail-source.ts'
import { AccountRepo, type AccountRow } from '@tolvane/core/repos/mailbox/accounts.ts'
import { MailboxRepo } from '@tolvane/core/repos/mailbox/mailbox.ts'
import { expect, test } from 'vitest'
import { ProviderPages } from './provider-pages.ts'
import { connectedMailbox, launch } from './testing/connected-mailbox.ts'

test('a count that outlasts its mailbox ends, and reads nothing of the next one', async () => {
  const ana = await connectedMailbox('google')
  const ben = await connectedMailbox('google')
  // The messages must not fit on one page. Otherwise the first `hydrate` would be complete, and
  // `count` would return a number instead of failing on the next page.
  for (let n = 0; n < 60; n++) {
    ana.mailbox.add({ subject: 'For Ana' })
    ben.mailbox.add({ subject: 'For Ben' })
  }
  const accounts = new AccountRepo(ana.db)
  const account = accounts.primary() as AccountRow
  let source = ana.source
  const pages = new ProviderPages(
    ana.db,
    () => source,
    () => true,
  )
  const browsePage = ana.source.browsePage.bind(ana.source)
  ana.source.browsePage = async (...request) => {
    const page = await browsePage(...request)
    // From here on `primary()` gives another account than the one being counted, so the next
    // `hydrate` reports `localCacheOnly` and `count` throws.
    accounts.disableAllExcept(accounts.connect({ email: 'ben@example.com', provider: 'google' }).id)
    source = ben.source
    return page
  }
  await expect(pages.count(account, { locationId: '@all' })).rejects.toThrow('An exact provider-backed count')
  const subjects = new MailboxRepo(ana.db).browse(account.id).map(({ subject }) => subject)
  // An empty mirror would fail too: the page fetched before the switch has to be kept, under Ana's
  // account.
  expect(new Set(subjects)).toEqual(new Set(['For Ana']))
})

test.each<MailProvider>(['microsoft', 'google'])(
  '%s: a page that was asked for before a change does not put the change back',
  async (provider) => {
    const connected = await connectedMailbox(provider)
    const { db, source, accountId, mailbox } = connected
    const { sync, coordinator } = launch(connected)
    for (const id of ['archived', 'thrown-away', 'untouched']) mailbox.add({ id, subject: `Order, ${id}` })
    const browsePage = source.browsePage.bind(source)
    source.browsePage = async (...request) => {
      const page = await browsePage(...request)
      // This pass brings the three messages into the mirror, since `threadIds` below can only find
      // what is there.
      await sync.runOnce()
      const repo = new MailboxRepo(db)
      const conversationIds = repo.threadIds(accountId, { search: 'archived' })
      const sourceLocationId = repo.locationByRole(accountId, 'inbox')?.id ?? ''
      await coordinator.apply(
        accountId,
        { kind: 'conversations', conversationIds },
        { kind: 'archive', sourceLocationId },
      )
      mailbox.move('thrown-away', 'deleteditems')
      // The mirror learns of the deletion before the old page arrives, which still lists the
      // message in its former place.
      await sync.runOnce()
      return page
    }
    const account = new AccountRepo(db).primary() as AccountRow
    const pages = new ProviderPages(
      db,
      () => source,
      () => true,
    )
    await pages.hydrate(account, { search: 'order' })
    expect(connected.mirroredMail()).toEqual(connected.keptMail())
  },
)

test('a list that can’t be read says why in plain words', async () => {
  const { db, service, source } = await connectedMailbox('google')
  const pages = new ProviderPages(
    db,
    () => source,
    () => true,
  )
  // `isOnline` still says true, so the request is really made and its failure reaches
  // `withReason`, instead of `count` ending with its offline message.
  service.fault = () => 'no answer'
  const account = new AccountRepo(db).primary() as AccountRow
  await expect(pages.count(account, { locationId: '@all' })).rejects.toThrow('There is no connection to Gmail.')
})
