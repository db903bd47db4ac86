import { AccountRepo, type AccountRow } from '@tolvane/core/repos/mailbox/accounts.ts'
import { MailboxRepo } from '@tolvane/core/repos/mailbox/mailbox.ts'
import { expect, test } from 'vitest'
import { ProviderPages } from './provider-pages.ts'
import { connectedMailbox } from './testing/connected-mailbox.ts'

test('a count that outlasts its mailbox ends, and reads nothing of the next one', async () => {
  const ana = await connectedMailbox('google')
  const ben = await connectedMailbox('google')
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
    accounts.disableAllExcept(accounts.connect({ email: 'ben@example.com', provider: 'google' }).id)
    source = ben.source
    return page
  }
  await expect(pages.count(account, { locationId: '@all' })).rejects.toThrow('An exact provider-backed count')
  const subjects = new MailboxRepo(ana.db).browse(account.id).map(({ subject }) => subject)
  expect(new Set(subjects)).toEqual(new Set(['For Ana']))
})
