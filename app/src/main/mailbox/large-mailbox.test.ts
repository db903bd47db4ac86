import type { MailProvider } from '@tolvane/core/mail-source.ts'
import { AccountRepo, type AccountRow } from '@tolvane/core/repos/mailbox/accounts.ts'
import { FakeGraph } from '@tolvane/testkit/graph/fake-graph.ts'
import { expect, test } from 'vitest'
import { ProviderPages } from './provider-pages.ts'
import { connectedMailbox, launch } from './testing/connected-mailbox.ts'

/** More than a first pass of Gmail takes. */
const MAILS = 3000
const MINUTE_MS = 60_000

test.each<MailProvider>(['microsoft', 'google'])(
  '3,000 mails of a %s mailbox come in within its rate limits, each counted once',
  async (provider) => {
    const connected = await connectedMailbox(provider)
    const { service, mailbox, source, clock, db, accountId } = connected
    for (let minute = 0; minute < MAILS; minute++) {
      const receivedAt = new Date(Date.UTC(2026, 0, 1, 0, minute)).toISOString()
      mailbox.add({ id: `${minute}`, conversationId: `c${minute % 100}`, text: 'Hello', receivedAt })
    }
    const stored = () => db.prepare('SELECT count(*) FROM message').pluck().get()
    const { sync } = launch(connected)
    const told: unknown[] = []
    service.fault = () => {
      const { progress } = sync.status
      if (progress) told.push(progress.upserted === stored())
      return null
    }
    const begunAt = clock.now().getTime()
    const report = await sync.runOnce()
    expect(report?.upserted).toBe(stored())
    expect(new Set(told)).toEqual(new Set([true]))

    // Gmail's first pass takes the newest mail only. The rest comes for whoever wants the oldest first.
    const pages = new ProviderPages(
      db,
      () => source,
      () => true,
    )
    const account = new AccountRepo(db).byId(accountId) as AccountRow
    let added = 0
    for (let isComplete = provider === 'microsoft'; !isComplete; ) {
      const page = await pages.hydrate(account, { locationId: '@all', sort: 'date_asc' })
      added += page.added
      isComplete = page.complete
    }
    expect([stored(), (report?.upserted ?? 0) + added]).toEqual([MAILS, MAILS])
    expect(service instanceof FakeGraph ? service.refusedForRate : service.turnedAway).toBe(0)
    // Gmail's take ten minutes. Whoever read a conversation again for each page that lists it would need thirty-five.
    expect(clock.now().getTime() - begunAt).toBeLessThan(15 * MINUTE_MS)
  },
)
